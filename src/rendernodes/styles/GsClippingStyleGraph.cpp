/*
 * Cuts a render node at a clip boundary by two ways: planar entities are collected into one set of
 * clipping planes on the node, while polylines each become a style graph. Several such graphs are
 * chained into one and joined with a copy of the node's own style, and the result replaces that
 * style. The name given to the clipping graph ties the two public functions together, as it is how
 * the clipping is later found in a style and copied out of it.
 */
#include "rendernodes/styles/GsClippingStyleGraph.h"

#include "common/GsClipSet.h"
#include "common/GsNames.h"
#include "host/ZxGeEntityType.h"
#include "host/ZxGePlanarEnt.h"
#include "render/geometry/AModel.h"
#include "render/lines/StyleFragment.h"
#include "render/lines/StyleGraph.h"
#include "render/lines/StyleParameters.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "render/scene/ARenderNode.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsNodeConfiguration.h"
#include "scene/state/GsClipPolyLine.h"

using namespace VYR::Graphics;
using VYR::Objects::AutoPtr;
using VYR::Objects::SBox3;

namespace {

// Null when the factory can't make the fragment; callers then leave this polygon out.
AutoPtr<StyleGraph> newClippingGraph() {
    AutoPtr<StyleFragment> fragment =
        VYR::Objects::ObjModel::Factory().Create<StyleFragment>(GsName::VYR_Graphics_ClippingGeometryFragmentDouble);
    if (!fragment)
        return nullptr;
    AutoPtr<StyleGraph> graph = new StyleGraph;
    graph->AddGraph(fragment->Output(StyleFragment::OutputCacheID));
    graph->AddKeyword(StyleGraphs::SuperClassID);
    graph->Name(StyleGraphs::ClippingGeometryGraph); // changes of the node find it by this name
    return graph;
}

SBox3 boxOf(const GsBounds& bounds) {
    // An empty box is passed on as a default one, without reading its limits.
    return bounds.isEmpty()
               ? SBox3()
               : SBox3({bounds.min[0], bounds.min[1], bounds.min[2]}, {bounds.max[0], bounds.max[1], bounds.max[2]});
}

/// What the polygon keeps, or cuts out, in all of the node and of what the boundary's owner covers.
AutoPtr<StyleGraph> clippingGraph(const GsImpClipPolyLine& polygon, ARenderNode& node) {
    AutoPtr<StyleGraph> graph = newClippingGraph();
    if (!graph)
        return nullptr;
    SBox3 bound = boxOf(polygon.box);
    bound.IncludeBox(node.WorldBox());
    graph->Input(GsName::polyline)->AsCountedObject(polygon.outline());
    graph->Input(GsName::bound)->AsBox3(bound);
    graph->Input(GsName::invert)->AsBool(polygon.clipSwitch() != 0);
    return graph;
}

/// One graph of several, each fed by the one before it.
AutoPtr<StyleGraph> chained(const std::vector<AutoPtr<StyleGraph>>& links) {
    // Needs at least one link. Only the output of the last is added to the whole; the others are
    // reached through the connections made here.
    for (size_t i = 1; i < links.size(); ++i)
        VYR::Devices::FragmentGraph::Connect(links[i - 1]->Output(StyleFragment::OutputCacheID),
                                             links[i]->Input(StyleFragment::InputCacheID));
    AutoPtr<StyleGraph> whole = new StyleGraph;
    whole->AddGraph(links.back()->Output(StyleFragment::OutputCacheID));
    whole->AddKeyword(StyleGraphs::SuperClassID);
    StyleFragment::BuildCacheDependency(whole.Get());
    return whole;
}

/// For styles that make several things of a node: all are made of what the clipping leaves.
AutoPtr<StyleGraph> spread(StyleGraph& clipping, const StyleGraph& style) {
    // Connecting changes an input, and the style may be shared with other nodes, so a copy is fed
    // instead.
    const AutoPtr<StyleGraph> copy = new StyleGraph(style);
    VYR::Devices::FragmentGraph::Connect(clipping.Output(StyleFragment::OutputCacheID),
                                         copy->Input(StyleFragment::InputCacheID));
    AutoPtr<StyleGraph> whole = new StyleGraph;
    // Each output is added, or some of what the style draws would be missing.
    for (int i = 0; i < copy->Outputs()->Count(); ++i)
        whole->AddGraph(copy->Output(i));
    whole->AddKeyword(StyleGraphs::SuperClassID);
    whole->Name(style.Name());
    StyleFragment::BuildCacheDependency(whole.Get());
    return whole;
}

} // namespace

void applyClippingStyleGraph(ARenderNode& node, GsAttributeContext& context) {
    const GsClipSet* clip = context.clipSet();
    if (!clip || !clip->enabled || clip->entities.empty())
        return;
    AutoPtr<VYR::Objects::XPlaneSet<double>> planes;
    std::vector<AutoPtr<StyleGraph>> cuts;
    for (const auto& entity : clip->entities) {
        if (entity->isKindOf(kPlanarEnt)) {
            if (!planes) {
                planes = new VYR::Objects::XPlaneSet<double>;
                planes->mCount = 0;
            }
            // The loop goes on, because polylines later in the list still have to be handled.
            if (planes->mCount == int(std::size(planes->mPlane)))
                continue; // there is no room for more
            double a, b, c, d;
            static_cast<const ZxGePlanarEnt&>(*entity).getCoefficients(a, b, c, d);
            // All four signs are turned, which gives the same plane facing the other way: (1, 0,
            // 0, -5) becomes (-1, 0, 0, 5).
            planes->mPlane[planes->mCount].Set(-a, -b, -c, -d);
            // The bit is set for the old count, then the count goes up: the third plane sets bit
            // value 4 and leaves a count of 3.
            planes->mMask |= uint16_t(1 << planes->mCount++);
        } else if (const auto* polygon = dynamic_cast<const GsImpClipPolyLine*>(entity->implementation())) {
            if (const AutoPtr<StyleGraph> graph = clippingGraph(*polygon, node))
                cuts.push_back(graph);
        }
    }
    if (planes)
        node.ClippingPlanes(planes.Get());
    if (cuts.empty())
        return;
    AutoPtr<StyleGraph> style = cuts.size() > 1 ? chained(cuts) : cuts.front();
    // A chain of several cuts is a new graph without a name; clippingOf() needs this one to find
    // it.
    style->Name(StyleGraphs::ClippingGeometryGraph);
    // With several outputs the clipping comes first and feeds the style. With one, the style comes
    // first and its output is clipped.
    if (StyleGraph* own = node.Style())
        style = own->Outputs()->Count() > 1 ? spread(*style, *own)
                                            : chained({new StyleGraph(*own), style}); // a copy: others may share it
    else
        StyleFragment::BuildCacheDependency(style.Get());
    node.Style(style.Get());
    // Marks nodes with a polyline cut only; those cut just by planes have returned above.
    node.mFlags |= kNodeClipped;
}

// The style may be the clipping graph itself, as for a node that had no style of its own, or hold
// it as a part.
AutoPtr<StyleGraph> clippingOf(StyleGraph* style) {
    if (style && style->Name() != StyleGraphs::ClippingGeometryGraph)
        style = dynamic_cast<StyleGraph*>(style->Part(StyleGraphs::ClippingGeometryGraph));
    if (!style)
        return nullptr;
    // Cloned before the source is cut off, so that the style in use keeps its connection.
    AutoPtr<StyleGraph> clipping = style->Clone();
    if (auto* fed = clipping->Input(StyleFragment::InputCacheID))
        fed->Source(nullptr); // by the rest of the style
    return clipping;
}
