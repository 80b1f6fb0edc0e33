/*
 * Runs a pane's draw in two halves. SetupParameters fills the frame's context with lights,
 * interpreter and, if the pane has one, its own camera, then lets the wrapper and the subclass add
 * theirs; ApplyExtraColor lets both finish and puts the view's camera back. A subclass makes its
 * wrapper through makeWrapper, which also sets the pane's fragment, while stamps tell whether
 * something newer calls for a redraw. The depth helpers at the end swap the device's depth state
 * for the length of a draw.
 */
#include "frame/panes/GsGraphicsPane.h"

#include "common/GsChangeCounter.h"
#include "common/GsNames.h"
#include "frame/GsDrawLighting.h"
#include "frame/GsDrawView.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/effects/Lights.h"
#include "render/fragments/AFragment.h"
#include "render/fragments/ScriptInterpreter.h"

#include <algorithm>

using namespace VYR::Graphics;
using VYR::Tessaro::PaneContext;

GsGraphicsPane::GsGraphicsPane(const wchar_t* name, AVirtualDevice* device, IObjectManager* manager, uint32_t kind,
                               bool ownCamera)
    : Pane(Intern(name), device, manager), m_kind(kind), m_hasOwnCamera(ownCamera) {}
GsGraphicsPane::~GsGraphicsPane() = default;

void GsGraphicsPane::SetupParameters(ScriptInterpreter& interpreter, PaneContext& frame, IWorld* world) {
    auto& context = static_cast<GsPaneContext&>(frame);
    context.scheme = context.view->lighting().graphicSchemeForPane(m_kind);
    context.interpreter = &interpreter;
    if (m_hasOwnCamera && world) {
        GsDrawCamera& camera = context.view->camera();
        // The copy is renewed only when the view's camera has another stamp, but the box is set
        // each time, since the world can grow while the camera stands still.
        if (!m_camera || m_cameraStamp != camera.stamp()) {
            m_camera.emplace(camera);
            m_cameraStamp = camera.stamp();
        }
        m_camera->setSceneBox(world->WorldBox(0.0, 0));
        m_viewCamera = context.camera;
        context.camera = m_camera->renderCamera();
    }
    if (m_wrapper)
        m_wrapper->setupParameters(context);
    // Comes after the scheme and the wrapper, so an override has the last word: the highlight
    // panes replace the scheme here.
    prepareDraw(context);
    Pane::SetupParameters(interpreter, context, world);
}

void GsGraphicsPane::ApplyExtraColor(ScriptInterpreter& interpreter, PaneContext& frame) {
    auto& context = static_cast<GsPaneContext&>(frame);
    Pane::ApplyExtraColor(interpreter, context);
    // Must come before the interpreter is cleared below, since overrides reach the draw context
    // through it.
    finishDraw(context);
    if (m_wrapper)
        m_wrapper->afterRender(context);
    if (m_viewCamera) {
        context.camera = m_viewCamera;
        m_viewCamera = nullptr;
    }
    context.interpreter = nullptr;
}

namespace {
/// Whether two styles draw alike.
bool isEquivalentStyleEx(const GsVisualStyleEx& a, const GsVisualStyleEx& b) {
    // Styles that differ only in these bits count as alike, so setStyleIdMap keeps its old map and
    // raises no change for them.
    constexpr uint32_t kIgnored = GsVisualStyleEx::kAnyEffect;
    return (a.scene().effectFlags & ~kIgnored) == (b.scene().effectFlags & ~kIgnored) &&
           a.globalEffect() == b.globalEffect();
}
} // namespace

void GsGraphicsPane::setStyleIdMap(const std::map<uint8_t, GsVisualStyleEx>& styles) {
    if (std::equal(styles.begin(), styles.end(), m_styleIdMap.begin(), m_styleIdMap.end(),
                   [](const auto& a, const auto& b) {
                       // The graph knows its styles by their ids.
                       return a.first == b.first && isEquivalentStyleEx(a.second, b.second);
                   }))
        return;
    m_styleIdMap = styles;
    m_styleIdMapChanged = true;
}

void GsGraphicsPane::invalidateWithStamp() {
    Invalidate();
    m_stamp = GsChangeCounter::next();
}

void GsGraphicsPane::follow(uint64_t stamp) {
    // Only a newer stamp counts. With m_stamp at 7, a 5 or a 7 does nothing; a 9 is taken over and
    // invalidates, and a second 9 does nothing again.
    if (m_stamp >= stamp)
        return;
    m_stamp = stamp;
    Invalidate();
}

void GsGraphicsPane::discardWrapper() {
    // The pane lets go of the fragment first, so it doesn't point at one whose wrapper is already
    // gone.
    Fragment(nullptr);
    m_wrapper.reset();
}

void GsGraphicsPane::setWrapper(std::unique_ptr<IGsFragmentWrapper> wrapper) {
    m_wrapper = std::move(wrapper);
    Fragment(m_wrapper ? m_wrapper->fragment() : nullptr);
}

void GsGraphicsPane::makeWrapper(GsPaneWrapperKind kind, const UString* graph, const UString* secondary,
                                 const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                                 const GsDrawSceneStyle& scene, bool groundEffects) {
    discardWrapper();
    setWrapper(createPaneFragmentWrapper(kind, graph, secondary, {props, ex, scene, m_styleIdMap}, groundEffects));
}

void GsDepthStencilStateModifier::apply(AVirtualDevice& device, ADepthStencilState* state) {
    m_saved = device.DepthStencilState();
    // With null the device keeps its state, and restore then only drops the saved one.
    m_isSet = state != nullptr;
    if (m_isSet)
        device.SetDepthStencilState(state);
}

void GsDepthStencilStateModifier::restore(AVirtualDevice& device) {
    // Clearing the flag makes a second restore without a new apply harmless to the device's state.
    if (std::exchange(m_isSet, false))
        device.SetDepthStencilState(m_saved.Get());
    m_saved = nullptr;
}

namespace {
ADepthStencilState* sharedState(AVirtualDevice& device, const UString* name, bool test, int compare) {
    RenderStateCache& cache = *device.Caches()->RenderStates();
    // The name alone is the key: test and compare matter only when the state is first made, so
    // each combination needs a name of its own.
    if (IDeviceState* known = cache.Find(name))
        return dynamic_cast<ADepthStencilState*>(known);
    const AutoPtr<ADepthStencilState> state = new ADepthStencilState(&device);
    state->Name(name);
    state->DepthTest = test;
    state->DepthWrite = false;
    state->Compare = compare;
    cache.Add(state.Get());
    return dynamic_cast<ADepthStencilState*>(cache.Find(name));
}
} // namespace

ADepthStencilState* noZTestDepthStencilState(AVirtualDevice& device) {
    return sharedState(device, GsName::QUOR_NoZTestDepthStencilState, false, 1);
}
ADepthStencilState* noZWriteDepthStencilState(AVirtualDevice& device) {
    return sharedState(device, GsName::QUOR_NoZWriteDepthStencilState, true, 4);
}
