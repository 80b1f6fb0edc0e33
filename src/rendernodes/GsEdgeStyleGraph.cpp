/*
 * Builds the style graphs that draw a shell's faces together with its crease edges and
 * silhouettes. graphFor condenses the answers of the attribute context into a Look and searches
 * m_graphs for it; on a miss, make joins a fragment for the faces with up to two chains of edge
 * extraction and line weight. Shells with equal looks share one graph, so a graph must not be
 * altered for a single node, and whatever make uses has to be part of the Look. The questions put
 * to the context also record what the node depends on.
 */
#include "rendernodes/GsEdgeStyleGraph.h"

#include "kernel/GsNames.h"
#include "render/ClassFactory.h"
#include "render/LineBuffer.h"
#include "render/ObjModel.h"
#include "render/RenderItem.h"
#include "render/StyleFragment.h"
#include "render/StyleParameters.h"
#include "rendernodes/GsAttributeContext.h"

using namespace VYR::Graphics;
using VYR::Objects::ARefCounted;
using VYR::Objects::AutoPtr;

namespace {

/// More graphs than a drawing has looks of edges; the nodes keep those that they use.
constexpr size_t kMostGraphs = 512;
// The crease angle, in degrees, from which on no feature edges are taken out.
constexpr double kNoCrease = 180.0;

/// Passes the faces on beside their edges.
class RelayFragment final : public StyleFragment {
    VYR_INTERFACE(RelayFragment, StyleFragment, L"RelayFragment")
    RelayFragment* Clone() override { return new RelayFragment(*this); }
};

/// Passes faces that aren't shown themselves but hide what lies behind them.
class HiddenFaceFragment final : public StyleFragment {
    VYR_INTERFACE(HiddenFaceFragment, StyleFragment, L"HiddenFaceFragment")
    HiddenFaceFragment* Clone() override { return new HiddenFaceFragment(*this); }
    bool ProcessItem(StyleGraphContext&, ARefCounted* entry, CacheContainer& out) override {
        auto* item = dynamic_cast<VYR::Devices::RenderItem*>(entry);
        // Entries that aren't render items pass unchanged; dropping them would lose them for the
        // fragments that follow.
        if (!item) {
            out.Add(entry);
            return true;
        }
        // The flag is set on a copy, so the incoming item stays visible for others that hold it.
        const AutoPtr<VYR::Devices::RenderItem> hidden = new VYR::Devices::RenderItem(*item);
        hidden->RenderHidden(true);
        out.Add(hidden.Get());
        return true;
    }
};

/// Takes edges out of faces and draws them with a pen of their own.
AutoPtr<StyleFragment> newEdges(bool contours, float crease, uint32_t color, float width) {
    VYR::Objects::ClassFactory& factory = VYR::Objects::ObjModel::Factory();
    const AutoPtr<StyleFragment> edges = factory.Create<StyleFragment>(GsName::GetEdgeFragment);
    const AutoPtr<StyleFragment> weight = factory.Create<StyleFragment>(VYR::Objects::Intern(L"LineWeightFragment"));
    // Without either fragment there is nothing to connect. The caller leaves these lines out and
    // still builds the rest of the graph.
    if (!edges || !weight)
        return nullptr;
    // Set here and not on the graph, which may hold two of them.
    const bool hasCrease = !contours && crease < kNoCrease;
    // One call yields either creases or contours. A crease of 40 without contours switches on
    // feature and hanging edges at 40 degrees; with contours, or at 180, both are off and the
    // angle is -1.
    edges->Input(VYR::Objects::Intern(L"getFeatureEdges"))->AsBool(hasCrease);
    edges->Input(VYR::Objects::Intern(L"includeHangingEdges"))->AsBool(hasCrease);
    edges->Input(VYR::Objects::Intern(L"getContours"))->AsBool(contours);
    edges->Input(VYR::Objects::Intern(L"creaseAngle"))->AsFloat(hasCrease ? crease : -1);
    const AutoPtr<LineStroke> stroke = new LineStroke;
    stroke->LineColor(color);
    stroke->LineWeight(width);
    weight->Input(StyleParameters::LineStroke)->AsCountedObject(stroke.Get());
    weight->Input(StyleParameters::GetEffectInstFromStroke)->AsBool(true);
    VYR::Devices::FragmentGraph::Connect(edges->Output(StyleFragment::OutputCacheID),
                                         weight->Input(StyleFragment::InputCacheID));
    // Only the end of the chain is returned, since its output is what goes into the graph.
    return weight;
}

bool hasFacetEdges(const GsAttributeContext& context) {
    return context.visualStyleData().misc().flags & GsVisualStyleProps::kFacetEdges;
}
// A wire solid counts even if the style has no facet edges, because nothing else of it would be
// seen.
bool showsEdges(const GsAttributeContext& context) { return hasFacetEdges(context) || context.isWireSolid(); }

} // namespace

AutoPtr<StyleGraph> GsEdgeStyleGraphs::graphFor(GsAttributeContext& context) {
    // The parts of the look that stay unused keep their defaults, so that shells which differ only
    // in something unseen still find the same graph. Highlighted shells get no graph, whatever
    // their edges.
    Look look{.edges = showsEdges(context), .silhouettes = context.hasSilhouettes()};
    if ((!look.edges && !look.silhouettes) || context.isHighlighted())
        return nullptr;
    const GsVisualStyleProps::MiscData& style = context.visualStyleData().misc();
    // In plain wireframes nothing hides what lies behind.
    look.faces = context.showsFaces()                         ? Look::kShown
                 : hasFacetEdges(context) || look.silhouettes ? Look::kHiding
                                                              : Look::kGone;
    // Opacity becomes part of the packed colours: 0.5 with a style factor of 0.8 gives 0.4. Shells
    // that differ in it therefore get graphs of their own.
    const float opacity = context.opacity() * context.edgeStyleScale();
    if (look.edges) {
        // Larger angles are cut to 180, so all that mean "no creases" share one key.
        look.crease = float(std::min(style.prop13Angle, kNoCrease));
        look.edge = {packColor(context.edgeColor(), opacity), context.lineWeightPixels()};
    }
    if (look.silhouettes)
        look.silhouette = {packColor(context.silhouetteColor(), opacity), float(context.silhouetteWidth()) * 0.5f};
    if (const auto known = m_graphs.find(look); known != m_graphs.end())
        return known->second;
    // Clears the whole map instead of picking single graphs. Looks asked for later are built
    // again, so equal shells may then hold different graphs.
    if (m_graphs.size() >= kMostGraphs)
        m_graphs.clear();
    return m_graphs[look] = make(look);
}

bool GsEdgeStyleGraphs::edgesShowLayerColor(GsAttributeContext& context) {
    if (!showsEdges(context))
        return false;
    // Called for its side effect: it notes how the edge colour comes about, and isColorByLayer
    // answers for the colour asked for last. Without this line the answer could be about another
    // colour.
    context.edgeColor();
    return context.isColorByLayer();
}

AutoPtr<StyleGraph> GsEdgeStyleGraphs::make(const Look& look) {
    AutoPtr<StyleGraph> graph = new StyleGraph;
    // The faces come first, so that edges lie on those that face the viewer squarely.
    if (look.faces != Look::kGone) {
        const AutoPtr<StyleFragment> rest = look.faces == Look::kShown
                                                ? static_cast<StyleFragment*>(new RelayFragment)
                                                : static_cast<StyleFragment*>(new HiddenFaceFragment);
        graph->AddGraph(rest->Output(StyleFragment::OutputCacheID));
    }
    const auto add = [&](bool contours, const Pen& pen) {
        // The crease is handed over for contours too, where newEdges ignores it. A null result
        // leaves the graph without these lines.
        if (const AutoPtr<StyleFragment> lines = newEdges(contours, look.crease, pen.color, pen.width))
            graph->AddGraph(lines->Output(StyleFragment::OutputCacheID));
    };
    if (look.edges)
        add(false, look.edge);
    if (look.silhouettes)
        add(true, look.silhouette);
    graph->AddKeyword(StyleGraphs::SuperClassID);
    graph->Name(GsName::ExtractEdgesFragment);
    // Comes last, when all fragments have been added to the graph.
    StyleFragment::BuildCacheDependency(graph.Get());
    return graph;
}
