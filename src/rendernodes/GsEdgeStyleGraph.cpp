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

} // namespace

AutoPtr<StyleGraph> GsEdgeStyleGraphs::graphFor(GsAttributeContext& context) {
    if (context.edgeModel() != 2 || context.isHighlighted())
        return nullptr;
    const GsVisualStyleProps::MiscData& style = context.visualStyleData().misc();
    // Edges without a colour of their own take that of the node, which follows its layer.
    const uint32_t color = style.prop14Bit8On ? packColor(context.edgeColor(), context.opacity()) : 0;
    const Key key(color, context.lineWeightPixels(), float(std::min(style.prop13Angle, kNoCrease)),
                  context.hasSilhouettes(), (style.flags & GsVisualStyleProps::kFacesShown) != 0);
    if (const auto known = m_graphs.find(key); known != m_graphs.end())
        return known->second;
    if (m_graphs.size() >= kMostGraphs)
        m_graphs.clear();
    return m_graphs[key] = make(key);
}

AutoPtr<StyleGraph> GsEdgeStyleGraphs::make(const Key& key) {
    const auto& [color, width, crease, silhouettes, faces] = key;
    VYR::Objects::ClassFactory& factory = VYR::Objects::ObjModel::Factory();
    const AutoPtr<StyleFragment> edges = factory.Create<StyleFragment>(GsName::GetEdgeFragment);
    const AutoPtr<StyleFragment> weight = factory.Create<StyleFragment>(VYR::Objects::Intern(L"LineWeightFragment"));
    if (!edges || !weight)
        return nullptr;
    // The faces come first, so that edges lie on those that face the viewer squarely.
    const AutoPtr<StyleFragment> rest =
        faces ? static_cast<StyleFragment*>(new RelayFragment) : static_cast<StyleFragment*>(new HiddenFaceFragment);
    AutoPtr<StyleGraph> graph = new StyleGraph;
    graph->AddGraph(rest->Output(StyleFragment::OutputCacheID));
    VYR::Devices::FragmentGraph::Connect(edges->Output(StyleFragment::OutputCacheID),
                                         weight->Input(StyleFragment::InputCacheID));
    graph->AddGraph(weight->Output(StyleFragment::OutputCacheID));
    graph->AddKeyword(StyleGraphs::SuperClassID);
    graph->Name(GsName::ExtractEdgesFragment);

    const bool hasCrease = crease < kNoCrease;
    const auto set = [&](const VYR::Objects::UString* name, auto assign) {
        if (auto* input = graph->Input(name))
            assign(*input);
    };
    set(GsName::GetEdgeFragment_getFeatureEdges, [&](auto& input) { input.AsBool(hasCrease); });
    set(GsName::GetEdgeFragment_includeHangingEdges, [&](auto& input) { input.AsBool(hasCrease); });
    set(GsName::GetEdgeFragment_getContours, [&, on = silhouettes](auto& input) { input.AsBool(on); });
    set(GsName::GetEdgeFragment_creaseAngle,
        [&, angle = crease](auto& input) { input.AsFloat(hasCrease ? angle : -1); });
    const AutoPtr<LineStroke> stroke = new LineStroke;
    stroke->LineColor(color);
    stroke->LineWeight(width);
    set(StyleParameters::LineStroke, [&](auto& input) { input.AsCountedObject(stroke.Get()); });
    set(StyleParameters::GetEffectInstFromStroke, [](auto& input) { input.AsBool(true); });
    StyleFragment::BuildCacheDependency(graph.Get());
    return graph;
}
