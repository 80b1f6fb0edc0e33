/*
 * Chooses and builds the style graph for the line attributes in force and shares it through a
 * cache. The build functions register the fragments, describe the look as a key, and pass the
 * cache a function that makes the graph and fills in its inputs. The key and the inputs are read
 * from the same context, so whatever newly shapes a graph in configured() must also enter
 * lineStyleGraphKey(), or lines of different looks would share one graph.
 */
#include "rendernodes/styles/GsLineStyleGraphs.h"

#include "common/GsNames.h"
#include "host/ZxDbDatabase.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/styles/CLinVisitor.h"
#include "rendernodes/styles/GsEdgeEffects.h"
#include "rendernodes/styles/GsLineStrokes.h"
#include "rendernodes/styles/GsStyleFragments.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "worlds/GsRecordKey.h"

#include <algorithm>
#include <bit>

using namespace VYR::Graphics;
using VYR::Objects::Intern;
using VYR::Objects::ObjModel;

namespace {

bool hasDashes(const GsAttributeContext& context) {
    // Where there are pens, they alone decide; the layer's flag and the context's linetype count
    // only without them.
    if (!context.pens().empty())
        return std::ranges::any_of(context.pens(), [](const GsLinePen& pen) { return pen.linetype != nullptr; });
    return !context.layerLinetypeFlag() && context.elaborateLinetype();
}

/// A scale changes nothing about a line without gaps.
double dashScale(const GsAttributeContext& context) { return hasDashes(context) ? context.linetypeScale() : 1; }

/// The linetype's name with that of its drawing.
std::wstring linetypeKey(const GsAttributeContext& context) {
    std::wstring key;
    const GsLinetypeNode* linetype = context.linetypeNode();
    // Without a linetype node an empty table id is used, and such keys differ by name alone. With
    // one, linetypes of the same name in two drawings stay apart.
    const ZxDbDatabase* database = linetype ? linetype->objectId().database() : nullptr;
    formatIdKey(key, database ? database->linetypeTableId() : ZxDbObjectId(), context.layerName());
    return key;
}

/// Of the pens, without what they are made of.
const VYR::Objects::UString* pensKey(const std::vector<GsLinePen>& pens) {
    // Each pen fills three words: its dashes; the scale's bits above the weight; and the width's
    // bits above two flags. A pen of width 0 that runs on but is no loop has 2 as its third word.
    // The weight is cast to 32 bits first, so that a negative one can't spill into the scale.
    std::vector<uint64_t> words;
    for (const GsLinePen& pen : pens)
        words.insert(
            words.end(),
            {pen.dashes, uint64_t(std::bit_cast<uint32_t>(pen.scale)) << 32 | uint32_t(pen.weight),
             uint64_t(std::bit_cast<uint32_t>(pen.width)) << 2 | uint64_t(pen.runsOn) << 1 | uint64_t(pen.isLoop)});
    return internBinaryKey(Intern(L"QUOR_LinePens"), words.data(), words.size() * sizeof words[0]);
}

uint64_t lineStyleGraphKey(GsAttributeContext& context, uint32_t request) {
    GsStyleGraphKey key;
    key.effects = edgeEffectFlags(context, request);
    // An amount counts only while its effect is on. Otherwise it is 0, so that lines differing
    // merely in an unused amount share a graph.
    key.jitter = key.effects & kJitter ? context.edgeModifierAmountA() : 0;
    key.wiggle = key.effects & kWiggle ? context.edgeModifierAmountB() : 0;
    key.extension = key.effects & kLineExtension ? context.edgeModifierValue() : 0;
    // Other lines are coloured by their nodes, so that those of all colours share a graph.
    if (key.effects & kSausage) {
        key.color = context.edgeColor();
        key.opacity = context.edgeStyleScale();
    }
    key.second = Intern(context.edgeLinetypeName());
    key.patternKind = patternKindOf(context, request);
    if (showsLineWeight(context)) {
        key.cap = uint16_t(context.plotStyleLineCap());
        key.join = uint16_t(context.plotStyleLineJoin());
    }
    // The key of the pens already covers their dashes, scales, weights and widths, so the fields
    // for a single line below keep their defaults.
    if (!context.pens().empty()) {
        key.style = pensKey(context.pens());
        return styleGraphKey(key);
    }
    const GsLineWeightValue weight = context.lineWeight();
    key.weight = weight.weight;
    key.weightInPixels = weight.companion == 1;
    key.width = context.lineWeightPixels();
    key.screenPattern = context.layerFlag8();
    // A pattern that keeps its size on the screen ignores the linetype scale, so the scale mustn't
    // split the key.
    key.patternScale = key.screenPattern ? 1 : dashScale(context);

    std::wstring style = request & kPixelDashes ? kPixelDashPattern : linetypeKey(context);
    // Without elaborated linetypes no dashes are laid along the line, so all linetypes and scales
    // fall together under one name.
    if (!context.elaborateLinetype()) {
        style = L"Standard";
        key.patternScale = 0;
    } else if (const GsLinetypeNode* linetype = context.linetypeNode()) {
        key.dashes = linetype->dashesKey();
    }
    if (key.effects & kSausage)
        style += context.extendedStyleName();
    // Lines without elaborated linetypes, smoothing or the effect above end up as "StandardNoAA".
    if (!(request & kWantsAntialiasing))
        style += L"NoAA";
    key.style = Intern(style);
    return styleGraphKey(key);
}

/// Graphs with the linetypes of a drawing go with its model.
void noteStyleGraph(const GsAttributeContext& context, uint64_t key) {
    if (GsSceneModel* model = context.drawContext().walk().model; model && context.elaborateLinetype())
        model->styleGraphKeys.insert(key);
}

// Fills the inputs of a fresh graph: first those of the edge effects, then dashes, stroke and
// weights. A null graph, as when the fragments gave none, is passed through.
AutoPtr<StyleGraph> configured(AutoPtr<StyleGraph> graph, GsAttributeContext& context, uint32_t request) {
    if (!graph)
        return nullptr;
    GsVisualEffect2::GsEdgeEffectParameterTable effects(context);
    applyEdgeEffectParameters(effects, graph.Get(), context, request);
    const GsLineWeightValue weight = context.lineWeight();
    // The colour is left out, so the stroke has none and lines of different colours can share the
    // graph. With pens the width is 0, because each pen brings its own.
    applyLineStroke(context, request, *graph,
                    {.linetype = context.isHighlighted() ? kPixelDashPattern : context.layerName(),
                     .edgePattern = context.edgeLinetypeName(),
                     .scale = dashScale(context),
                     .widthInPixels = context.pens().empty() ? context.lineWeightPixels() : 0,
                     .weight = weight.weight,
                     .weightInPixels = weight.companion == 1,
                     .effects = edgeEffectFlags(context, request)});
    return graph;
}

/// A clone of the graph of that name, which is made from the fragments when it is first asked for.
AutoPtr<StyleGraph> fixedGraph(const wchar_t* name, std::initializer_list<const wchar_t*> fragments) {
    constexpr int kStyleProperty = 20;
    const VYR::Objects::UString* const key = Intern(name);
    // The prototype is built once and kept in the class factory under its name. If the chain
    // yields no graph, nothing is registered and the next call tries again.
    if (!ObjModel::Factory().Find(key)) {
        GsStyleChain chain;
        for (const wchar_t* fragment : fragments)
            chain.add(fragment);
        const AutoPtr<StyleGraph> prototype = chain.toGraph();
        if (!prototype)
            return nullptr;
        prototype->NumericProperty(kStyleProperty);
        // Has to come before the registration, so that clones are taken from a finished prototype.
        StyleFragment::BuildCacheDependency(prototype.Get());
        registerStyleGraphPrototype(key, *prototype);
    }
    // Callers set inputs on what they get, so they need a clone and not the prototype itself.
    return ObjModel::Factory().Create<StyleGraph>(key);
}

AutoPtr<StyleGraph> screenSymbolizationGraph() {
    return fixedGraph(L"QUOR_ScreenSymbolizationGraph",
                      {L"GsStyleFragmentBegin", L"ToStylizationDataTypeFragment", L"ModelToScreenLineFragment",
                       L"GsLineWeightPreprocessor", L"SymbolizationFragment", L"LineThicknessFragment",
                       L"GsOverrideLineStroke", L"LineWeightFragment", L"GsStyleFragmentEnd"});
}
// Here symbolization comes before the step from model to screen, and a second pattern is laid on
// afterwards. In screenSymbolizationGraph the step to the screen comes first. The order of the
// names is the order of the chain.
AutoPtr<StyleGraph> symbolPatternGraph() {
    return fixedGraph(L"QUOR_SymbolPatternGraph",
                      {L"GsStyleFragmentBegin", L"ToStylizationDataTypeFragment", L"GsLineWeightPreprocessor",
                       L"SymbolizationFragment", L"CacheableModelToScreenLineFragment", L"GsOverrideLineStroke",
                       L"LinePatternFragment", L"LineThicknessFragment", L"LineWeightFragment", L"GsStyleFragmentEnd"});
}

} // namespace

AutoPtr<StyleGraph> selectLineStyleGraph(GsStyleGraphCache& cache, GsAttributeContext& context, uint32_t request) {
    // Tested before the highlight, so highlighted lines with this flag take the symbol graph too;
    // configured() still gives them the highlight's dashes.
    if (context.layerFlag8())
        return buildSymbolLineStyleGraph(cache, context);
    return context.isHighlighted() ? buildScreenLineStyleGraph(cache, context)
                                   : buildLineStyleGraph(cache, context, request);
}

AutoPtr<StyleGraph> buildLineStyleGraph(GsStyleGraphCache& cache, GsAttributeContext& context, uint32_t request) {
    static const uint64_t onlySmooth = styleGraphKey(GsName::AntialiasOnlyStyleGraph);
    // Dropped so that patternKindOf can't answer kScreen: these dashes are laid along the line
    // itself.
    request &= ~uint32_t(kDashesOnScreen | kPixelDashes);
    // Plain lines need no graph at all unless they are to be smoothed. Then they share a single
    // graph under a fixed key, which isn't noted with any model.
    const bool isPlain = !context.hasEdgeModifiers() && !showsLineWeight(context) && !hasDashes(context);
    if (isPlain && !(request & kWantsAntialiasing))
        return nullptr;
    registerStyleGraphFragments();
    const uint64_t key = isPlain ? onlySmooth : lineStyleGraphKey(context, request);
    return findOrBuildStyleGraph(cache, key, [&] {
        if (!isPlain)
            noteStyleGraph(context, key);
        return configured(effectStyleGraph(edgeEffectFlags(context, request)), context, request);
    });
}

AutoPtr<StyleGraph> buildSymbolLineStyleGraph(GsStyleGraphCache& cache, GsAttributeContext& context) {
    // A line pattern counts only while linetypes are elaborated, since its dashes come from the
    // same lookup.
    const bool hasPattern = context.hasLinePattern() && context.elaborateLinetype();
    if (!showsLineWeight(context) && !hasDashes(context) && !hasPattern)
        return nullptr;
    registerStyleGraphFragments();
    const uint64_t key = lineStyleGraphKey(context, 0);
    return findOrBuildStyleGraph(cache, key, [&] {
        noteStyleGraph(context, key);
        return configured(hasPattern ? symbolPatternGraph() : screenSymbolizationGraph(), context, kDashesOnScreen);
    });
}

// Unlike the other two it has no early way out, as a highlight must show on plain lines too.
// kPixelDashes matters only for the key, where it puts the highlight's pattern in place of the
// linetype's name.
AutoPtr<StyleGraph> buildScreenLineStyleGraph(GsStyleGraphCache& cache, GsAttributeContext& context) {
    registerStyleGraphFragments();
    return findOrBuildStyleGraph(cache, lineStyleGraphKey(context, kDashesOnScreen | kPixelDashes),
                                 [&] { return configured(screenSymbolizationGraph(), context, kDashesOnScreen); });
}
