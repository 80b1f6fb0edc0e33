#include "rendernodes/styles/GsEdgeStyleGraph.h"

#include "common/GsNames.h"
#include "render/effects/RenderItem.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/StyleFragment.h"
#include "render/lines/StyleParameters.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "rendernodes/GsAttributeContext.h"
#include "scene/state/GsTraitsStack.h"

using namespace VYR::Graphics;
using VYR::Objects::ARefCounted;
using VYR::Objects::AutoPtr;
using VYR::Objects::Intern;
using VYR::Objects::UString;

namespace {

/// More graphs than a drawing has looks of edges; the nodes keep those that they use.
constexpr size_t kMostGraphs = 512;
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
        if (!item) {
            out.Add(entry);
            return true;
        }
        const AutoPtr<VYR::Devices::RenderItem> hidden = new VYR::Devices::RenderItem(*item);
        hidden->RenderHidden(true);
        out.Add(hidden.Get());
        return true;
    }
};

bool hasFacetEdges(const GsAttributeContext& context) {
    return context.visualStyleData().misc().flags & GsVisualStyleProps::kFacetEdges;
}
bool showsEdges(const GsAttributeContext& context) { return hasFacetEdges(context) || context.isWireSolid(); }

} // namespace

AutoPtr<StyleGraph> GsEdgeStyleGraphs::graphFor(GsAttributeContext& context) {
    Look look{.edges = showsEdges(context), .silhouettes = context.hasSilhouettes(), .halo = context.haloGap() >= 1};
    if ((!look.edges && !look.silhouettes) || context.isHighlighted())
        return nullptr;
    const GsVisualStyleProps::MiscData& style = context.visualStyleData().misc();
    // In plain wireframes nothing hides what lies behind.
    look.faces = context.showsFaces()                         ? Look::kShown
                 : hasFacetEdges(context) || look.silhouettes ? Look::kHiding
                                                              : Look::kGone;
    const float opacity = context.opacity() * context.edgeStyleScale();
    if (look.edges) {
        look.crease = float(std::min(style.prop13Angle, kNoCrease));
        look.edge = {packColor(context.edgeColor(), opacity), context.lineWeightPixels()};
    }
    if (look.silhouettes)
        look.silhouette = {packColor(context.silhouetteColor(), opacity), float(context.silhouetteWidth()) * 0.5f};
    look.sketch = GsSketch::of(context);
    if (const auto known = m_graphs.find(look); known != m_graphs.end())
        return known->second;
    if (m_graphs.size() >= kMostGraphs)
        m_graphs.clear();
    return m_graphs[look] = make(look);
}

uint32_t GsEdgeStyleGraphs::dependencies(GsAttributeContext& context) {
    static_assert(kVaryingDependencies == (GsTraitsStack::kLineWeight | GsTraitsStack::kColorFollowsLayer));
    if (!showsEdges(context))
        return GsTraitsStack::kColorFollowsLayer;
    context.edgeColor();
    return GsTraitsStack::kLineWeight | (context.isColorByLayer() ? 0u : +GsTraitsStack::kColorFollowsLayer);
}

void GsEdgeStyleGraphs::addLines(StyleGraph& graph, const Look& look, bool contours) {
    const Pen& pen = contours ? look.silhouette : look.edge;
    GsStyleChain chain;
    if (StyleFragment* edges = chain.add(L"GetEdgeFragment")) {
        const bool hasCrease = !contours && look.crease < kNoCrease;
        edges->Input(Intern(L"getFeatureEdges"))->AsBool(hasCrease);
        edges->Input(Intern(L"includeHangingEdges"))->AsBool(hasCrease);
        edges->Input(Intern(L"getContours"))->AsBool(contours);
        edges->Input(Intern(L"creaseAngle"))->AsFloat(hasCrease ? look.crease : -1);
        // A gap is cut into what lies behind the body, not into the body.
        edges->Input(Intern(L"contourDepthBias"))->AsFloat(contours && look.halo ? pen.width / 2 : 0);
    }
    GsSketch sketch = look.sketch;
    if (contours)
        sketch.overhang = 0; // silhouettes of round bodies have no corners
    if (!sketch.isPlain()) {
        chain.add(L"ToStylizationDataTypeFragment");
        chain.add(sketch);
    }
    const AutoPtr<LineStroke> stroke = new LineStroke;
    stroke->LineColor(pen.color);
    stroke->LineWeight(pen.width);
    const auto setPen = [&](StyleFragment* fragment) {
        if (!fragment)
            return;
        fragment->Input(StyleParameters::LineStroke)->AsCountedObject(stroke.Get());
        fragment->Input(StyleParameters::GetEffectInstFromStroke)->AsBool(true);
    };
    if (!sketch.isPlain())
        setPen(chain.add(L"SymbolizationFragment"));
    setPen(chain.add(L"LineWeightFragment"));
    chain.appendTo(graph);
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
    if (look.silhouettes && look.halo)
        addLines(*graph, look, true); // below the body's own edges
    if (look.edges)
        addLines(*graph, look, false);
    if (look.silhouettes && !look.halo)
        addLines(*graph, look, true);
    graph->AddKeyword(StyleGraphs::SuperClassID);
    graph->Name(GsName::ExtractEdgesFragment);
    StyleFragment::BuildCacheDependency(graph.Get());
    return graph;
}
