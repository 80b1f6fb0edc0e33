/*
 * Draws a ray-traced picture that gets better from one call of Render to the next. Trace gathers
 * camera, target, backgrounds and settings into a shot, brings the traced scene up to date, lets
 * the tracer work until a deadline and copies its picture into a screen texture. Show paints that
 * texture onto the final target. The tracer keeps its samples between calls, so whatever changes
 * the picture must clear them. DrawContext has to be called before Render, or nothing is traced or
 * shown.
 */
#include "raytracer/LumexFragment.h"

#include <new>

#include "raytracer/Attributes.h"
#include "raytracer/RenderDevice.h"
#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/effects/Lights.h"
#include "render/traversal/ScreenPainter.h"

namespace VYR::Lumex {

using Objects::Intern;

const Objects::UString* const ALumexFragment::PARAM_BACKGROUND = Intern(L"Background");
const Objects::UString* const ALumexFragment::PARAM_BACKGROUND_COLOR = Intern(L"BackgroundColor");
const Objects::UString* const ALumexFragment::PARAM_2D_BACKGROUND = Intern(L"2DBackground");
const Objects::UString* const ALumexFragment::PARAM_ALPHA_CHANNEL = Intern(L"AlphaChannel");
const Objects::UString* const ALumexFragment::PARAM_WORLD = Intern(L"World");
const Objects::UString* const ALumexFragment::PARAM_CAMERA = Intern(L"Camera");
const Objects::UString* const ALumexFragment::PARAM_FINAL = Intern(L"Final");
const Objects::UString* const ALumexFragment::PARAM_SCENE_TYPE = Intern(L"SceneType");
const Objects::UString* const ALumexFragment::PARAM_INITIAL_INTERACTIVE_RAYCOUNT =
    Intern(L"InitialInteractiveRayCount");

ALumexFragment::ALumexFragment() : m_settings(new RenderSettings) {
    using namespace Devices;
    const struct {
        const Objects::UString* name;
        int type;
    } inputs[] = {{PARAM_BACKGROUND, kCountedObject},
                  {PARAM_BACKGROUND_COLOR, kFloat4},
                  {PARAM_2D_BACKGROUND, kCountedObject},
                  {PARAM_ALPHA_CHANNEL, kInt},
                  {PARAM_WORLD, kWorld},
                  {PARAM_CAMERA, kCamera},
                  {PARAM_FINAL, kTarget},
                  {PARAM_SCENE_TYPE, kInt},
                  {PARAM_INITIAL_INTERACTIVE_RAYCOUNT, kInt}};
    // Trace and Show fetch their inputs by these same names, so a new input needs an entry in the
    // table above.
    for (const auto& input : inputs)
        Inputs()->Add(new InParameter(this, input.name, input.type));
}

/// The traced picture on its way to the target.
class LumexProgressiveFragment::Screen : public Devices::ASimpleTexture {
public:
    Screen(int width, int height) : ASimpleTexture(Devices::kTexture2D, width, height, Devices::kRgba8) {}
    // The words are copied byte for byte, four to a pixel, so their byte order in memory must be
    // that of the texture format.
    void Show(const std::vector<std::uint32_t>& words) {
        const auto* bytes = reinterpret_cast<const std::uint8_t*>(words.data());
        mPixels.assign(bytes, bytes + words.size() * 4);
        ++mVersion;
    }
};

LumexProgressiveFragment::LumexProgressiveFragment(RenderDevice* device) : m_device(device) {}
LumexProgressiveFragment::~LumexProgressiveFragment() = default;

// Only the device is handed on. The clone has settings of its own and starts without context,
// scene, samples or picture.
Devices::AFragment* LumexProgressiveFragment::Clone() { return new LumexProgressiveFragment(m_device); }

void LumexProgressiveFragment::DrawContext(Devices::ADrawContext* context) { m_context = context; }

void LumexProgressiveFragment::Reset() {
    // Drops the samples but keeps m_screen, so a paused device can still show the last picture.
    m_tracer.Clear();
    Settings().CurrentRenderLevel(0);
}

void LumexProgressiveFragment::ClearColorBuffer() {
    // Unlike Reset this drops the picture too, so the next Render traces even while the device is
    // paused.
    m_tracer = {};
    m_screen = nullptr;
}

bool LumexProgressiveFragment::Render() {
    if (!m_device || !m_device->BeginStep())
        return false;
    // Paused, the last picture is painted again without tracing. If there is none yet, one step is
    // traced all the same.
    if (m_device->Paused() && m_screen) {
        Show();
        return true;
    }
    try {
        Trace();
        Show();
    } catch (const std::bad_alloc&) {
        // Samples, picture and scene are let go before the device is told, so their memory is free
        // again by then.
        ClearColorBuffer();
        m_scene.Clear();
        m_device->OutOfMemory();
        return false;
    }
    m_device->EndStep();
    return true;
}

void LumexProgressiveFragment::Trace() {
    const auto start = std::chrono::steady_clock::now();
    auto* camera = dynamic_cast<Devices::ARenderCamera*>(Input(PARAM_CAMERA)->AsCamera());
    Devices::ATarget* target = Input(PARAM_FINAL)->AsTarget();
    // m_screen stays as it was, so Show may still paint the earlier picture.
    if (!camera || !target || !m_context)
        return;

    const RenderSettings::Values& settings = Settings().applied();
    Shot shot;
    shot.view = camera->ViewMatrix();
    shot.projection = camera->ProjectionMatrix();
    shot.width = target->Width();
    shot.height = target->Height();
    shot.lights = m_context->Scheme();
    shot.background = dynamic_cast<ARefCountedEnvironment*>(Input(PARAM_2D_BACKGROUND)->AsCountedObject());
    auto* around = dynamic_cast<ARefCountedEnvironment*>(Input(PARAM_BACKGROUND)->AsCountedObject());
    // Must come before surrounds() is asked: a SimpleBackgroundEnvironment surrounds the scene
    // only once its image is loaded.
    for (ARefCountedEnvironment* environment : {shot.background, around})
        if (environment)
            environment->environment().prepare();
    // A background that surrounds the scene goes to the surroundings. Otherwise it stands behind
    // the scene only if it is marked visible2D and no 2D background was given.
    if (around && around->environment().surrounds())
        shot.surroundings = &around->environment();
    else if (around && !shot.background && around->environment().visible2D)
        shot.background = around;
    shot.backgroundColor = Input(PARAM_BACKGROUND_COLOR)->AsFloat4();
    // Comes after the choice above so that it also drops a backdrop taken from PARAM_BACKGROUND.
    // The surroundings stay and can still light the scene.
    if (Input(PARAM_ALPHA_CHANNEL)->AsInt() != 0)
        shot.background = nullptr;
    if (const auto* film = Attributes::cameraAttributes(*camera))
        shot.exposure = Devices::LightUtil::Exposed(film->values[2], film->values[5], film->values[0],
                                                    Devices::LightUtil::ConvertKelvinToRGB(film->whitePoint, 1));
    shot.lightWeight = settings.accuracy == 0;
    shot.threads = m_device->MaxRenderThreads();

    // Samples of the former scene must not be mixed with those of the new one.
    if (m_scene.Sync(m_device->Embree(), Input(PARAM_WORLD)->AsWorld(), *m_context, camera))
        m_tracer.Clear();

    // A frame rate of 25 allows 0.04 s, and 0 or less allows an hour. The time counts from the
    // start of Trace, so if Sync takes 0.03 s, about 0.01 s is left for tracing.
    const auto time = std::chrono::duration<double>(settings.frameRate > 0 ? 1 / double(settings.frameRate) : 3600);
    m_tracer.Step(m_scene, shot, start + std::chrono::duration_cast<std::chrono::steady_clock::duration>(time));
    Settings().CurrentRenderLevel(m_tracer.Level());

    // The texture's size is fixed when it is made, so a resized target needs a new one.
    if (!m_screen || m_screen->Width() != shot.width || m_screen->Height() != shot.height)
        m_screen = new Screen(shot.width, shot.height);
    std::vector<std::uint32_t> words;
    m_tracer.Picture(words);
    m_screen->Show(words);
}

void LumexProgressiveFragment::Show() {
    Devices::ATarget* target = Input(PARAM_FINAL)->AsTarget();
    Devices::AVirtualDevice* device = m_context ? m_context->VirtualDevice() : nullptr;
    if (!target || !device || !m_screen)
        return;
    // Targets and viewport are put back at the end, so that whatever draws next on this device
    // finds them unchanged. The pointers hold the old targets meanwhile.
    const Objects::AutoPtr<Devices::ATarget> color = device->ColorTarget(), depth = device->DepthTarget();
    const Objects::SBox2 view = device->Viewport();
    device->SetTargets(1, target, nullptr);
    device->Viewport({0, 0, float(target->Width()), float(target->Height())});
    {
        // The block ends the painter's life while the final target is still set.
        Graphics::ScreenPainter painter(*m_context, false);
        painter.Picture({0, 0}, {painter.Width(), painter.Height()}, m_screen.Get(), {0, 0, 1, 1}, false, 1, true);
    }
    device->SetTargets(1, color.Get(), depth.Get());
    device->Viewport(view);
}

} // namespace VYR::Lumex
