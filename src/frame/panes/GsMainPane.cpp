/*
 * Draws the scene and, when its style asks for it, exposes the picture like a photograph.
 * updateFragmentWrapper picks the graph for the style; Draw runs the base pane and hands colour
 * and depth on through the context. DrawWorlds goes through the object managers, the first being
 * the main scene: it updates shadow maps, draws, adds the edges where faces intersect and maps the
 * tones before the remaining worlds are drawn. m_drawsMainWorld tells SetupParameters which kind
 * of world is being drawn, and the flags set by WorldChanged decide what is computed anew.
 */
#include "frame/panes/GsMainPane.h"

#include "common/GsNames.h"
#include "frame/GsDrawLighting.h"
#include "frame/GsDrawSceneStyle.h"
#include "frame/GsDrawView.h"
#include "frame/GsFrameOptions.h"
#include "frame/GsFrameThread.h"
#include "frame/GsLayerFilter.h"
#include "frame/agents/GsAgentChains.h"
#include "frame/fragments/FragmentParameters.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "frame/panes/GsExposureParameters.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/fragments/AFragment.h"
#include "render/fragments/ScriptFragmentHelper.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/lines/StyleGraph.h"
#include "render/scene/ARenderList.h"
#include "render/scene/GeometryNode.h"
#include "worlds/GsBucketKey.h"

#include <algorithm>

using namespace VYR::Graphics;
using GsFragmentsLibrary::graphName;
using VYR::Tessaro::giveBack;
using VYR::Tessaro::PaneContext;

namespace {
constexpr EFormat kWideFormats[] = {kRgba32f, kRgba16f};
constexpr EFormat kMaskFormat = kMask8;
} // namespace

GsToneMappingPane::GsToneMappingPane(const wchar_t* name, AVirtualDevice* device, IObjectManager* manager)
    : GsGraphicsPane(name, device, manager, 1, false) {}
GsToneMappingPane::~GsToneMappingPane() { releaseToneTargets(); }

void GsToneMappingPane::releaseToneTargets() {
    giveBack(m_wide);
    giveBack(m_mask);
}

// Turning the pane off gives back the targets but leaves m_toneMapping as it is, so the next
// SetupParameters acquires them anew.
void GsToneMappingPane::Enable(bool on) {
    GsGraphicsPane::Enable(on);
    if (!on)
        releaseToneTargets();
}

// Runs at every parameter set up of the main world, so an unchanged value returns at once. While
// no wide format is found m_toneMapping stays false, and each later call with true asks the device
// again.
void GsToneMappingPane::setToneMapping(bool on) {
    if (on == m_toneMapping)
        return;
    if (!on) {
        m_toneMapping = false;
        releaseToneTargets();
        return;
    }
    const ADeviceCaps* caps = m_device->Caps();
    m_wideFormat = caps ? caps->BestFormat(kWideFormats, int(std::size(kWideFormats)), kUseColor) : kNoFormat;
    if (m_wideFormat == kNoFormat)
        return;
    m_toneMapping = true;
    if (!m_mapper)
        m_mapper = onFrameThread("acquire a fragment", [] {
            return VYR::Utilities::ScriptFragmentHelper::AcquireFragment(GsName::VE_PhotographicToneMapping);
        });
}

// Takes the size from the pane's colour target and the sample count from the final target. A
// fitting target is reused; after a resize from 800x600 to 1024x768 the old one is given back and
// another acquired. The format isn't compared, as m_wideFormat is chosen only when tone mapping
// turns on and no target is held.
void GsToneMappingPane::prepareTarget(AutoPtr<ATarget>& target, const GsPaneContext& context, EFormat format) {
    const int width = context.paneColor->Width(), height = context.paneColor->Height();
    const int samples = context.finalTarget->MultisampleType();
    if (target && (target->Width() != width || target->Height() != height || target->MultisampleType() != samples))
        giveBack(target);
    if (!target)
        target = m_device->Caches()->Targets()->AcquireTarget(width, height, format, samples);
}

void GsToneMappingPane::SetupParameters(ScriptInterpreter& interpreter, PaneContext& frame, IWorld* world) {
    auto& context = static_cast<GsPaneContext&>(frame);
    setToneMapping(context.view->sceneStyle().current().toneMapping);
    GsGraphicsPane::SetupParameters(interpreter, frame, world);
    if (!m_toneMapping || !Fragment())
        return;
    prepareTarget(m_wide, context, m_wideFormat);
    if (!m_maskFragment)
        m_maskFragment = GsFragmentsLibrary::createFragment(Intern(L"QUOR_ToneMappingMaskFragment"));
    // Set after the base class has done its part, so that the scene goes into the wide target;
    // finishToneMapping later writes the exposed picture into the pane's own.
    setFragmentParameterTarget(*Fragment(), GsName::final, m_wide.Get());
    setFragmentParameterTarget(*Fragment(), GsName::finalDesc, m_wide.Get());
}

// Draws a mask of the world against the pane's depth, maps the wide target into the pane's colour
// target, and then treats the captured background the same way. Without tone mapping, the mapper
// or the wide target from SetupParameters it does nothing.
void GsToneMappingPane::finishToneMapping(ScriptInterpreter& interpreter, GsPaneContext& context, IWorld* world) {
    if (!m_toneMapping || !m_mapper || !m_wide)
        return;
    static const wchar_t* const agents = agentChain(GsAgentChain::kToneMappingMask, false);
    if (m_maskFragment) {
        const ADeviceCaps* caps = m_device->Caps();
        // The mask is drawn against the pane's depth, so it needs the pane's size and sample
        // count.
        prepareTarget(m_mask, context, caps ? caps->GetCompatibleFormat(kMaskFormat, kUseColor, 1, 0) : kMaskFormat);
        AFragment& mask = *m_maskFragment;
        setFragmentParameterString(mask, GsName::drawAgents, agents);
        setFragmentParameterWorld(mask, GsName::world, world);
        setFragmentParameterCamera(mask, GsName::camera, context.camera.Get());
        setFragmentParameterTarget(mask, GsName::depthstencil, context.paneDepth.Get());
        setFragmentParameterTarget(mask, GsName::toneMappingMaskTarget, m_mask.Get());
        setFragmentParameterBool(mask, GsName::multiThreaded, true);
        interpreter.RenderFragment(&mask);
    }
    AFragment& mapper = *m_mapper;
    setExposureParameters(mapper, context.view->sceneStyle().current().exposure, m_wide.Get());
    setFragmentParameterTarget(mapper, GsName::input, m_wide.Get());
    setFragmentParameterTarget(mapper, GsName::mask, m_mask.Get());
    setFragmentParameterCamera(mapper, GsName::camera, context.camera.Get());
    setFragmentParameterWorld(mapper, GsName::world, world);
    setFragmentParameterTarget(mapper, GsName::final, context.paneColor.Get());
    interpreter.RenderFragment(&mapper);

    // The panes above hide with what the background looks like now.
    static const UString* const background = VYR::Objects::Intern(L"BackgroundAttachment");
    ADrawContext& drawContext = *interpreter.DrawContext();
    if (auto* captured = dynamic_cast<ATarget*>(drawContext.RefCountedAttachment(background))) {
        // The mapper can't read and write the captured picture at once, hence a second target. It
        // has the size of the captured one but the format and samples of the pane.
        ATarget* const mapped = interpreter.TemporaryTarget(
            captured->Width(), captured->Height(), context.paneColor->Format(), context.paneColor->MultisampleType());
        setFragmentParameterTarget(mapper, GsName::input, captured);
        setFragmentParameterTarget(mapper, GsName::final, mapped);
        interpreter.RenderFragment(&mapper);
        drawContext.SetRefCountedAttachment(background, mapped);
    }
}

GsMainPane::GsMainPane(AVirtualDevice* device, IObjectManager* manager, bool drawOrder)
    : GsToneMappingPane(L"Main Pane", device, manager), m_drawOrder(drawOrder) {}

void GsMainPane::Draw(ScriptInterpreter& interpreter, PaneContext& frame) {
    if (!wrapper())
        return;
    Pane::Draw(interpreter, frame);
    auto& context = static_cast<GsPaneContext&>(frame);
    context.mainColor = KeptColor();
    context.mainDepth = KeptDepth();
}

// Only the main world is tone mapped; the others and the intersection edges take the base set up
// alone.
void GsMainPane::SetupParameters(ScriptInterpreter& interpreter, PaneContext& context, IWorld* world) {
    if (m_drawsMainWorld)
        GsToneMappingPane::SetupParameters(interpreter, context, world);
    else
        GsGraphicsPane::SetupParameters(interpreter, context, world);
}

void GsMainPane::DrawWorlds(ScriptInterpreter& interpreter, PaneContext& frame) {
    auto& context = static_cast<GsPaneContext&>(frame);
    const bool showsEdges =
        !m_interactiveRender && hasIntersections(context.view->visualStyle(), context.view->sceneStyle());
    if (!showsEdges) {
        // Dropped together: without a list the next search is forced, and it starts with a new
        // fragment that remembers nothing.
        m_intersectionEdges = nullptr;
        m_edgeSearch = nullptr;
    }
    static const UString* const theLines = Intern(L"KeepsLines");
    for (size_t i = 0; i < ObjectManagers().size(); ++i) {
        IWorld* world = ObjectManagers()[i]->World();
        if (!world)
            continue;
        m_drawsMainWorld = i == 0;
        // The scene is drawn even without content: its graph draws the background.
        if (!m_drawsMainWorld && world->Count() == 0)
            continue;
        wrapper()->usePrimaryGraph(m_drawsMainWorld);
        Fragment(wrapper()->fragment());
        m_kind = m_drawsMainWorld ? 1 : 2;
        // Skipped while the pane is still valid. The exchange is part of the call, so
        // m_shadowsOutdated stays set until an update really takes place.
        if (m_drawsMainWorld && !m_interactiveRender && !IsValid())
            context.view->lighting().updateShadowMaps(interpreter, *ObjectManagers()[i], *context.camera,
                                                      context.view->sceneStyle().current().shadowMode,
                                                      std::exchange(m_shadowsOutdated, false));
        // Hidden edges come last and leave free what is seen of others.
        const bool keepsLines =
            m_drawsMainWorld && hasStylizedEdges(context.view->visualStyle(), context.view->sceneStyle());
        interpreter.DrawContext()->SetVoidAttachment(theLines, keepsLines);
        DrawWorld(interpreter, context, world);
        // Cleared straight away so that the edges and the other worlds don't find it on the draw
        // context.
        interpreter.DrawContext()->SetVoidAttachment(theLines, 0);
        if (m_drawsMainWorld && showsEdges)
            drawIntersectionEdges(interpreter, context, world);
        // Done before the loop reaches the other worlds, so their content isn't run through the
        // mapper.
        if (m_drawsMainWorld)
            finishToneMapping(interpreter, context, world);
    }
    m_drawsMainWorld = false;
    wrapper()->usePrimaryGraph(true);
}

void GsMainPane::WorldChanged() {
    m_worldChanged = m_shadowsOutdated = true;
    GsToneMappingPane::WorldChanged();
}

// Reuses the last list unless the world or the layer filter changed, the fragment's output says it
// is no longer valid, or there is none. An empty list is kept as a result; a null one leads to a
// new search at the next draw.
void GsMainPane::drawIntersectionEdges(ScriptInterpreter& interpreter, GsPaneContext& context, IWorld* world) {
    static const UString* const edgesValid = Intern(L"intersectionEdgesValid");
    OutParameter* valid = Fragment() ? Fragment()->Output(edgesValid) : nullptr;
    if (!valid)
        return;
    // Kept out of the condition below, where a changed world would skip it and leave the old stamp
    // in place. The world flag stands first there for the same reason: its exchange must run each
    // time.
    const bool filtersChanged = std::exchange(m_searchedLayers, layerFilterStamp()) != layerFilterStamp();
    if (std::exchange(m_worldChanged, false) || filtersChanged || !m_intersectionEdges || !valid->AsBool()) {
        m_intersectionEdges = buildIntersectionEdges(interpreter, context, world);
        valid->AsBool(true);
    }
    if (!m_intersectionEdges || m_intersectionEdges->IsEmpty())
        return;
    // Over the scene and within its depth, like the other worlds above it.
    wrapper()->usePrimaryGraph(false);
    Fragment(wrapper()->fragment());
    // SetupParameters must not take the edges for the main world. The old value is put back
    // because DrawWorlds still needs it for tone mapping.
    const bool main = std::exchange(m_drawsMainWorld, false);
    DrawWorld(interpreter, context, m_intersectionEdges.Get());
    m_drawsMainWorld = main;
    wrapper()->usePrimaryGraph(true);
    Fragment(wrapper()->fragment());
}

// Lets the search fragment fill a new list with edges, then gives each edge the look that its
// source node asks for. Null if the fragment can't be created.
AutoPtr<ARenderList> GsMainPane::buildIntersectionEdges(ScriptInterpreter& interpreter, GsPaneContext& context,
                                                        IWorld* world) {
    static const UString* const fragmentName = Intern(L"IntersectionEdgesFragmentGraph");
    static const UString* const edgesWorld = Intern(L"intersectionEdgesWorld");
    if (!m_edgeSearch)
        m_edgeSearch = GsFragmentsLibrary::createFragment(fragmentName);
    AFragment* const builder = m_edgeSearch.Get();
    if (!builder)
        return nullptr;
    AutoPtr<ARenderList> edges = new ARenderList(m_device, 0);
    setFragmentParameterWorld(*builder, GsName::world, world);
    setFragmentParameterCamera(*builder, GsName::camera, context.camera.Get());
    setFragmentParameterBool(*builder, GsName::multiThreaded, true);
    setFragmentParameterWorld(*builder, edgesWorld, edges.Get());
    setFragmentParameterString(*builder, Intern(L"intersectEdgesBoundsAgents"),
                               L"DrawFilterAgent,RealizeBoxAgent,FrustumAgent,LODAgent,SwapAgent,FacesOnlyAgent,"
                               L"IntersectionEdges.BoundingBoxFragment.Agent");
    setFragmentParameterString(*builder, Intern(L"intersectEdgesAgents"),
                               L"GsLayerFilterAgent,DrawFilterAgent,RealizeBoxAgent,"
                               L"IntersectionEdges.CreationFragment.CullingAgent,"
                               L"LODAgent,SwapAgent,FacesOnlyAgent,"
                               L"IntersectionEdges.CreationFragment.GeometryAgent");
    interpreter.RenderFragment(builder);
    // The fragment is kept for the next search, so it must not go on pointing at this world and
    // list.
    setFragmentParameterWorld(*builder, GsName::world, nullptr);
    setFragmentParameterWorld(*builder, edgesWorld, nullptr);
    // The edges are drawn as the nodes that they belong to ask for.
    for (const ListOfNodes* list : {&edges->CulledItems(), &edges->NonCulledItems()})
        for (int i = list->Count(); i-- > 0;)
            if (auto* edge = dynamic_cast<IntersectionEdgeNode*>((*list)[i]); edge && edge->SourceNode()) {
                const AutoPtr<GsBucketKey> key = new GsBucketKey(edge->SourceNode(), edge->RenderItem());
                edge->BucketKey(key.Get());
                // A missing effect is passed on as null, while a missing style leaves the edge's
                // style as it was.
                edge->EffectInst(dynamic_cast<EffectInstance*>(key->intersectionEdgeEffect.Get()));
                if (auto* style = dynamic_cast<StyleGraph*>(key->intersectionEdgeStyle.Get()))
                    edge->Style(style);
            }
    return edges;
}

// The flag goes into the wrapper through makeWrapper, so a change discards it and
// updateFragmentWrapper makes another.
void GsMainPane::setGroundEffects(bool on) {
    if (std::exchange(m_groundEffects, on) != on)
        discardWrapper();
}

// Discarding matters both ways: the depth-only wrapper is made only when there is none, and
// afterwards a full graph has to replace it.
void GsMainPane::setInteractiveRender(bool on) {
    if (std::exchange(m_interactiveRender, on) != on)
        discardWrapper();
}

// Sketch effects win, then come styles with no effects or kAnyEffect, then halo gaps; other flags
// get the uber graph. Flags of 0 without extras give StandardGraph, but with stylized edges they
// become kAnyEffect and give UberGraph. With styles by id both become MixedGraph.
const UString* GsMainPane::chooseGraph(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                                       const GsDrawSceneStyle& scene) const {
    constexpr uint32_t kSketchGraph = 0x1;
    const bool transparency = frameOptions.orderIndependentTransparency, several = !m_styleIdMap.empty();
    uint32_t flags = ex.scene().effectFlags;
    if (flags == 0 && (hasStylizedEdges(props, scene) || m_extras != Extras()))
        flags = GsVisualStyleEx::kAnyEffect; // only that graph draws them
    if (flags & kSketchGraph)
        return graphName(L"NPR", m_drawOrder, transparency);
    if (flags == 0 || (flags & GsVisualStyleEx::kAnyEffect)) {
        if (several)
            return graphName(L"MixedGraph", m_drawOrder, false);
        return graphName(flags == 0 ? L"StandardGraph" : L"UberGraph", m_drawOrder, transparency);
    }
    if (flags & GsVisualStyleEx::kHaloGap)
        return graphName(L"HaloGap", m_drawOrder, transparency);
    return graphName(L"UberGraph", false, transparency);
}

// Answers true when it set about making a wrapper, false when the present one still serves. With
// styles stamped 7 and 9 m_wrapperStamp is 9, so a style at 10 brings a new wrapper, as does a
// changed id map or changed extras.
bool GsMainPane::updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                                       const GsDrawSceneStyle& scene) {
    // Each view has its own, and its panes are drawn next.
    const GsDrawSceneStyle::Data& sceneData = scene.current();
    if (sceneData.shadowMode != GsDrawSceneStyle::kNoShadows)
        frameOptions.sceneShadowsSuppressed = sceneData.shadowMode == GsDrawSceneStyle::kGroundShadow;
    if (m_interactiveRender && !wrapper()) {
        makeWrapper(GsPaneWrapperKind::Main, GsName::QUOR_DepthOnlyFragment, nullptr, props, ex, scene,
                    m_groundEffects);
        return true;
    }
    // Backgrounds may change with every move of the camera: they are values of the graph, not parts of it.
    const uint64_t newest = std::max(props.stamp(), ex.stamp());
    const Extras extras{sceneData.ambientOcclusion, frameOptions.depthOfField, frameOptions.fxaa,
                        sceneData.ownHiddenEdges};
    if (m_interactiveRender || (wrapper() && m_wrapperStamp >= newest && !m_styleIdMapChanged && m_extras == extras))
        return false;
    m_styleIdMapChanged = false;
    // Stored before chooseGraph runs, which reads m_extras to tell whether a graph with effects is
    // needed.
    m_extras = extras;
    m_wrapperStamp = newest;
    // The loop below makes a wrapper only while there is none, so the old one has to go first.
    discardWrapper();
    const bool transparency = frameOptions.orderIndependentTransparency;
    // A device or library without the effects of a style still shows the scene.
    for (const UString* graph : {chooseGraph(props, ex, scene), graphName(L"StandardGraph", m_drawOrder, transparency)})
        if (!wrapper())
            makeWrapper(GsPaneWrapperKind::Main, graph, graphName(L"DynamicStdGraph", m_drawOrder, transparency), props,
                        ex, scene, m_groundEffects);
    return true;
}
