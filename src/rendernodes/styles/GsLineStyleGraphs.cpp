#include "rendernodes/styles/GsLineStyleGraphs.h"

#include "common/GsNames.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/LineStyle.h"
#include "render/lines/StyleFragment.h"
#include "render/lines/StyleGraph.h"
#include "render/lines/StyleParameters.h"
#include "render/objects/ObjModel.h"
#include "rendernodes/GsAttributeContext.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <cmath>

using namespace VYR::Graphics;
using VYR::Objects::Intern;

namespace {

/// Scales change with every zoom of a sheet: old looks must not pile up.
constexpr size_t kMostGraphs = 256;

std::vector<double> dashesOf(GsAttributeContext& context) {
    std::vector<double> dashes;
    ZxDbLinetypeTableRecord* linetype = nullptr;
    if (context.layerLinetypeFlag() ||
        zxdbOpenObject(linetype, context.drawContext().traits().top().linetypeNode.value->objectId(),
                       ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
        return dashes;
    const double scale = context.linetypeScale();
    bool hasGaps = false;
    for (int i = 0; i < linetype->numDashes(); ++i) {
        dashes.push_back(linetype->dashLengthAt(i) * scale);
        hasGaps = hasGaps || dashes.back() < 0;
    }
    linetype->close();
    if (!hasGaps || !(scale > 0) || !std::isfinite(scale))
        dashes.clear();
    return dashes;
}

AutoPtr<LineStyle> newLineStyle(const std::vector<double>& dashes, ESymbolWrapMode mode) {
    std::vector<LineStyle::Mark> marks;
    double at = 0;
    for (const double length : dashes) {
        if (length > 0)
            marks.push_back({{{at, 0}, {at + length, 0}}});
        else if (length == 0)
            marks.push_back({{{at, 0}}});
        at += std::abs(length);
    }
    return new LineStyle(std::move(marks), at, mode, mode == WrapScreen);
}

/// The chain makes the lines; when it is empty, the graph gets them.
AutoPtr<StyleGraph> newLineGraph(GsStyleChain chain = {}, const GsSketch& sketch = {}) {
    chain.add(L"ToStylizationDataTypeFragment");
    chain.add(sketch);
    chain.add(L"SymbolizationFragment");
    chain.add(L"LineWeightFragment");
    AutoPtr<StyleGraph> graph = new StyleGraph;
    if (!chain.appendTo(*graph))
        return nullptr;
    graph->AddKeyword(StyleGraphs::SuperClassID);
    return graph;
}

/// How plot styles count the ends and corners of lines: butt, square, round, diamond.
int strokeCap(uint32_t plotted) {
    static constexpr int kCaps[] = {0, 3, 1, 2};
    return plotted < std::size(kCaps) ? kCaps[plotted] : 1;
}
/// Miter, bevel, round, diamond.
int strokeJoin(uint32_t plotted) {
    static constexpr int kJoins[] = {3, 1, 2, 4};
    return plotted < std::size(kJoins) ? kJoins[plotted] : 2;
}

} // namespace

GsLineStyleGraphs::GsLineStyleGraphs() = default;
GsLineStyleGraphs::~GsLineStyleGraphs() = default;

AutoPtr<StyleGraph> GsLineStyleGraphs::graphFor(GsAttributeContext& context) {
    Look look{.dashes = dashesOf(context), .runsOn = context.bundleFlagA(), .width = context.lineWeightPixels()};
    if (look.dashes.empty()) {
        const auto pattern = linePatternOf(context.linePattern()).dashes;
        look.dashes.assign(pattern.begin(), pattern.end());
        look.dashesInPixels = !look.dashes.empty();
    }
    if (look.width > 1) {
        look.cap = strokeCap(context.plotStyleLineCap());
        look.join = strokeJoin(context.plotStyleLineJoin());
    }
    look.sketch = GsSketch::of(context);
    return find(look);
}

AutoPtr<StyleGraph> GsLineStyleGraphs::intersectionGraphFor(GsAttributeContext& context) {
    const auto pattern = linePatternOf(context.intersectionEdgeLinePattern()).dashes;
    return find({.dashes = {pattern.begin(), pattern.end()}, .dashesInPixels = !pattern.empty()});
}

AutoPtr<StyleGraph> GsLineStyleGraphs::hiddenEdgeGraphFor(GsAttributeContext& context) {
    if (!context.showsHiddenEdges())
        return nullptr;
    const GsVisualStyleProps::MiscData& style = context.visualStyleData().misc();
    const HiddenLook look{
        .color = context.hasHiddenEdgeColor() ? packColor(context.hiddenEdgeColor(), context.edgeStyleScale()) : 0,
        .pattern = style.prop11Pattern,
        .crease = float(style.prop13Angle)};
    if (const auto known = m_hiddenGraphs.find(look); known != m_hiddenGraphs.end())
        return known->second;
    GsStyleChain chain;
    StyleFragment* edges = chain.add(L"GetEdgeFragment");
    if (!edges)
        return nullptr;
    const bool hasCrease = look.crease < 180;
    edges->Input(Intern(L"getFeatureEdges"))->AsBool(hasCrease);
    edges->Input(Intern(L"includeHangingEdges"))->AsBool(hasCrease);
    edges->Input(Intern(L"getContours"))->AsBool(context.hasSilhouettes());
    edges->Input(Intern(L"creaseAngle"))->AsFloat(hasCrease ? look.crease : -1);
    const AutoPtr<StyleGraph> graph = newLineGraph(chain);
    if (!graph)
        return nullptr;
    if (const auto dashes = linePatternOf(look.pattern).dashes; !dashes.empty())
        graph->Input(StyleParameters::LineStyle)
            ->AsCountedObject(newLineStyle({dashes.begin(), dashes.end()}, WrapScreen).Get());
    const AutoPtr<LineStroke> stroke = new LineStroke;
    stroke->LineColor(look.color);
    stroke->DeviceWidth(1);
    graph->Input(StyleParameters::LineStroke)->AsCountedObject(stroke.Get());
    graph->Input(StyleParameters::GetEffectInstFromStroke)->AsBool(look.color != 0);
    StyleFragment::BuildCacheDependency(graph.Get());
    if (m_hiddenGraphs.size() >= kMostGraphs)
        m_hiddenGraphs.clear();
    return m_hiddenGraphs[look] = graph;
}

AutoPtr<StyleGraph> GsLineStyleGraphs::find(const Look& look) {
    if (look.dashes.empty() && look.width <= 1 && look.sketch.isPlain())
        return nullptr;
    if (const auto known = m_graphs.find(look); known != m_graphs.end())
        return known->second;
    AutoPtr<StyleGraph> graph = newLineGraph({}, look.sketch);
    if (!graph)
        return nullptr;
    if (!look.dashes.empty()) {
        const ESymbolWrapMode mode = look.dashesInPixels ? WrapScreen : look.runsOn ? WrapWorld : WrapWorldFit;
        graph->Input(StyleParameters::LineStyle)->AsCountedObject(newLineStyle(look.dashes, mode).Get());
    }
    if (look.width > 1) {
        const AutoPtr<LineStroke> stroke = new LineStroke;
        stroke->DeviceWidth(look.width);
        stroke->Cap(look.cap);
        stroke->Join(look.join);
        if (look.join == 3)
            stroke->MiterLimit(100);
        graph->Input(StyleParameters::LineStroke)->AsCountedObject(stroke.Get());
    }
    if (m_graphs.size() >= kMostGraphs)
        m_graphs.clear();
    m_graphs.emplace(look, graph);
    return graph;
}
