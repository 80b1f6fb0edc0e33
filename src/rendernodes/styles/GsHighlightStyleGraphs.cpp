/*
 * Turns a dash pattern and a width into a style graph, and keeps it under that pair so that equal
 * requests share one graph.
 */
#include "rendernodes/styles/GsHighlightStyleGraphs.h"

#include "render/lines/LineBuffer.h"
#include "render/lines/LineStyle.h"
#include "render/lines/StyleParameters.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "rendernodes/styles/GsLinePatterns.h"

#include <cmath>

using namespace VYR::Graphics;
using VYR::Objects::AutoPtr;

namespace {
/// Widths follow line weights, of which there are few; but nobody says so.
constexpr size_t kMostGraphs = 256;

// Positive lengths become strokes, zeros become dots, and negative ones only move on. So 4, -2, 0,
// -2 gives a stroke from 0 to 4, a dot at 6 and a repeat length of 8. Without marks the result is
// null.
AutoPtr<LineStyle> screenPattern(uint32_t number) {
    std::vector<LineStyle::Mark> marks;
    double at = 0;
    for (const double length : linePatternOf(number).dashes) {
        if (length > 0)
            marks.push_back({{{at, 0}, {at + length, 0}}});
        else if (length == 0)
            marks.push_back({{{at, 0}}});
        at += std::abs(length);
    }
    return marks.empty() ? nullptr : new LineStyle(std::move(marks), at, WrapScreen, true);
}
} // namespace

AutoPtr<StyleGraph> GsHighlightStyleGraphs::graphFor(uint32_t pattern, float width) {
    // Emptied before the lookup, since the reference taken next must stay valid until the return.
    if (m_graphs.size() >= kMostGraphs)
        m_graphs.clear();
    AutoPtr<StyleGraph>& graph = m_graphs[{pattern, width}];
    if (graph)
        return graph;
    graph = VYR::Objects::ObjModel::Factory().Create<StyleGraph>(StyleGraphs::ScreenSymbolizationGraph);
    // The null entry stays in the map, so the next call tries again.
    if (!graph)
        return nullptr;
    const auto set = [&](const VYR::Objects::UString* name, VYR::Objects::ARefCounted* value) {
        if (auto* input = graph->Input(name); input && value)
            input->AsCountedObject(value);
    };
    set(StyleParameters::LineStyle, screenPattern(pattern).Get());
    if (width > 0) {
        const AutoPtr<LineStroke> stroke = new LineStroke;
        stroke->DeviceWidth(width);
        set(StyleParameters::LineStroke, stroke.Get());
    }
    return graph;
}
