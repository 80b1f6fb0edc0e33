#pragma once

#include "render/lines/StyleGraph.h"
#include "render/objects/AutoPtr.h"
#include "rendernodes/styles/GsStyleGraphCache.h"

#include <map>

class GsAttributeContext;

/// How far the lines of a visual style look as if drawn by hand.
struct GsSketch {
    uint32_t strokes = 1;                         ///< more than one: each a little beside the line
    float overhang = 0;                           ///< how far lines go on beyond corners, in pixels
    uint32_t wiggle = 0;                          ///< 1 to 3
    const VYR::Objects::UString* brush = nullptr; ///< file of a picture that lines are drawn with
    float brushWidth = 0;                         ///< in pixels

    static GsSketch of(const GsAttributeContext& context);
    bool isPlain() const { return *this == GsSketch(); }
    auto operator<=>(const GsSketch&) const = default;
};

/// Finds or makes the style graphs that draw the edges and silhouettes of shells beside their faces; shells whose edges
/// look the same share one. Owned by the node builders' context, used on the thread that builds render nodes.
class GsEdgeStyleGraphs {
public:
    /// Null when the visual style in force shows neither. Solids without faces always show their edges.
    VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> graphFor(GsAttributeContext& context);
    /// For the lines where faces cut through each other; null when they are plain.
    VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> intersectionGraphFor(GsAttributeContext& context);
    /// For edges behind faces; null when the visual style in force doesn't show them.
    VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> hiddenEdgeGraphFor(GsAttributeContext& context);

private:
    struct Pen {
        uint32_t color = 0; ///< 0xAARRGGBB
        float width = 0;    ///< in pixels
        auto operator<=>(const Pen&) const = default;
    };
    struct Look {
        enum Faces { kShown, kHiding, kGone } faces = kShown;
        bool edges = false, silhouettes = false;
        bool halo = false; ///< the silhouettes are a gap around the body, in the colour of the background
        float crease = 0;  ///< least angle between two faces whose edge shows, in degrees
        Pen edge, silhouette;
        GsSketch sketch;
        auto operator<=>(const Look&) const = default;
    };
    /// Round and sharp ones are those beside which the style draws no edge, and one.
    enum Lines { kContours, kRoundContours, kSharpContours, kEdges };
    static void addLines(VYR::Graphics::StyleGraph& graph, const Look& look, Lines lines);
    static VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> make(const Look& look);

    struct HiddenLook {
        uint32_t color = 0; ///< 0xAARRGGBB; 0 for that of the edges
        uint32_t pattern = 0;
        float crease = 0; ///< least angle between two faces whose edge shows, in degrees
        bool outlines = false;
        GsSketch sketch;
        auto operator<=>(const HiddenLook&) const = default;
    };

    struct IntersectionLook {
        uint32_t pattern = 0;
        GsSketch sketch;
        auto operator<=>(const IntersectionLook&) const = default;
    };

    std::map<Look, VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph>> m_graphs;
    std::map<HiddenLook, VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph>> m_hiddenGraphs;
    std::map<IntersectionLook, VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph>> m_intersectionGraphs;
};
