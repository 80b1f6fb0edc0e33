/*
 * Traces a region of a view tile by tile and hands the picture so far to a queue after each step.
 * A Run lives for one call: setUp takes over the device, the tracer and the object manager, all
 * walks the tiles, and the destructor puts shared state back and finishes the queue. Each tile has
 * its own target, camera and fragment but writes into one pixel buffer for the whole region.
 * m_ended stops both loops, be it for a failure, an abandoned view or a follower that has seen
 * enough.
 */
#include "frame/raytracing/GsProgressiveRender.h"

#include "common/GsGlobals.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "frame/panes/GsPaneSet.h"
#include "frame/raytracing/GsLumexDevice.h"
#include "frame/raytracing/GsLumexEnvironment.h"
#include "raytracer/Environments.h"
#include "raytracer/LumexFragment.h"
#include "raytracer/LumexObjectManager.h"
#include "raytracer/LumexToolkit.h"
#include "raytracer/RenderDevice.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "worlds/GsWorldTypes.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>

using namespace VYR::Lumex;
using VYR::Devices::ATarget;
using VYR::Devices::AVirtualDevice;
using VYR::Objects::AutoPtr;

/// One render from its set-up to its end.
class GsProgressiveRender::Run {
public:
    // The region's edges are included, hence the added one: left 0 and right 1919 make 1920.
    // m_left and m_top must stay declared before m_width and m_height, which are computed from
    // them.
    Run(GsDrawView& view, const RenderSettingData& settings, const Picture& picture, GsTsLumexQueue& queue)
        : m_view(view), m_settings(settings), m_picture(picture), m_queue(queue), m_left(picture.region[0]),
          m_top(picture.region[1]), m_width(picture.region[2] - m_left + 1), m_height(picture.region[3] - m_top + 1) {}
    // Runs after a failure too, so whoever waits on the queue is woken. Finishing comes last, when
    // the shared state has been dealt with.
    ~Run() {
        if (m_manager)
            m_manager->Forwarding(m_wasForwarding);
        if (m_failed)
            GsLumexDevice::resetDevice(); // the next picture may need less
        if (m_wasPaused)
            m_tracer->Pause();
        m_queue.finish();
    }

    void all() {
        if (isAbandoned() || !setUp()) {
            fail(false);
            return;
        }
        try {
            // Rounds up, so that a remainder gets a tile of its own: a width of 5000 makes 3
            // columns of 2048, 2048 and 904. Tiles run row by row; with 3 columns, tile 4 starts
            // at 2048, 2048.
            const int columns = (m_width + kTile - 1) / kTile, rows = (m_height + kTile - 1) / kTile;
            m_pixels.resize(size_t(m_width) * size_t(m_height));
            for (int i = 0; i < columns * rows && !m_ended; ++i)
                tile(i % columns * kTile, i / columns * kTile, i, columns * rows);
        } catch (const std::bad_alloc&) {
            fail(true);
        }
    }

private:
    /// Larger pictures are traced in parts, so that the device needs no larger targets.
    static constexpr int kTile = 2048;
    /// More rays change nothing that can be seen.
    static constexpr float kAtRest = 10;

    bool setUp() {
        m_device = GsGlobals::get().virtualDevice;
        m_tracer = LumexToolkit::Device();
        GsObjectManager* owner = m_view.objectManager(GsWorldType::Main);
        VYR::Graphics::PersistentObjectManager* manager = owner ? owner->renderManager() : nullptr;
        m_manager = manager ? manager->ILumexObjectManager() : nullptr;
        if (!m_device || !m_tracer || !m_manager || m_width <= 0 || m_height <= 0)
            return false;
        // Pending changes go in before the world's box is measured, or the camera's scene box
        // could be that of an older scene.
        m_view.syncChanges(true);
        m_world = manager->World();
        m_view.camera().setSceneBox(m_world->WorldBox(0.0, 0x10000000));
        m_wasForwarding = m_view.isInteractiveRender();
        m_manager->Forwarding(true);
        m_wasPaused = m_tracer->Paused(); // which the window is, not this picture
        m_tracer->Resume();
        m_tracer->Start();
        GsLumexDevice::setStatus(GsLumexDevice::kRendering, GsLumexDevice::kRuns);
        m_timer.restart();
        return true;
    }

    // Pushes a last result without pixels so that the reader learns of the end, and sets both
    // flags: m_ended leaves the loops, m_failed has the destructor reset the device.
    void fail(bool memory) {
        GsLumexDevice::setStatus(GsLumexDevice::kFailed, GsLumexDevice::kBroke);
        LumexRenderedResult result;
        result.isFinal = result.failed = true;
        result.outOfMemory = memory;
        m_queue.push(result);
        m_ended = m_failed = true;
    }

    /// Nobody waits for the picture any more: its view goes.
    bool isAbandoned() {
        // An abandoned view becomes a stop request, so that it and a stop asked for through the
        // queue are seen by the same flag.
        if (m_view.abandonments() != m_picture.abandonments)
            m_queue.requestStop();
        return m_queue.isStopRequested();
    }

    AutoPtr<VYR::Devices::ARenderCamera> cameraOf(int x, int y, int width, int height) {
        AutoPtr<VYR::Devices::ARenderCamera> camera = new VYR::Devices::ARenderCamera;
        GsDrawCamera whole = m_view.wholeCamera();
        camera->CopyView(*whole.renderCamera());
        // The whole view's picture, stretched until the part fills it.
        const auto& viewport = m_view.viewport();
        const double wide = viewport[2] - viewport[0] + 1, high = viewport[3] - viewport[1] + 1;
        // The part's edges in clip coordinates of the whole view, from -1 to 1, with y turned up.
        // The matrix maps them to -1 and 1: in a view 4096 wide, the tile from 2048 to 4096 has x0
        // = 0 and x1 = 1, so the scale is 2 and the shift -1. The shift sits in row 3, where w
        // multiplies it, so it holds for perspective too.
        const double x0 = 2 * (m_left + x) / wide - 1, x1 = 2 * (m_left + x + width) / wide - 1;
        const double y0 = 1 - 2 * (m_top + y + height) / high, y1 = 1 - 2 * (m_top + y) / high;
        VYR::Objects::Matrix4<double> narrow;
        narrow.m[0][0] = 2 / (x1 - x0);
        narrow.m[3][0] = -(x0 + x1) / (x1 - x0);
        narrow.m[1][1] = 2 / (y1 - y0);
        narrow.m[3][1] = -(y0 + y1) / (y1 - y0);
        camera->ProjectionMatrix(whole.renderCamera()->ProjectionMatrix() * narrow);
        setLumexCameraAttributes(*camera, m_view.sceneStyle().current().tracedExposure);
        return camera;
    }

    void tile(int x, int y, int pass, int passes) {
        const int width = std::min(kTile, m_width - x), height = std::min(kTile, m_height - y);
        // What images are filled from.
        using namespace VYR::Devices;
        const EFormat format = GsGlobals::get().compatibleTextureFormat == kRgba8 ? kRgba8 : kBgra8;
        AutoPtr<ATarget> target = m_device->Caches()->Targets()->AcquireTarget(width, height, format, 1);
        if (!target)
            throw std::bad_alloc();
        AutoPtr<VYR::Devices::ADrawContext> context = new VYR::Devices::ADrawContext(m_device);
        VYR::Devices::GraphicScheme* lights = m_view.lighting().graphicSchemeForPane(1);
        if (lights)
            setLumexLightAttributes(*lights);
        context->Scheme(lights);
        context->ClippingPlanes(m_view.clippingPlanes());

        AutoPtr<LumexProgressiveFragment> fragment = new LumexProgressiveFragment(m_tracer);
        fragment->Initialize();
        fragment->DrawContext(context.Get());
        const auto& viewport = m_view.viewport();
        const int fullWidth = int(viewport[2] - viewport[0] + 1), fullHeight = int(viewport[3] - viewport[1] + 1);
        // Takes the size of the whole view, not of the tile, so that the background runs on across
        // tiles; setTile then tells a tileable one which part this is.
        updateLumexEnvironment(m_view, *fragment, fullWidth, fullHeight);
        if (auto* background = dynamic_cast<ARefCountedEnvironment*>(
                fragment->Input(ALumexFragment::PARAM_2D_BACKGROUND)->AsCountedObject());
            background && background->tileable()) {
            background->setTile({fullWidth, fullHeight, width, height, m_left + x, m_top + y});
            background->tiled = true;
        }
        fragment->Input(ALumexFragment::PARAM_WORLD)->AsWorld(m_world);
        fragment->Input(ALumexFragment::PARAM_CAMERA)->AsCamera(cameraOf(x, y, width, height).Get());
        fragment->Input(ALumexFragment::PARAM_FINAL)->AsTarget(target.Get());
        fragment->Input(ALumexFragment::PARAM_SCENE_TYPE)->AsInt(2);
        apply(fragment->Settings());

        bool done = false;
        while (!done && !m_ended) {
            m_device->BeginFrame();
            // At status 3 Render isn't called at all. Either way the picture ends as out of
            // memory.
            const bool rendered = m_tracer->Status() != 3 && fragment->Render();
            m_device->EndFrame();
            if (!rendered) {
                fail(true);
                break;
            }
            const float level = fragment->Settings().CurrentRenderLevel();
            const float part = partDone(level, pass, passes);
            // Coming to rest ends a tile in both modes: even with a completion level of 20, or
            // with time left, it is done at level 10.
            done = part >= 1 || level >= kAtRest;
            // Set before the result is filled, so that the last step of an abandoned picture is
            // marked final.
            m_ended = isAbandoned();
            LumexRenderedResult result;
            result.phase = isByTime() ? LumexRenderedResult::kTime : LumexRenderedResult::kLevel;
            result.progress = (float(pass) + (done ? 1 : part)) / float(passes);
            result.levelPercent = done ? 100 : int32_t((level - std::trunc(level)) * 100);
            result.elapsed = m_timer.elapsedSeconds();
            result.level = isByTime() ? int32_t(level) : std::min(int32_t(level), int32_t(m_settings.completionLevel));
            result.pass = pass;
            result.isFinal = (done && pass + 1 == passes) || m_ended;
            result.statistics[0] = int32_t(std::min<int64_t>(m_world->Count(), INT32_MAX));
            result.statistics[1] = m_width * m_height;
            deliver(result, *target, x, y);
        }
        fragment->ClearColorBuffer();
        target->ReleaseToCache();
        if (m_ended || pass + 1 == passes)
            GsLumexDevice::setStatus(m_tracer->Status() == 3 ? GsLumexDevice::kFailed : GsLumexDevice::kComplete,
                                     m_tracer->Status() == 3 ? GsLumexDevice::kBroke : GsLumexDevice::kEnded);
    }

    bool isByTime() const { return m_settings.mode == 1; }

    void apply(RenderSettings& settings) const {
        if (isByTime())
            settings.convergeByTime(int(std::min<uint32_t>(m_settings.goal, INT32_MAX)));
        else
            settings.convergeByLevels(int(m_settings.completionLevel));
        const RenderSettingData::Quality& quality = m_settings.quality;
        settings.LightAndMaterialAccuracy(quality.lightAndMaterialAccuracy);
        settings.Precision(quality.precision);
        settings.Filter({quality.filterType, quality.filterWidth, quality.filterHeight});
        settings.desiredFrameRate(4); // a picture four times a second is enough for a reader
        settings.Apply();
    }

    /// Of the running tile.
    float partDone(float level, int pass, int passes) const {
        if (!isByTime())
            return std::min(level / float(std::max(m_settings.completionLevel, 1u)), 1.0f);
        // Each tile has a fixed slot of the total time, counted from the start of the render: with
        // a goal of 60 and 4 passes, pass 2 at 36 seconds is at (36 - 30) / 15 = 0.4. Time that a
        // tile leaves by coming to rest goes to the next. A goal of 0 is done after one step.
        const float share = float(m_settings.goal) / float(passes);
        return share > 0 ? std::min((float(m_timer.elapsedSeconds()) - share * float(pass)) / share, 1.0f) : 1;
    }

    void deliver(LumexRenderedResult& result, ATarget& target, int x, int y) {
        int pitch = 0;
        const auto* rows = static_cast<const uint8_t*>(target.MapRead(pitch));
        // The target's rows may be padded, so each is found by the pitch and copied to its place
        // in the whole picture. If mapping gives null, the pixels from before stay.
        for (int row = 0; rows && row < target.Height(); ++row)
            std::memcpy(&m_pixels[size_t(y + row) * size_t(m_width) + size_t(x)], rows + ptrdiff_t(row) * pitch,
                        size_t(target.Width()) * 4);
        target.Unmap();
        m_view.cutToClipRegion(&m_pixels[size_t(y) * size_t(m_width) + size_t(x)], target.Width(), target.Height(),
                               m_width, m_left + x, m_top + y);
        // Without a block a step still goes out, with its progress only; the final one must carry
        // the picture, so there it counts as a lack of memory.
        result.block = m_queue.acquireBlock(m_pixels.size(), m_picture.isReadMeanwhile);
        if (result.block) {
            // A copy of the whole region, not only of this tile; tiles not yet traced are zero.
            result.block->pixels = m_pixels;
            result.width = m_width;
            result.height = m_height;
        } else if (result.isFinal) {
            throw std::bad_alloc();
        }
        m_queue.push(result);
        if (m_picture.follow && m_picture.follow(result))
            m_ended = true;
    }

    GsDrawView& m_view;
    const RenderSettingData& m_settings;
    const Picture& m_picture;
    GsTsLumexQueue& m_queue;
    const int m_left, m_top, m_width, m_height;
    AVirtualDevice* m_device = nullptr;
    RenderDevice* m_tracer = nullptr;
    ILumexObjectManager* m_manager = nullptr;
    VYR::Objects::IWorld* m_world = nullptr;
    bool m_wasForwarding = false, m_wasPaused = false, m_ended = false, m_failed = false;
    GsLumexDevice::RenderingTimer m_timer;
    std::vector<uint32_t> m_pixels;
};

// Works on references to settings and picture, so neither may change until this returns. The
// temporary dies at the end of the statement, so the queue is finished by then.
void GsProgressiveRender::run(GsDrawView& view, const Picture& picture, GsTsLumexQueue& queue) {
    Run(view, settings, picture, queue).all();
}
