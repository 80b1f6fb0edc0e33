/*
 * Picks and builds the wrapper that feeds a fragment its values, going by the graph's name.
 * createPaneFragmentWrapper gets the graph's own wrapper from createGraphFragmentWrapper and puts
 * it inside one for the kind of pane; names of single graphs go on to createScriptFragmentWrapper.
 * Constructors set the values that last, setupParameters those of the frame. Names are compared as
 * pointers, so a different string object with the same text doesn't match. A main graph that can't
 * be built becomes a null wrapper on the way up.
 */
#include "frame/panes/GsFragmentWrapper.h"

#include "common/GsNames.h"
#include "frame/GsDrawSceneStyle.h"
#include "frame/GsDrawView.h"
#include "frame/agents/GsAgentChains.h"
#include "frame/fragments/FragmentParameters.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "frame/panes/GsGraphFragmentWrappers.h"
#include "frame/panes/GsPaneContext.h"
#include "frame/panes/GsPaneFragmentWrappers.h"
#include "render/fragments/AFragment.h"

using namespace VYR::Devices;
using GsFragmentsLibrary::graphName;

void setFrameParameters(AFragment& fragment, const GsPaneContext& context) {
    setFragmentParameterFloat4(fragment, GsName::viewport, {0, 0, 1, 1});
    // The style's background counts for opaque views only; a transparent view is cleared to a
    // default float4 instead.
    const std::array<float, 4>& color = context.view->sceneStyle().current().backgroundColor;
    setFragmentParameterFloat4(fragment, GsName::clearColor,
                               context.view->isTransparent() ? float4()
                                                             : float4(color[0], color[1], color[2], color[3]));
}

// Either source is enough: the flag of the visual style, or the scene's setting, which holds
// whatever the style says.
bool hasIntersections(const GsVisualStyleProps& style, const GsDrawSceneStyle& scene) {
    return style.misc().prop8Bit8On || scene.current().ownIntersections;
}

// Three ways lead to true: the style's flag, the scene's own hidden edges, or facet edges, which
// need bit 0 of facetEdgeStyle and prop14Bit64 together. With that flag on, a facetEdgeStyle of 3
// qualifies and 2 doesn't. Graphs are built and later fed by this same test, so a change here
// affects both.
bool hasStylizedEdges(const GsVisualStyleProps& style, const GsDrawSceneStyle& scene) {
    const GsVisualStyleProps::MiscData& data = style.misc();
    return data.prop8Bit4On || scene.current().ownHiddenEdges || ((data.facetEdgeStyle & 1) && data.prop14Bit64);
}

GsScriptFragmentWrapper::GsScriptFragmentWrapper(const UString* name, bool drawOrder, bool groundEffects)
    : m_fragment(GsFragmentsLibrary::createFragment(name)) {
    // A failed creation leaves m_fragment null; make() sees that and drops the wrapper.
    if (!m_fragment)
        return;
    // The branch takes the fragment's place before any parameter is set, so the values below go to
    // the outermost fragment, the one that fragment() hands out.
    if (groundEffects)
        m_fragment = GsFragmentsLibrary::buildGroundEffectsBranch(m_fragment.Get(), drawOrder, nullptr);
    // This is the default chain; subclasses that draw with other agents overwrite it after this
    // constructor has run.
    setFragmentParameterString(*m_fragment, GsName::drawAgents, agentChain(GsAgentChain::kFragments, drawOrder));
    setFragmentParameterBool(*m_fragment, GsName::multiThreaded, true);
}

GsScriptFragmentWrapper::~GsScriptFragmentWrapper() = default;

// Tolerates a missing fragment, but the overrides that add values dereference m_fragment without a
// test. They rely on make(), which lets no wrapper without a fragment out.
bool GsScriptFragmentWrapper::setupParameters(GsPaneContext& context) {
    if (m_fragment)
        setFrameParameters(*m_fragment, context);
    return true;
}

namespace {
class GsStdFragmentWrapper : public GsScriptFragmentWrapper {
public:
    using GsScriptFragmentWrapper::GsScriptFragmentWrapper;
    bool setupParameters(GsPaneContext& context) override {
        GsScriptFragmentWrapper::setupParameters(context);
        setFragmentParameterBool(*m_fragment, GsName::backfacetransparency, true);
        return true;
    }
};

class GsDirectFragmentWrapper : public GsScriptFragmentWrapper {
public:
    // Ground effects are switched off here, so the flag given to createScriptFragmentWrapper has
    // no influence on this graph.
    GsDirectFragmentWrapper(const UString* name, bool drawOrder) : GsScriptFragmentWrapper(name, drawOrder, false) {}
};

class GsSymbolFragmentWrapper : public GsScriptFragmentWrapper {
public:
    GsSymbolFragmentWrapper(const UString* name, bool drawOrder) : GsScriptFragmentWrapper(name, drawOrder, false) {}
};

// Draws with the sketch chains in place of the default one. The constructor has to test the
// fragment itself, as the base constructor may have returned early and make() looks only
// afterwards.
class GsNprFragmentWrapper : public GsScriptFragmentWrapper {
public:
    GsNprFragmentWrapper(const UString* name, bool drawOrder, bool groundEffects)
        : GsScriptFragmentWrapper(name, drawOrder, groundEffects) {
        if (!m_fragment)
            return;
        setFragmentParameterString(*m_fragment, GsName::drawAgents, agentChain(GsAgentChain::kSketch, drawOrder));
        // A second chain under a parameter of its own, for drawing faces alone; both chains follow
        // the same draw order.
        setFragmentParameterString(*m_fragment, GsName::facesOnlyDrawAgents,
                                   agentChain(GsAgentChain::kSketchFaces, drawOrder));
    }
    bool setupParameters(GsPaneContext& context) override {
        GsScriptFragmentWrapper::setupParameters(context);
        setFragmentParameterFloat(*m_fragment, GsName::normalEdgeMultiplier, 1.5f);
        setFragmentParameterFloat(*m_fragment, GsName::depthEdgeMultiplier, 1.5f);
        setFragmentParameterFloat(*m_fragment, GsName::blurWidth, 2.0f);
        return true;
    }
};

// Like the sketch wrapper, it replaces the agents in its constructor; the edge values are set
// again for each frame, since two of them come from the view's current style and background.
class GsHaloGapFragmentWrapper : public GsScriptFragmentWrapper {
public:
    GsHaloGapFragmentWrapper(const UString* name, bool drawOrder, bool groundEffects)
        : GsScriptFragmentWrapper(name, drawOrder, groundEffects) {
        if (m_fragment)
            setFragmentParameterString(*m_fragment, GsName::drawAgents, agentChain(GsAgentChain::kHaloGap, drawOrder));
    }
    bool setupParameters(GsPaneContext& context) override {
        GsScriptFragmentWrapper::setupParameters(context);
        AFragment& fragment = *m_fragment;
        setFragmentParameterFloat(fragment, GsName::haloWidth, 0.0f);
        setFragmentParameterFloat(fragment, GsName::zThreshold, 0.01f);
        setFragmentParameterFloat(fragment, GsName::silhouetteWidth, 0.0f);
        setFragmentParameterFloat2(fragment, GsName::targetScale, {1.0f, 1.0f});
        setFragmentParameterFloat(fragment, GsName::normalEdgeMultiplier, 0.5f);
        setFragmentParameterFloat(fragment, GsName::normalEdgeOffset, 0.5f);
        setFragmentParameterFloat(fragment, GsName::depthEdgeMultiplier, 400.0f);
        setFragmentParameterFloat(fragment, GsName::depthEdgeOffset, 0.5f);
        // prop22Value counts in tenths: 25 gives a radius of 2.5. The cast makes it a signed
        // integer before it becomes a float.
        setFragmentParameterFloat(fragment, GsName::EdgeDilateRadius,
                                  float(int32_t(context.view->visualStyle().misc().prop22Value)) / 10.0f);
        const std::array<float, 4>& color = context.view->sceneStyle().current().backgroundColor;
        // Alpha is forced to 1, also for a transparent view, unlike the clear colour from
        // setFrameParameters.
        setFragmentParameterFloat4(fragment, GsName::edgeCompMapColor, {color[0], color[1], color[2], 1.0f});
        return true;
    }
};

/// The highlights' graph; sees what the main pane left in depth.
class GsHighlightFragmentWrapper : public GsScriptFragmentWrapper {
public:
    // The draw order given here matters only until the first setupParameters, which sets the chain
    // by the view's real order.
    explicit GsHighlightFragmentWrapper(const UString* name) : GsScriptFragmentWrapper(name, false, false) {}
    bool setupParameters(GsPaneContext& context) override {
        GsScriptFragmentWrapper::setupParameters(context);
        // Taken from the context for each frame, so the fragment follows if the main pane's depth
        // target is replaced.
        setFragmentParameterTarget(*m_fragment, GsName::depthstencil, context.mainDepth.Get());
        const wchar_t* agents =
            agentChain(context.interactiveRender ? GsAgentChain::kHighlightFaces : GsAgentChain::kHighlight,
                       context.view->isDrawOrder());
        // The exchange stores the new chain and compares it with the last one by address, so the
        // string parameter is set only when the interactive state or the draw order has led to
        // another chain.
        if (std::exchange(m_agents, agents) != agents)
            setFragmentParameterString(*m_fragment, GsName::drawAgents, agents);
        return true;
    }

private:
    // The chain set last. Null before the first frame, so that the first chain counts as a change.
    const wchar_t* m_agents = nullptr;
};

/// Nothing is left of a wrapper whose fragment couldn't be built.
template <typename Wrapper, typename... Arguments>
std::unique_ptr<IGsFragmentWrapper> make(Arguments&&... arguments) {
    // The wrapper is always constructed first, because only its constructor can tell whether the
    // fragment exists; a failed one is destroyed here on return.
    auto wrapper = std::make_unique<Wrapper>(std::forward<Arguments>(arguments)...);
    return wrapper->fragment() ? std::move(wrapper) : nullptr;
}
} // namespace

// The flags are part of most names, so a name matches only if it is tried with the flags it was
// made from. Null therefore means either no match with these flags or a graph that couldn't be
// built.
std::unique_ptr<IGsFragmentWrapper> createScriptFragmentWrapper(const UString* name, bool drawOrder, bool transparency,
                                                                const GsFragmentStyles& styles, bool groundEffects) {
    using namespace GsFragmentsLibrary;
    if (name == standardGraphName(drawOrder, transparency) || name == dynamicStdGraphName(drawOrder, transparency))
        return make<GsStdFragmentWrapper>(name, drawOrder, groundEffects);
    // No name is passed on: this wrapper assembles its graph from the styles and names it itself.
    if (name == graphName(L"UberGraph", drawOrder, transparency))
        return make<GsUberGraphFragmentWrapper>(drawOrder, transparency, styles, groundEffects);
    if (name == directGraphName(drawOrder))
        return make<GsDirectFragmentWrapper>(name, drawOrder);
    if (name == nprGraphName(drawOrder, transparency))
        return make<GsNprFragmentWrapper>(name, drawOrder, groundEffects);
    if (name == haloGapGraphName(drawOrder, transparency))
        return make<GsHaloGapFragmentWrapper>(name, drawOrder, groundEffects);
    if (name == symbolGraphName(drawOrder))
        return make<GsSymbolFragmentWrapper>(name, drawOrder);
    if (name == GsName::QUOR_DepthOnlyFragment)
        return make<GsScriptFragmentWrapper>(name, drawOrder, false);
    return nullptr;
}

std::unique_ptr<IGsFragmentWrapper> createGraphFragmentWrapper(const UString* name, const GsFragmentStyles& styles,
                                                               bool groundEffects, bool mainPane) {
    if (name == GsFragmentsLibrary::selectionGraphName())
        return make<GsHighlightFragmentWrapper>(name);
    // Graphs of several styles exist without transparency only, so just the draw order is tried. A
    // match ends the search even if the build fails.
    for (const bool drawOrder : {false, true})
        if (name == graphName(L"MixedGraph", drawOrder, false))
            return make<GsMixedGraphFragmentWrapper>(drawOrder, styles, groundEffects, mainPane);
    // Draw order and transparency together are not among the pairs. Names that depend on neither
    // flag match at the first pair, so they get a draw order of false.
    constexpr bool kFlags[][2] = {{false, false}, {true, false}, {false, true}};
    for (const auto& [drawOrder, transparency] : kFlags)
        if (auto wrapper = createScriptFragmentWrapper(name, drawOrder, transparency, styles, groundEffects))
            return wrapper;
    return nullptr;
}

std::unique_ptr<IGsFragmentWrapper> createPaneFragmentWrapper(GsPaneWrapperKind kind, const UString* name,
                                                              const UString* secondaryName,
                                                              const GsFragmentStyles& styles, bool groundEffects) {
    // Decides two things: whether a secondary graph is made at all, and whether a mixed graph gets
    // a default style beneath the selected ones.
    const bool isMain = kind == GsPaneWrapperKind::Main;
    std::unique_ptr<IGsFragmentWrapper> primary = createGraphFragmentWrapper(name, styles, groundEffects, isMain);
    if (!primary)
        return nullptr;
    std::unique_ptr<IGsFragmentWrapper> secondary;
    // The secondary graph never has ground effects. If it can't be built, the pane still gets its
    // primary graph, while a missing primary ends the call above.
    if (isMain && secondaryName)
        secondary = createGraphFragmentWrapper(secondaryName, styles, false, true);
    switch (kind) {
    case GsPaneWrapperKind::Main:
        return std::make_unique<GsMainPaneFragmentWrapper>(std::move(primary), std::move(secondary));
    case GsPaneWrapperKind::Sprite:
        return std::make_unique<GsSpritePaneFragmentWrapper>(std::move(primary));
    case GsPaneWrapperKind::Highlight:
        return std::make_unique<GsHighlightPaneFragmentWrapper>(std::move(primary));
    case GsPaneWrapperKind::Rollover:
        return std::make_unique<GsRolloverPaneFragmentWrapper>(std::move(primary));
    case GsPaneWrapperKind::LegacyHighlight:
        return std::make_unique<GsLegacyHighlightPaneFragmentWrapper>(std::move(primary));
    case GsPaneWrapperKind::Direct:
        return std::make_unique<GsDirectPaneFragmentWrapper>(std::move(primary));
    case GsPaneWrapperKind::Symbols:
        return std::make_unique<GsSymbolsPaneFragmentWrapper>(std::move(primary));
    case GsPaneWrapperKind::Contrast:
        return std::make_unique<GsContrastPaneFragmentWrapper>(std::move(primary));
    }
    // Each case returns, so only a value outside the enumerators gets here.
    return nullptr;
}
