#pragma once

#include "frame/GsColorMath.h"
#include "render/AutoPtr.h"
#include "render/StyleGraph.h"

#include <map>
#include <tuple>

class GsAttributeContext;

/// Finds or makes the style graphs that draw the edges of shells beside their faces; shells whose edges look the same
/// share one. Owned by the node builders' context, used on the thread that builds render nodes.
class GsEdgeStyleGraphs {
public:
    /// Null when the visual style in force shows no edges of faces.
    VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> graphFor(GsAttributeContext& context);

private:
    /// Stroke colour, width in pixels, crease angle, silhouettes, faces.
    using Key = std::tuple<uint32_t, float, float, bool, bool>;
    static VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> make(const Key& key);

    std::map<Key, VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph>> m_graphs;
};
