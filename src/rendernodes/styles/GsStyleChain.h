#pragma once

#include "render/lines/StyleFragment.h"
#include "render/objects/AutoPtr.h"

class GsAttributeContext;

/// How far the lines of a visual style look as if drawn by hand.
struct GsSketch {
    uint32_t strokes = 1; ///< more than one: each a little beside the line
    float overhang = 0;   ///< how far lines go on beyond corners, in pixels
    uint32_t wiggle = 0;  ///< 1 to 3

    static GsSketch of(const GsAttributeContext& context);
    bool isPlain() const { return *this == GsSketch(); }
    auto operator<=>(const GsSketch&) const = default;
};

/// Style fragments one behind the other, each fed by the one before. Main thread.
class GsStyleChain {
public:
    /// Null when the render library doesn't have the fragment; the chain is empty then.
    VYR::Graphics::StyleFragment* add(const wchar_t* name);
    /// Nothing for plain lines. Takes lines that are ready for styling.
    void add(const GsSketch& sketch);
    bool appendTo(VYR::Graphics::StyleGraph& graph) const;

private:
    VYR::Objects::AutoPtr<VYR::Graphics::StyleFragment> m_last;
    bool m_broken = false;
};
