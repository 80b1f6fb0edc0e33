/*
 * Works out how a line looks from its linetype, scale and weight, and hands out one style graph
 * for each look. graphFor first gathers the look; a plain thin line gets null, a known look its
 * stored graph, and a new one a graph wired from three fragments, with only the inputs it needs
 * filled in.
 */
#include "rendernodes/GsLineStyleGraphs.h"

#include "capture/GsTraitsStack.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "model/GsLinetypeNode.h"
#include "render/LineBuffer.h"
#include "render/LineStyle.h"
#include "render/ObjModel.h"
#include "render/StyleFragment.h"
#include "render/StyleGraph.h"
#include "render/StyleParameters.h"
#include "rendernodes/GsAttributeContext.h"
#include "view/GsView.h"

#include <cmath>

using namespace VYR::Graphics;
using VYR::Objects::Intern;

namespace {

/// Scales change with every zoom of a sheet: old looks must not pile up.
constexpr size_t kMostGraphs = 256;

std::vector<double> dashesOf(GsAttributeContext& context) {
    std::vector<double> dashes;
    ZxDbLinetypeTableRecord* linetype = nullptr;
    // Empty means a line without gaps; a linetype that can't be opened counts as one.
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
    // The negated test catches a scale that is not a number as well as zero and negative ones.
    if (!hasGaps || !(scale > 0) || !std::isfinite(scale))
        dashes.clear();
    return dashes;
}

AutoPtr<LineStyle> newLineStyle(const std::vector<double>& dashes, bool runsOn) {
    std::vector<LineStyle::Mark> marks;
    double at = 0;
    // Dashes 1, -0.5, 0, -0.5 give a mark from 0 to 1 and a dot at 1.5, and the pattern is 2 long.
    for (const double length : dashes) {
        if (length > 0)
            marks.push_back({{{at, 0}, {at + length, 0}}});
        else if (length == 0)
            marks.push_back({{{at, 0}}});
        at += std::abs(length);
    }
    return new LineStyle(std::move(marks), at, runsOn ? WrapWorld : WrapWorldFit, false);
}

AutoPtr<StyleGraph> newLineGraph() {
    AutoPtr<StyleFragment> last;
    for (const wchar_t* name : {L"ToStylizationDataTypeFragment", L"SymbolizationFragment", L"LineWeightFragment"}) {
        AutoPtr<StyleFragment> next = VYR::Objects::ObjModel::Factory().Create<StyleFragment>(Intern(name));
        if (!next)
            return nullptr;
        // Each fragment feeds the next in the order of the names, and the output of the last one
        // ends the graph.
        if (last)
            VYR::Devices::FragmentGraph::Connect(last->Output(StyleFragment::OutputCacheID),
                                                 next->Input(StyleFragment::InputCacheID));
        last = next;
    }
    AutoPtr<StyleGraph> graph = new StyleGraph;
    graph->AddGraph(last->Output(StyleFragment::OutputCacheID));
    graph->AddKeyword(StyleGraphs::SuperClassID);
    return graph;
}

} // namespace

GsLineStyleGraphs::GsLineStyleGraphs() = default;
GsLineStyleGraphs::~GsLineStyleGraphs() = default;

AutoPtr<StyleGraph> GsLineStyleGraphs::graphFor(GsAttributeContext& context) {
    const Look look{dashesOf(context), context.lineWeightPixels(), context.bundleFlagA()};
    const auto& [dashes, width, runsOn] = look;
    if (dashes.empty() && width <= 1)
        return nullptr;
    if (const auto known = m_graphs.find(look); known != m_graphs.end())
        return known->second;
    AutoPtr<StyleGraph> graph = newLineGraph();
    // Nothing is stored on failure, so the next call tries again.
    if (!graph)
        return nullptr;
    if (!dashes.empty())
        graph->Input(StyleParameters::LineStyle)->AsCountedObject(newLineStyle(dashes, runsOn).Get());
    if (width > 1) {
        const AutoPtr<LineStroke> stroke = new LineStroke;
        stroke->DeviceWidth(width);
        graph->Input(StyleParameters::LineStroke)->AsCountedObject(stroke.Get());
    }
    // Empties the whole map before the new look goes in; counted pointers given out earlier keep
    // their graphs alive.
    if (m_graphs.size() >= kMostGraphs)
        m_graphs.clear();
    m_graphs.emplace(look, graph);
    return graph;
}
