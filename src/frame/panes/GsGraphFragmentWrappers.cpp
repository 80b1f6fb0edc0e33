/*
 * Assembles the graphs that draw a view in one style or in several at once.
 * GsUberGraphFragmentWrapper takes a base graph, appends the effects its style asks for and sets
 * their values while building. GsMixedGraphFragmentWrapper makes one such graph per style and
 * joins them in a Composition, which picks each pixel from the style that owns it; reflections are
 * composed the same way. Building happens in the constructors, and a null graph is the sign of
 * failure. Afterwards setupParameters adds only what belongs to the frame.
 */
#include "frame/panes/GsGraphFragmentWrappers.h"

#include "common/GsMatrixHelpers.h"
#include "common/GsNames.h"
#include "frame/GsDrawSceneStyle.h"
#include "frame/GsDrawView.h"
#include "frame/GsFrameOptions.h"
#include "frame/agents/GsAgentChains.h"
#include "frame/fragments/FragmentParameters.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "frame/panes/GsPaneContext.h"
#include "render/fragments/FragmentGraph.h"
#include "render/fragments/ScriptFragmentHelper.h"

#include <algorithm>

using namespace VYR::Devices;
using VYR::Utilities::GraphBuildState;
using VYR::Utilities::ScriptFragmentHelper;
using Ex = GsVisualStyleEx;

namespace {
constexpr uint32_t kBlur = 0x20;
// Bounds the kernel as well as the radius: at 64 it has 129 taps.
constexpr int kMaxBloomRadius = 64;

// Graphs that stand beside others in a composition carry different values under the same names, so
// their inputs are marked as not sharable. A graph without the input is left alone.
void markOwn(AFragment& graph, const UString* name, bool notSharable) {
    if (InParameter* input = graph.Input(name))
        input->IsNotSharableParam(notSharable);
}

/// Finds out whose style owns a pixel and takes it from that style's picture.
struct Composition {
    AutoPtr<AFragment> ids = GsFragmentsLibrary::createFragment(GsName::NPR_StyleIDPass);
    AutoPtr<AFragment> composite = GsFragmentsLibrary::createFragment(GsName::NPR_StyleCompositePass);

    Composition() {
        // Connected only if both passes exist; whoever makes a Composition has to test it before
        // calling add().
        if (*this)
            FragmentGraph::Connect(ids->Output(0), composite->Input(GsName::idMap));
    }
    explicit operator bool() const { return ids && composite; }
    // The id chooses the input: 3 connects to "style3", and 0 is the default style. The graph is
    // renamed too, which replaces the common name buildGraph gave it.
    void add(FragmentGraph& graph, int id, const std::wstring& name) {
        graph.Name(Intern(name));
        FragmentGraph::Connect(graph.Output(0), composite->Input(Intern(L"style" + std::to_wstring(id))));
    }
};

/// The composition of all styles over the mirrored scene.
AutoPtr<AFragment> buildReflectionGraph(bool drawOrder, const GsFragmentStyles& styles) {
    Composition composition;
    const AutoPtr<AFragment> map = GsFragmentsLibrary::makeReflectionMap();
    if (!composition || !map)
        return nullptr;
    // Keeps all wrappers, and with them their graphs, until the result has been put together.
    std::vector<std::unique_ptr<GsUberGraphFragmentWrapper>> wrappers;
    const auto add = [&](const GsVisualStyleEx& style, AFragment* base, int id, const std::wstring& name) {
        // Only the style itself is exchanged; properties, scene and the map of styles stay those
        // of the view.
        wrappers.push_back(std::make_unique<GsUberGraphFragmentWrapper>(
            drawOrder, GsFragmentStyles{styles.props, style, styles.scene, styles.byId}, base, nullptr, true));
        composition.add(*wrappers.back()->graph(), id, name);
    };
    add(styles.ex, map.Get(), 0, L"QUOR_defGraph");
    for (const auto& [id, style] : styles.byId) {
        // Every style gets a reflection map of its own as its base, rather than the one made for
        // the default style.
        add(style, GsFragmentsLibrary::makeReflectionMap().Get(), id,
            L"QUOR_Reflection_selGraph" + std::to_wstring(id));
        ScriptFragmentHelper::SetFinalToNULL(wrappers.back()->graph());
    }
    // The front wrapper is the default style's, added before the loop.
    ScriptFragmentHelper::SetFinalToNULL(wrappers.front()->graph());
    AutoPtr<FragmentGraph> result = new FragmentGraph;
    result->AddKeyword(GsName::SceneDraw);
    result->AddGraph(composition.composite->Output(0), false);
    // Renaming the input lets the mirrored scene have its own camera, while the main graph goes on
    // using the ordinary one.
    if (InParameter* camera = result->Input(GsName::camera))
        camera->Name(GsName::cameraReflected);
    result->Name(Intern(L"QUOR_MixedReflection"));
    return result;
}
} // namespace

// The ground effects wrap the base before buildGraph, so the style's effects are applied on top of
// them.
GsUberGraphFragmentWrapper::GsUberGraphFragmentWrapper(bool drawOrder, bool transparency,
                                                       const GsFragmentStyles& styles, bool groundEffects) {
    AutoPtr<AFragment> base =
        GsFragmentsLibrary::createFragment(GsFragmentsLibrary::standardGraphName(drawOrder, transparency));
    if (base && groundEffects)
        base = GsFragmentsLibrary::buildGroundEffectsBranch(base.Get(), drawOrder, nullptr);
    buildGraph(base, drawOrder, transparency, styles, false);
    finish(drawOrder);
}

// Without a given base the standard graph is used, always the one without transparency. Without a
// reflection map there are simply no ground effects, so a reflection graph that failed to build
// costs the reflection but not the picture.
GsUberGraphFragmentWrapper::GsUberGraphFragmentWrapper(bool drawOrder, const GsFragmentStyles& styles, AFragment* given,
                                                       AFragment* reflectionMap, bool notSharable) {
    AutoPtr<AFragment> base = given;
    if (!base)
        base = GsFragmentsLibrary::createFragment(GsFragmentsLibrary::standardGraphName(drawOrder, false));
    if (base && reflectionMap)
        base = GsFragmentsLibrary::buildGroundEffectsBranch(base.Get(), drawOrder, reflectionMap);
    buildGraph(base, drawOrder, false, styles, notSharable);
    finish(drawOrder);
}

GsUberGraphFragmentWrapper::~GsUberGraphFragmentWrapper() = default;
AFragment* GsUberGraphFragmentWrapper::fragment() const { return m_graph.Get(); }

// Comes after buildGraph because the agents, the renderer and the threading flag belong on the
// finished graph. With no graph there is nothing to set, and fragment() returns null.
void GsUberGraphFragmentWrapper::finish(bool drawOrder) {
    if (!m_graph)
        return;
    setFragmentParameterString(*m_graph, GsName::drawAgents, agentChain(GsAgentChain::kFragments, drawOrder));
    GsFragmentsLibrary::setToneOpRenderer(*m_graph, drawOrder);
    setFragmentParameterBool(*m_graph, GsName::multiThreaded, true);
}

void GsUberGraphFragmentWrapper::buildGraph(AutoPtr<AFragment> base, bool drawOrder, bool transparency,
                                            const GsFragmentStyles& styles, bool notSharable) {
    if (!base)
        return;
    const Ex::GlobalEffectParaData& effect = styles.ex.globalEffect();
    m_effects = styles.ex.scene().effectFlags;
    const auto has = [&](uint32_t bit) { return (m_effects & bit) != 0; };
    // Depth of field from the frame options brings in the blur even if the style doesn't ask for
    // it.
    const bool blurs = has(kBlur) || frameOptions.depthOfField;

    GraphBuildState state;
    state.AmbientOcclusion = styles.scene.current().ambientOcclusion;
    state.Posterize = has(Ex::kEffect31);
    state.Fxaa = state.Fxaa2 = frameOptions.fxaa;
    // prop37Value counts in twentieths: 30 gives a radius of 1.5. Without the effect the radius is
    // 0.
    state.EffectRadius = has(Ex::kEffect33) ? float(effect.prop37Value) / 20.0f : 0.0f;
    state.Sketch = has(Ex::kSketch);
    state.ValueA = has(Ex::kEffect36) ? 2 : 0;
    state.SwitchA = has(Ex::kEffect32);
    state.Tint = has(Ex::kTint);
    state.Contrast = has(Ex::kContrast) ? 2 : 0;
    // The style's own blur wins over depth of field: 1 if its bit is set, kOutOfFocus if only the
    // option is on, otherwise 0.
    state.Blur = has(kBlur) ? 1 : blurs ? GraphBuildState::kOutOfFocus : 0;
    state.Bloom = has(Ex::kEffect35);

    if (hasStylizedEdges(styles.props, styles.scene))
        base = GsFragmentsLibrary::buildStylizedEdgesBranch(base.Get());
    // Kept apart from base, since the steps below may wrap the input while base's further outputs
    // are still needed after them.
    AutoPtr<AFragment> input = base;
    // The gate isn't set here, so it keeps the default of GraphBuildState; both have to be on. If
    // the occlusion fragment can't be created, the graph is built without it.
    if (state.AmbientOcclusionGate && state.AmbientOcclusion) {
        static const UString* const occlusionName = Intern(L"VE_ScreenSpaceAmbientOcclusion");
        static const UString* const graphName = Intern(L"VYR_SFH_BeautyAndSSAO");
        if (const AutoPtr<AFragment> occlusion = GsFragmentsLibrary::createFragment(occlusionName)) {
            // Under its own name this renderer can be set apart from the one the rest of the graph
            // uses.
            if (InParameter* renderer = occlusion->Input(GsName::renderer))
                renderer->Name(GsName::SSAORenderer);
            FragmentGraph::Connect(base->Output(0), occlusion->Input(GsName::final));
            const AutoPtr<FragmentGraph> graph =
                ScriptFragmentHelper::FragmentToFragmentGraph(occlusion.Get(), graphName);
            graph->AddKeyword(GsName::SceneDraw);
            input = graph;
        }
    }
    m_graph = ScriptFragmentHelper::AppendNPRGraph(state, input.Get(), nullptr);
    // Output 0 has gone through the effects already, so only the others are passed along: a base
    // with three outputs adds 1 and 2, one with a single output adds nothing.
    for (int i = 1; i < base->Outputs()->Count(); ++i)
        m_graph->AddGraph(base->Output(i), false);

    AFragment& graph = *m_graph;
    if (state.Bloom) {
        // A radius of 10 gives 21 taps, one in the centre and ten on each side; 200 is cut to 64
        // and a negative one to 0, which leaves a single tap. The parameter and the kernel have to
        // use the same clamped radius.
        const int radius = std::clamp(effect.prop43Value, 0, kMaxBloomRadius);
        for (const UString* name : {GsName::brightThreshold, GsName::gaussBlurRadiusBloom})
            markOwn(graph, name, notSharable);
        // The threshold is stored in hundredths: 80 becomes 0.8.
        setFragmentParameterFloat(graph, GsName::brightThreshold, float(effect.prop42Value) / 100.0f);
        setFragmentParameterFloat(graph, GsName::gaussBlurRadiusBloom, float(radius));
        const std::vector<float> taps = gaussianKernel(effect.prop50Value / 50.0, 0.0, 0.8, 2 * radius + 1, 2.0);
        setFragmentParameterFloatArray(graph, GsName::gaussArrayBloom, taps.data(), int(taps.size()), notSharable);
    }
    if (blurs) {
        // Always five taps, whatever the style, because this blur may come from the frame options
        // alone.
        const std::vector<float> taps = gaussianKernel(1.0, 0.0, 0.8, 5, 2.0);
        setFragmentParameterFloatArray(graph, GsName::gaussArray, taps.data(), int(taps.size()), notSharable);
    }
    // These conditions repeat the bits that went into the state above, so values are set only for
    // effects that were built in. A new effect needs both places.
    if (has(Ex::kContrast))
        GsFragmentsLibrary::applyContrastEffect(graph, styles.ex, notSharable);
    if (has(Ex::kTint))
        GsFragmentsLibrary::applyTintEffect(graph, styles.ex, notSharable);
    if (has(Ex::kEffect31)) {
        setFragmentParameterFloat(graph, GsName::posterizeSteps, 6.0f);
        setFragmentParameterBool(graph, GsName::useAnalyticPosterization, false);
    }
    if (has(Ex::kSketch))
        GsFragmentsLibrary::applySketchTextures(graph, styles.ex, notSharable);
    // The same name that createScriptFragmentWrapper compares with; the two have to stay in step.
    graph.Name(GsFragmentsLibrary::graphName(L"UberGraph", drawOrder, transparency));
}

bool GsUberGraphFragmentWrapper::setupParameters(GsPaneContext& context) {
    AFragment& graph = *m_graph;
    setFrameParameters(graph, context);
    setFragmentParameterBool(graph, GsName::backfacetransparency, true);
    // The style's values stand since the graph was built: another style builds another graph.
    if (hasStylizedEdges(context.view->visualStyle(), context.view->sceneStyle()))
        GsFragmentsLibrary::applyOccludedEdgeStyle(graph, context);
    return true;
}

// Each early return leaves m_graph null, which makes the factory drop the whole wrapper.
GsMixedGraphFragmentWrapper::GsMixedGraphFragmentWrapper(bool drawOrder, const GsFragmentStyles& styles,
                                                         bool groundEffects, bool mainPane) {
    Composition composition;
    if (!composition)
        return;
    // Only a main pane has a default style, at id 0; the others draw nothing but the styles in the
    // map.
    if (mainPane) {
        // The null base asks for the standard graph. The reflection graph is a temporary that
        // lives until the constructor has returned, long enough to be connected.
        m_default = groundEffects
                        ? std::make_unique<GsUberGraphFragmentWrapper>(
                              drawOrder, styles, nullptr, buildReflectionGraph(drawOrder, styles).Get(), false)
                        : std::make_unique<GsUberGraphFragmentWrapper>(drawOrder, false, styles, false);
        // A missing default graph ends the build, while a selected style that fails is only
        // skipped further down.
        if (!m_default->graph())
            return;
        composition.add(*m_default->graph(), 0, L"QUOR_defGraph");
        ScriptFragmentHelper::SetFinalToNULL(m_default->graph());
    }
    for (const auto& [id, style] : styles.byId) {
        // If this base can't be created, the wrapper's constructor falls back to the standard
        // graph.
        const AutoPtr<AFragment> base =
            GsFragmentsLibrary::createFragment(GsFragmentsLibrary::dynamicStdGraphName(drawOrder, false));
        // What comes over a finished picture shows that where one sees through it.
        static const UString* const copyName = Intern(L"CopiedPicture");
        if (const AutoPtr<AFragment> copy = mainPane ? nullptr : GsFragmentsLibrary::createFragment(copyName);
            copy && base)
            FragmentGraph::Connect(copy->Output(0), base->Input(GsName::final));
        // These graphs sit side by side in the composition, so their values are marked as not
        // sharable.
        auto wrapper = std::make_unique<GsUberGraphFragmentWrapper>(
            drawOrder, GsFragmentStyles{styles.props, style, styles.scene, styles.byId}, base.Get(), nullptr, true);
        if (!wrapper->graph())
            continue;
        composition.add(*wrapper->graph(), id, L"QUOR_selGraph" + std::to_wstring(id));
        ScriptFragmentHelper::SetFinalToNULL(wrapper->graph());
        m_styles.push_back(std::move(wrapper));
    }
    // Made once every style is connected, so that the composite brings all of them along.
    m_graph = new FragmentGraph;
    m_graph->AddGraph(composition.composite->Output(0), false);
    m_graph->Name(GsFragmentsLibrary::graphName(L"MixedGraph", drawOrder, false));
    m_graph->AddKeyword(GsName::SceneDraw);
    // The pass that finds out whose pixels are whose draws like the others.
    setFragmentParameterString(*m_graph, GsName::drawAgents, agentChain(GsAgentChain::kFragments, drawOrder));
    setFragmentParameterBool(*m_graph, GsName::multiThreaded, true);
    // The default graph's first output reaches the result through the composite; its further ones
    // would be lost without being added here.
    if (m_default)
        for (int i = 1; i < m_default->graph()->Outputs()->Count(); ++i)
            m_graph->AddGraph(m_default->graph()->Output(i), false);
}

// Destroys the styles from last to first, an order the vector's own destructor doesn't promise.
// The body runs before the members go, so they are released ahead of m_graph and m_default.
GsMixedGraphFragmentWrapper::~GsMixedGraphFragmentWrapper() {
    while (!m_styles.empty())
        m_styles.pop_back();
}
AFragment* GsMixedGraphFragmentWrapper::fragment() const { return m_graph.Get(); }

// Sets the frame's values once, on the composed graph; the wrappers of the single styles aren't
// called for a frame.
bool GsMixedGraphFragmentWrapper::setupParameters(GsPaneContext& context) {
    setFrameParameters(*m_graph, context);
    setFragmentParameterBool(*m_graph, GsName::backfacetransparency, true);
    if (hasStylizedEdges(context.view->visualStyle(), context.view->sceneStyle()))
        GsFragmentsLibrary::applyOccludedEdgeStyle(*m_graph, context);
    return true;
}
