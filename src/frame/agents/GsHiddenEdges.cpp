/*
 * Decides from a node's geometry, and for triangles from its style's name, whether hidden edges
 * may show. A node whose geometry can't be had counts as one that may.
 */
#include "frame/agents/GsHiddenEdges.h"

#include "common/GsNames.h"
#include "render/device/VertexFormat.h"
#include "render/lines/StyleGraph.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/GeometryNode.h"

using namespace VYR::Graphics;

bool mayHaveHiddenEdges(ARenderNode& node) {
    const auto* held = InterfaceOf<GeometryNode>(&node);
    const IRenderGeom* geometry = held ? held->RenderGeometry() : nullptr;
    if (!geometry)
        return true;
    // Without triangles the colour bit in the format's first code word decides: set means no.
    if (geometry->PrimitiveType() != kTriangleList)
        return !geometry->VertexFormat() || !(geometry->VertexFormat()->Code(0) & kColorWord);
    const UString* style = node.Style() ? node.Style()->Name() : nullptr;
    return style && (style == GsName::ExtractEdgesFragment || style == GsName::ContourFragmentGraph ||
                     style == GsName::FacetSilEdgeGraph);
}
