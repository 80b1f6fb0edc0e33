#pragma once

#include "render/objects/AutoPtr.h"
#include "rendernodes/styles/GsStyleChain.h"

#include <map>
#include <vector>

class GsAttributeContext;
namespace VYR::Graphics {
class StyleGraph;
}

/// The style graphs that give lines their dashes and widths, shared by all lines of a look. Owned by the node builder
/// context; main thread.
class GsLineStyleGraphs {
public:
    GsLineStyleGraphs();
    ~GsLineStyleGraphs();
    /// Null for thin lines without gaps, which need none.
    VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> graphFor(GsAttributeContext& context);
    /// For the lines where faces cut through each other.
    VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> intersectionGraphFor(GsAttributeContext& context);
    /// For all edges that something hides, while a view shows them; null when it doesn't.
    VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> hiddenEdgeGraphFor(GsAttributeContext& context);

private:
    struct Look {
        std::vector<double> dashes; ///< also dots (0) and gaps (negative); empty for continuous lines
        bool dashesInPixels = false;
        bool runsOn = false; ///< the dashes go on round corners
        float width = 0;     ///< in pixels
        int cap = 0, join = 0;
        GsSketch sketch;
        auto operator<=>(const Look&) const = default;
    };
    VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> find(const Look& look);

    struct HiddenLook {
        uint32_t color = 0; ///< 0xAARRGGBB; 0 for that of the edges
        uint32_t pattern = 0;
        float crease = 0; ///< least angle between two faces whose edge shows, in degrees
        auto operator<=>(const HiddenLook&) const = default;
    };

    std::map<Look, VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph>> m_graphs;
    std::map<HiddenLook, VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph>> m_hiddenGraphs;
};
