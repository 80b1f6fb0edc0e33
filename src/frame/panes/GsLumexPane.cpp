/*
 * Lets a progressive ray tracer fill the pane's picture and refine it frame by frame.
 * updateFragmentWrapper makes the tracer, which is the pane's fragment itself and has no wrapper;
 * SetupParameters hands it target, settings and scene, RenderFragment runs it and ApplyExtraColor
 * finishes the tone mapping. Two things are kept apart throughout: refine asks for another pass
 * over the same picture, while restart or a newer stamp begins it again. Status and the list of
 * running fragments live in GsLumexDevice and are shared with other views.
 */
#include "frame/panes/GsLumexPane.h"

#include "frame/GsDrawView.h"
#include "frame/GsLayerFilter.h"
#include "frame/raytracing/GsLumexEnvironment.h"
#include "raytracer/LumexFragment.h"
#include "raytracer/LumexToolkit.h"
#include "raytracer/RenderDevice.h"
#include "render/device/ADrawContext.h"
#include "render/fragments/ScriptInterpreter.h"

using namespace VYR::Graphics;
using namespace VYR::Lumex;
using VYR::Tessaro::PaneContext;

GsLumexPane::GsLumexPane(AVirtualDevice* device, IObjectManager* manager)
    : GsToneMappingPane(L"Lumex Pane", device, manager), m_context(new ADrawContext(device)) {}

GsLumexPane::~GsLumexPane() { stop(); }

LumexProgressiveFragment* GsLumexPane::tracer() const { return static_cast<LumexProgressiveFragment*>(Fragment()); }

// Does nothing without a tracer, so the destructor may call it after Enable(false) did. The
// fragment is dropped last, because the steps before still need it; the next updateFragmentWrapper
// can then make a new one.
void GsLumexPane::stop() {
    if (!tracer())
        return;
    tracer()->ClearColorBuffer();
    GsLumexDevice::removeFragment(tracer(), &m_timer);
    if (RenderDevice* device = LumexToolkit::Device(); device && device->Status() == 3)
        GsLumexDevice::resetDevice();             // the next picture may need less memory
    if (GsLumexDevice::state().fragments.empty()) // other views may go on
        GsLumexDevice::setStatus(GsLumexDevice::kStopped, GsLumexDevice::kEnded);
    Fragment(nullptr);
}

void GsLumexPane::Enable(bool on) {
    // The base comes first: once the pane is disabled, updateFragmentWrapper makes no new tracer
    // after stop has dropped the old one.
    GsToneMappingPane::Enable(on);
    if (!on)
        stop();
}

void GsLumexPane::WorldChanged() { restart(); }

void GsLumexPane::restart() {
    // Remembered even while the pane is disabled, when refine asks for no frame.
    m_restartNeeded = true;
    refine();
}

void GsLumexPane::refine() {
    if (IsEnabled())
        Invalidate();
}

bool GsLumexPane::updateFragmentWrapper(const GsVisualStyleProps&, const GsVisualStyleEx&, const GsDrawSceneStyle&) {
    RenderDevice* device = LumexToolkit::Device();
    // An existing tracer is kept across style changes; those reach it through the stamps in
    // SetupParameters.
    if (!IsEnabled() || tracer() || !device)
        return false;
    AutoPtr<LumexProgressiveFragment> made = new LumexProgressiveFragment(device);
    made->Initialize();
    constexpr int kFirstRays = 20736;
    made->Input(ALumexFragment::PARAM_INITIAL_INTERACTIVE_RAYCOUNT)->AsInt(kFirstRays);
    Fragment(made.Get());
    // A new tracer has neither settings nor scene nor background, so all three are marked as due.
    // Zero in m_sceneStamp stands for a background not yet handed over.
    m_settingsChanged = m_restartNeeded = true;
    m_sceneStamp = 0;
    return true;
}

void GsLumexPane::Draw(ScriptInterpreter& interpreter, PaneContext& context) {
    if (tracer()) // without a picture from the ray tracer nothing is drawn
        GsToneMappingPane::Draw(interpreter, context);
}

// Needs a tracer, which Draw checks for. The target and the level are handled in every frame; what
// follows the stamp check is done only when the picture begins again.
void GsLumexPane::SetupParameters(ScriptInterpreter& interpreter, PaneContext& frame, IWorld* world) {
    GsToneMappingPane::SetupParameters(interpreter, frame, world);
    auto& context = static_cast<GsPaneContext&>(frame);
    LumexProgressiveFragment& fragment = *tracer();
    fragment.Input(ALumexFragment::PARAM_FINAL)->AsTarget(toneTarget() ? toneTarget() : context.paneColor.Get());

    const float level = GsLumexDevice::minimumRenderLevel();
    // A falling level means that rendering began anew: after 40 a level of 10 restarts the timer,
    // while 50 lets it run on.
    if (level < m_lastLevel || level < 0.1f)
        m_timer.restart();
    m_lastLevel = level;
    if (std::exchange(m_settingsChanged, false)) {
        RenderSettings& settings = fragment.Settings();
        const RenderSettingData::Quality& quality = m_settings.quality;
        settings.Filter({quality.filterType, quality.filterWidth, quality.filterHeight});
        settings.LightAndMaterialAccuracy(quality.lightAndMaterialAccuracy);
        settings.Precision(quality.precision);
        settings.desiredFrameRate(m_frameRate);
        settings.Apply();
    }
    // Being drawn again alone only refines the picture: whatever changes it has a newer stamp.
    if (!std::exchange(m_restartNeeded, false) && m_tracedStamp == stamp())
        return;
    m_tracedStamp = stamp();

    fragment.Reset();
    // The exchange yields the old stamp and stores the new one. If hidden layers changed, the
    // tracer's scene has to be invalidated before the world is handed over, or it would keep the
    // former choice.
    if (std::exchange(m_layerStamp, layerFilterStamp()) != layerFilterStamp())
        fragment.GetScene()->Invalidate();
    fragment.Input(ALumexFragment::PARAM_WORLD)->AsWorld(world);
    setLumexCameraAttributes(*context.camera, context.view->sceneStyle().current().tracedExposure);
    fragment.Input(ALumexFragment::PARAM_CAMERA)->AsCamera(context.camera.Get());
    m_context->ClippingPlanes(interpreter.DrawContext()->ClippingPlanes());
    if (GraphicScheme* lights = context.view->lighting().graphicSchemeForPane(1)) {
        setLumexLightAttributes(*lights);
        m_context->Scheme(lights);
    }
    fragment.DrawContext(m_context.Get());
    const uint64_t stamp = context.view->sceneStyle().stamp();
    // The maximum with 1 keeps zero free for "none yet". A style stamp of 0 is stored as 1, so the
    // next restart finds neither zero nor a newer stamp and skips the environment.
    if (m_sceneStamp == 0 || stamp > m_sceneStamp) {
        m_sceneStamp = std::max<uint64_t>(stamp, 1);
        updateLumexEnvironment(*context.view, fragment, context.paneColor->Width(), context.paneColor->Height());
    }
    GsLumexDevice::setSceneFromFragment(fragment);
    GsLumexDevice::addFragment(&fragment, &m_timer);
    GsLumexDevice::state().finalFrame = false;
    if (LumexToolkit::Device()->Paused())
        GsLumexDevice::setStatus(GsLumexDevice::kPaused, GsLumexDevice::kWaits);
    else
        GsLumexDevice::setStatus(GsLumexDevice::kRendering, GsLumexDevice::kRuns);
}

void GsLumexPane::RenderFragment(ScriptInterpreter&) {
    RenderDevice* device = LumexToolkit::Device();
    if (!device || GsLumexDevice::state().status == GsLumexDevice::kFailed)
        return;
    // Device status 3 or a failed Render marks the shared state as failed. From then on this
    // method returns early and tracing stops until the status is set anew.
    if (device->Status() != 3 && tracer()->Render())
        return;
    GsLumexDevice::setStatus(GsLumexDevice::kFailed, GsLumexDevice::kBroke);
}

void GsLumexPane::ApplyExtraColor(ScriptInterpreter& interpreter, PaneContext& frame) {
    const GsLumexDevice::DeviceStatus status = GsLumexDevice::state().status;
    if (status == GsLumexDevice::kFailed)
        return;
    auto& context = static_cast<GsPaneContext&>(frame);
    GsToneMappingPane::ApplyExtraColor(interpreter, frame);
    finishToneMapping(interpreter, context, tracer()->Input(ALumexFragment::PARAM_WORLD)->AsWorld());
    if (status == GsLumexDevice::kComplete || status == GsLumexDevice::kStopped)
        m_timer.stop();
}

void GsLumexPane::setRenderSettings(const RenderSettingData& settings) {
    const RenderSettingData old = std::exchange(m_settings, settings);
    GsLumexDevice::apply(settings);
    // The goal is unsigned but the limit is signed, so it is capped: 3000000000 becomes 2147483647
    // instead of turning negative.
    m_timer.limit = int32_t(std::min<uint32_t>(settings.goal, INT32_MAX));
    // Another quality changes the picture itself, so it starts over; the goal needs no further
    // look then.
    if (!(old.quality == settings.quality)) {
        m_settingsChanged = true;
        restart();
        return;
    }
    // Only the value that the mode uses is compared: the goal in mode 1, the completion level in
    // mode 0. In other modes an equal mode is enough.
    const bool sameGoal =
        old.mode == settings.mode && (settings.mode == 1   ? old.goal == settings.goal
                                      : settings.mode == 0 ? old.completionLevel == settings.completionLevel
                                                           : true);
    if (sameGoal || !tracer())
        return;
    const GsLumexDevice::DeviceStatus status = GsLumexDevice::state().status;
    if (status == GsLumexDevice::kComplete || status == GsLumexDevice::kStopped)
        m_timer.resume();
    // A complete or stopped picture goes on from where it was, since no restart is asked for;
    // refine brings the next frame.
    if (status != GsLumexDevice::kRendering && GsLumexDevice::state().owner) {
        GsLumexDevice::state().finalFrame = false;
        GsLumexDevice::setStatus(GsLumexDevice::kRendering, GsLumexDevice::kRuns);
    }
    refine();
}

void GsLumexPane::setFrameRate(float rate) {
    constexpr float kUsual = 20;
    // Zero or a negative rate falls back to 20. A change neither restarts nor invalidates; the
    // next SetupParameters passes it on.
    const float wanted = rate > 0 ? rate : kUsual;
    if (std::exchange(m_frameRate, wanted) != wanted)
        m_settingsChanged = true;
}

void GsLumexPane::pause() { m_timer.stop(); }
void GsLumexPane::resume() {
    m_timer.resume();
    refine();
}
