#pragma once

#include "render/AutoPtr.h"

#include <map>
#include <tuple>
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

private:
    /// Dashes, dots (0) and gaps (negative) in model units, the width in pixels, and whether the pattern runs on round
    /// corners.
    using Look = std::tuple<std::vector<double>, float, bool>;
    std::map<Look, VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph>> m_graphs;
};
