/*
 * Turns the line attributes in force into objects that a style graph takes as inputs: dash styles,
 * a stroke with caps, joins and width, and resolvers for line weights. A linetype name is looked
 * up in the drawing first, then among the host's files, then in the short pattern list, and the
 * style comes from the shared line style cache. applyLineStroke sets up the full look,
 * applyScreenLineStroke only dashes and a width in pixels, and applyThinLineWeight hands over a
 * weight that isn't shown.
 */
#include "rendernodes/styles/GsLineStrokes.h"

#include "common/GsHostQueries.h"
#include "common/GsNames.h"
#include "frame/agents/GsLineWeightResolver.h"
#include "frame/fragments/FragmentParameters.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxGiLineAttrUtils.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/LineStyle.h"
#include "render/lines/StyleGraph.h"
#include "render/lines/StyleParameters.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/styles/CLinVisitor.h"
#include "rendernodes/styles/GsEdgeEffects.h"
#include "rendernodes/styles/GsStyleGraphCache.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"

#include <algorithm>

using namespace VYR::Graphics;
using VYR::Objects::AutoPtr;
using VYR::Objects::Intern;
using VYR::Objects::UString;

namespace {

/// How plot styles count the ends and corners of lines: butt, square, round, diamond.
int strokeCap(uint32_t plotted) {
    // Square, plotted as 1, becomes 3; a number beyond the table becomes 1, the round cap.
    static constexpr int kCaps[] = {0, 3, 1, 2};
    return plotted < std::size(kCaps) ? kCaps[plotted] : 1;
}
/// Miter, bevel, round, diamond.
int strokeJoin(uint32_t plotted) {
    // Numbers beyond the table give 2, the round join.
    static constexpr int kJoins[] = {3, 1, 2, 4};
    return plotted < std::size(kJoins) ? kJoins[plotted] : 2;
}

/// One of the patterns that visual styles and plot styles name, in pixels.
LineConverter::CLinVisitor::Definition knownPattern(const std::wstring& name) {
    const GsDashPattern pattern = linePatternOf(name);
    if (pattern.dashes.empty())
        return nullptr;
    LineConverter::CLinVisitor visitor(1);
    visitor.beginLinetype(name, {});
    // Gaps are negative in the table but visited with a positive length, so -6 becomes
    // visitGap(6).
    for (const double length : pattern.dashes)
        if (length < 0)
            visitor.visitGap(-length);
        else if (length == 0)
            visitor.visitDot();
        else
            visitor.visitDash(length);
    visitor.endLinetype();
    // Moved out, because the visitor ends with this function.
    return std::move(visitor.definitions().front());
}

AutoPtr<GsLineWeightResolver> resolverFor(int32_t weight) {
    if (weight == GsLineWeightValue::kDefault)
        return GsDefaultLineWeightResolver::instance();
    // The host counts the steps from one.
    return new GsNonDefaultLineWeightResolver(int8_t(ZxGiLineAttrUtils::zxgiLineWeightToIndex(weight) - 1));
}

// Keeps one entry for each pen, in their order. A pen of weight 0 gets no resolver and brings only
// its width.
AutoPtr<GsLineWeightResolver> resolverFor(const std::vector<GsLinePen>& pens) {
    std::vector<GsPenWeightResolver::Pen> weights;
    for (const GsLinePen& pen : pens)
        weights.push_back({pen.weight ? resolverFor(pen.weight) : nullptr, pen.width});
    return new GsPenWeightResolver(std::move(weights));
}

// A graph without an input of that name is left as it is, so the same objects can be offered to
// graphs made of different fragments.
void setObject(StyleGraph& graph, const UString* name, VYR::Objects::ARefCounted* object) {
    if (VYR::Devices::InParameter* input = graph.Input(name))
        input->AsCountedObject(object);
}

} // namespace

std::wstring lineStylesFolderPath(const std::wstring& name) {
    const ZxDbHostApplicationServices* host = zxdbHostApplicationServices();
    // The name may come from a drawing.
    const bool isPlain = !name.empty() && name != L"." && name != L".." && name.find_first_of(L"/\\:") == name.npos;
    // A name such as "..\x" gives an empty path; acquireLineStyleLaid then skips the file and goes
    // on to the built-in patterns.
    return host && !host->rootFolder().empty() && isPlain ? supportFolder(L"Styles") + name : std::wstring();
}

// A request for screen dashes wins over both flags, and flag B wins over flag A.
uint32_t patternKindOf(const GsAttributeContext& context, uint32_t request) {
    return request & kDashesOnScreen ? GsStyleGraphKey::kScreen
           : context.bundleFlagB()   ? GsStyleGraphKey::kLoop
           : context.bundleFlagA()   ? GsStyleGraphKey::kThroughCorners
                                     : GsStyleGraphKey::kAtCorners;
}

/// Laid along the line like that (GsStyleGraphKey::PatternKind).
static LineStyle* acquireLineStyleLaid(const GsAttributeContext& context, uint32_t kind, const std::wstring& name,
                                       double scale) {
    if (name.empty())
        return nullptr;
    // Patterns on the screen are measured in pixels, so the caller's scale is dropped. That is why
    // applyLineStroke can pass 0 for the edge pattern.
    const bool onScreen = kind == GsStyleGraphKey::kScreen;
    if (onScreen)
        scale = 1;
    // The pattern kinds are used directly as wrap modes, so the two enumerations must keep the
    // same numbers.
    const auto mode = ESymbolWrapMode(kind);
    LineStyleCache& styles = *VYR::Devices::Sys::Caches()->LineStyles();
    // The linetype of that name in the drawing that it belongs to, whichever the host works in.
    const GsLinetypeNode* linetype = context.linetypeNode();
    const ScopedWorkingDatabase database(linetype ? linetype->objectId().database() : nullptr);
    if (const auto definition = LineConverter::CLinVisitor::convertLinetype(name)) {
        // Only linetypes converted from a drawing are noted with the model; files and built-in
        // patterns don't belong to one.
        if (GsSceneModel* model = context.drawContext().walk().model)
            model->lineStyleKeys.insert(styleGraphKey(Intern(definition->name)));
        // Along the line, the scale is divided by kPathUnits, so a scale of 2 asks the cache for 2
        // / kPathUnits. The files and built-in patterns below take the scale undivided.
        const double pathScale = onScreen ? 1 : scale / LineConverter::CLinVisitor::kPathUnits;
        return styles.Acquire(definition.get(), pathScale, pathScale, mode, onScreen);
    }
    const std::wstring path = lineStylesFolderPath(name);
    LineStyle* style = path.empty() ? nullptr : styles.Acquire(path, scale, scale, mode, false, onScreen);
    if (style)
        return style;
    const auto pattern = knownPattern(name);
    return pattern ? styles.Acquire(pattern.get(), scale, scale, mode, onScreen) : nullptr;
}

LineStyle* acquireLineStyle(const GsAttributeContext& context, uint32_t request, const std::wstring& name,
                            double scale) {
    return acquireLineStyleLaid(context, patternKindOf(context, request), name, scale);
}

/// Dashes of lines with different pens; null when none has any.
static AutoPtr<LineStyles> acquireLineStyles(const GsAttributeContext& context) {
    std::vector<AutoPtr<LineStyle>> styles;
    for (const GsLinePen& pen : context.pens()) {
        // A pen without a linetype still gets an empty entry, so that the list keeps the same
        // positions as the pens.
        if (!pen.linetype) {
            styles.emplace_back();
            continue;
        }
        const ScopedWorkingDatabase database(pen.linetype->objectId().database());
        const uint32_t kind = pen.isLoop   ? GsStyleGraphKey::kLoop
                              : pen.runsOn ? GsStyleGraphKey::kThroughCorners
                                           : GsStyleGraphKey::kAtCorners;
        styles.emplace_back(acquireLineStyleLaid(context, kind, pen.linetype->name(), pen.scale));
    }
    // A single dashed pen is enough to keep the list. With none, applyLineStroke leaves the input
    // alone and may still treat the lines as only wide.
    const bool areAnyDashed = std::ranges::any_of(styles, [](const auto& style) { return style != nullptr; });
    return areAnyDashed ? new LineStyles(std::move(styles)) : nullptr;
}

// With pens, the dashes and weights come from the context's pens, and the scale and weight of the
// look go unused. Without pens, the look supplies them.
void applyLineStroke(const GsAttributeContext& context, uint32_t request, StyleGraph& graph, const GsLineLook& look) {
    // Lines that are only wide may leave the chain when they turn out thin.
    bool isOnlyWide = (look.effects & ~uint32_t(kAntialiased)) == kShowsLineWeight;
    const bool havePens = !context.pens().empty();
    if (havePens) {
        if (const AutoPtr<LineStyles> styles = acquireLineStyles(context)) {
            setObject(graph, StyleParameters::LineStyle, styles.Get());
            isOnlyWide = false;
        }
    } else if (context.elaborateLinetype())
        if (LineStyle* style = acquireLineStyle(context, request, look.linetype, look.scale)) {
            setObject(graph, StyleParameters::LineStyle, style);
            isOnlyWide = false;
        }
    // An empty edge pattern gives null here, and the input stays as it was.
    if (LineStyle* pattern = acquireLineStyle(context, kDashesOnScreen, look.edgePattern, 0)) {
        setObject(graph, StyleParameters::LinePattern, pattern);
        isOnlyWide = false;
    }

    // A stroke is made only if there is a linetype name, a shown weight, a wish for smoothing, or
    // extracted edges with a colour for hidden ones. Otherwise the graph's stroke input isn't
    // touched.
    AutoPtr<LineStroke> stroke;
    if (!look.linetype.empty() || showsLineWeight(context) || (request & kWantsAntialiasing) ||
        ((look.effects & kExtractsEdges) && context.hasHiddenEdgeColor())) {
        stroke = new LineStroke;
        if (look.color)
            stroke->LineColor(packColor(*look.color, 1.0f));
        stroke->Cap(strokeCap(context.plotStyleLineCap()));
        // A plotted join of 0 becomes 3, the miter join, which is the only one to get a miter
        // limit.
        stroke->Join(strokeJoin(context.plotStyleLineJoin()));
        if (stroke->Join() == 3)
            stroke->MiterLimit(100);
        stroke->DeviceWidth(look.widthInPixels);
    }
    // A single weight given in pixels needs no resolver, since the stroke's device width already
    // holds it. Pens always go through one, as each may have its own weight.
    if (showsLineWeight(context) && (havePens || !look.weightInPixels)) {
        const AutoPtr<GsLineWeightResolver> resolver =
            havePens ? resolverFor(context.pens()) : resolverFor(look.weight);
        // Both inputs share one resolver, so they can't disagree about a weight.
        setObject(graph, GsName::LineWeightResolver, resolver.Get());
        setObject(graph, GsName::LineWeightDetermination, resolver.Get());
    }
    if (stroke)
        setObject(graph, StyleParameters::LineStroke, stroke.Get());
    setFragmentParameterBool(graph, GsName::ThicknessEnabled, false);
    // Holds for lines with a shown weight, smoothed or not, that have no further effect. Dashes or
    // an edge pattern found above have cleared it.
    if (isOnlyWide)
        setFragmentParameterBool(graph, GsName::SwitchEnabled, true);
}

void applyThinLineWeight(VYR::Objects::AAttachable& target, const GsAttributeContext& context) {
    if (!context.showsTrueWeights() || showsLineWeight(context))
        return;
    AutoPtr<GsLineWeightResolver> weight;
    // One pen with a weight brings all pens into the resolver. Without pens the line's own weight
    // counts, and 0 means there is none; then nothing is attached.
    if (std::ranges::any_of(context.pens(), [](const GsLinePen& pen) { return pen.weight != 0; }))
        weight = resolverFor(context.pens());
    else if (const int32_t own = context.pens().empty() ? context.linePen().weight : 0)
        weight = resolverFor(own);
    if (weight)
        target.AddRefCountedAttachment(GsName::LineWeightResolver, weight.Get());
}

// The stroke is set in any case: if linetypes aren't elaborated or the pattern isn't found, the
// line is solid and has just the width.
void applyScreenLineStroke(const GsAttributeContext& context, StyleGraph& graph, const std::wstring& pattern,
                           float width) {
    if (context.elaborateLinetype())
        if (LineStyle* style = acquireLineStyle(context, kDashesOnScreen, pattern, 1))
            setObject(graph, StyleParameters::LineStyle, style);
    const AutoPtr<LineStroke> stroke = new LineStroke;
    stroke->DeviceWidth(width);
    setObject(graph, StyleParameters::LineStroke, stroke.Get());
}
