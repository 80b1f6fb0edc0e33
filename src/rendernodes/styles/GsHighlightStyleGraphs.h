#pragma once

#include "render/lines/StyleGraph.h"
#include "render/objects/AutoPtr.h"

#include <cstdint>
#include <map>
#include <utility>

/// The style graphs of highlighted lines: a pattern and a width on the screen, whatever the lines look like themselves.
/// Equal ones are shared. Owned by the node builders' context; main thread.
class GsHighlightStyleGraphs {
public:
    /// Patterns by their number (see linePatternOf); width 0 for thin lines.
    VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> graphFor(uint32_t pattern, float width);

private:
    std::map<std::pair<uint32_t, float>, VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph>> m_graphs;
};
