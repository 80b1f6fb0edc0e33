// Ray-traced views, in the window and as pictures, and pictures of what the window shows.

#include "capture/objects/GsRenderObjectTraits.h"
#include "common/GsGlobals.h"
#include "common/GsHostQueries.h"
#include "common/assertMainThread.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsImageBuffers.h"
#include "frame/raytracing/GsLumexDevice.h"
#include "frame/raytracing/GsTsLumexQueue.h"
#include "host/PerfLog.h"
#include "host/ZxDbLumexRenderSettings.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGsRenderProgressMonitor.h"
#include "imaging/Image.h"
#include "model/GsModel.h"
#include "model/regeneration/GsMainThread.h"
#include "render/device/Sys.h"
#include "view/GsDevice.h"
#include "view/GsRenderer.h"
#include "view/GsView.h"

#include <algorithm>
#include <optional>

namespace {
GsDrawThread* drawThread() { return GsGlobals::get().drawThread; }

/// Once it has been started; tells the host when it can't be.
bool hasRayTracer() {
    if (GsGlobals::get().rayTracerRunning)
        return true;
    VYR::Devices::Sys::Error(
        L"no view is ray-traced without LumexToolkit::Enable(true), called before the kernel starts");
    return false;
}

/// Lets the main model look as pictures are rendered and puts its own look back.
class RenderedStyle {
public:
    // Both the id and the style are read before the new style is set, since afterwards the model
    // would give back the new one.
    explicit RenderedStyle(GsModel& model) : m_model(model), m_id(model.visualStyleId()) {
        m_hadStyle = model.getVisualStyle(m_style);
        model.setVisualStyle(ZxGiVisualStyle(8));
    }
    ~RenderedStyle() {
        // The id goes first: a style that was set by id has to go back as an id and not as a copy
        // of its values. A model that had neither is cleared.
        if (!m_id.isNull())
            m_model.setVisualStyleId(m_id);
        else if (m_hadStyle)
            m_model.setVisualStyle(m_style);
        else
            m_model.clearVisualStyle();
    }

private:
    GsModel& m_model;
    const ZxDbObjectId m_id;
    ZxGiVisualStyle m_style;
    bool m_hadStyle;
};

/// How far a picture is refined, by what its settings say.
RenderSettingData renderGoals(const GsLumexRenderSettings& settings, bool plots) {
    // Mode and goal start at zero and are filled in by the cases below. A plot with target 1 or 2
    // gets a completion level instead: accuracy 0, 1 and 2 give 5, 10 and 15, and anything higher
    // gives 1.
    RenderSettingData data = settings.data;
    const uint32_t target = settings.data.mode;
    data.mode = data.goal = 0;
    if (plots && (target == 1 || target == 2)) {
        constexpr uint32_t kLevels[] = {5, 10, 15};
        const uint32_t accuracy = data.quality.lightAndMaterialAccuracy;
        data.completionLevel = accuracy < 3 ? kLevels[accuracy] : 1;
    } else if (target == 2) {
        data.mode = 1;
        data.goal = 2147483640; // until it can't become better, or the host has seen enough
    } else if (target == 1) {
        data.mode = 1;
        data.goal = settings.data.goal;
    }
    return data;
}

/// The last step of a render that has ended.
bool takePicture(Imvo::Image& image, GsTsLumexQueue& queue, bool upsideDown) {
    // A null result ends the queue. Each step replaces the one before, so only the last is kept,
    // and a render that delivered nothing counts as failed.
    std::shared_ptr<LumexRenderedResult> last;
    while (std::shared_ptr<LumexRenderedResult> result = queue.waitAndPop())
        last = result;
    if (!last || last->failed || last->outOfMemory)
        return false;
    if (last->block)
        copyPixelsToImage(image, last->block->pixels.data(), last->width, last->height, upsideDown);
    return true;
}
} // namespace

// Turns a part of the viewport, whose y grows upwards, into left, top, right and bottom pixels
// counted from the upper left corner. In a viewport from (0, 0) to (799, 599), the part from (10,
// 500) to (109, 599) becomes 10, 0, 109, 99.
std::array<int32_t, 4> GsView::pixelsOfPart(const ZxGsDCRect& part) const {
    const ZxGsDCRect& whole = m_viewport.rect;
    return {part.left - whole.left, whole.top - part.top, part.right - whole.left, whole.top - part.bottom};
}

bool GsView::renderToImage(Imvo::Image* image, ZxGiDrawable* drawable, ZxGsRenderProgressMonitor* monitor,
                           const ZxGsDCRect& rect) {
    assertMainThread();
    auto* hostSettings = dynamic_cast<ZxDbLumexRenderSettings*>(drawable);
    // Only images with 32 bits per pixel are filled, and the drawable has to be a render settings
    // object; the cast gives null for others.
    if (!image || !image->dataModel() || image->dataModel()->bitsPerPixel() != 32 || !hostSettings)
        return false;
    const GsDoor door;
    GsGlobals& globals = GsGlobals::get();
    PerfLog_WriteText("-------Begin of GsView::renderToImage--------");
    // The two notifications enclose the render as a pair; renderImage reports its refusals by
    // returning false, so the second one follows them too.
    globals.notifyFrameCallbacks(this, true);
    const bool done = renderImage(*image, *hostSettings, monitor, withinReach(rect));
    globals.notifyFrameCallbacks(this, false);
    PerfLog_WriteText("--------End of GsView::renderToImage---------");
    return done;
}

bool GsView::renderImage(Imvo::Image& image, ZxDbLumexRenderSettings& hostSettings, ZxGsRenderProgressMonitor* monitor,
                         const ZxGsDCRect& rect) {
    GsDrawThread* thread = drawThread();
    if (!isVisible() || rect.left > rect.right || !m_renderer ||
        m_renderer->rectangle().left > m_renderer->rectangle().right || image.width() <= 0 || image.height() <= 0 ||
        !m_device || !thread || thread->isInFrame() || !m_drawView || !m_mainModel)
        return false;
    if (!thread->lockRenderingEngine(m_device->drawDevice()))
        return false;
    // Declared right after the lock is taken, so that every return below gives it back, unless an
    // interactive render held the engine before. It is destroyed after the style declared further
    // down, so its final drawing already shows the model's own look again.
    struct Ending {
        ~Ending() {
            view.m_interactiveRender = wasInteractive;
            if (!wasInteractive)
                thread.releaseRenderingEngine(view.m_device->drawDevice());
            // The look of rendered pictures would leave with the next snapshot or metafile.
            if (hasDrawn && view.m_renderer)
                view.drawImmediate(view.m_renderer->rectangle());
        }
        GsView& view;
        GsDrawThread& thread;
        const bool wasInteractive;
        bool hasDrawn = false;
    } ending{*this, *thread, m_interactiveRender};

    // When initialize() returns true, the draw view is reset, and the invalidation that comes with
    // it has the complete frame below fill its new worlds.
    if (GsLumexDevice::initialize())
        resetDrawView();
    if (!hasRayTracer())
        return false;
    m_interactiveRender = true;
    const RenderedStyle style(*mainModel());
    // The edges are inclusive, hence the one added to each size. An image larger than the
    // rectangle is refused, not scaled.
    if (image.width() > rect.right - rect.left + 1 || image.height() > rect.top - rect.bottom + 1)
        return false;
    // A smaller image takes the upper left part: for 400 by 300 pixels in a rectangle from (0, 0)
    // to (799, 599), this is left 0, bottom 300, right 399 and top 599.
    const ZxGsDCRect part{rect.left, rect.top - image.height() + 1, rect.left + image.width() - 1, rect.top};
    invalidateAll();
    ending.hasDrawn = true;
    // A complete frame comes before the render, so that the draw thread has the whole model in its
    // rendered look and not just what earlier frames had got to.
    m_device->drawComplete([&] { drawImmediate(m_renderer->rectangle()); });

    GsLumexRenderSettings settings;
    LumexRenderSettingsTraits traits(settings);
    callSetAttributes(hostSettings, traits);
    thread->setRenderSettings(m_drawView, renderGoals(settings, isDrawable()));
    // Nothing is waited for on this way, so true only says that the render has been handed over.
    if (monitor && GsDoor::callHost([=] { return monitor->isAsynchronous(); }, false)) {
        thread->renderToImage(m_drawView, pixelsOfPart(part), image, *monitor);
        return true;
    }
    GsTsLumexQueue queue;
    // Without a monitor there is nobody to hear of steps, so an empty callback goes along and only
    // the final picture counts.
    if (!monitor) {
        thread->renderSingleShot(m_drawView, pixelsOfPart(part), queue, {});
        return takePicture(image, queue, false);
    }
    // The monitor is the host's: it hears everything on the host's thread, which waits here and serves its queue.
    bool stopped = false;
    const auto tell = [=](int32_t status) { GsDoor::callHost([=] { monitor->status(status); }); };
    tell(ZxGsRenderProgressMonitor::kStarted);
    // The flag is set on the main thread, within the step sent there, and the same thread reads it
    // after takePicture; a plain bool is therefore enough.
    thread->renderSingleShot(m_drawView, pixelsOfPart(part), queue, [&](const LumexRenderedResult& step) {
        return GsGlobals::get().mainThread.load()->send(
            "ray-traced step", [&] { return stopped = GsDrawThread::tellStep(*monitor, step); });
    });
    const bool done = takePicture(image, queue, GsDrawThread::wantsUpsideDown(*monitor));
    // The host hears started, then stopped or failed if either applies, and finished in any case.
    // Stopped wins over failed when both are true.
    if (stopped || !done)
        tell(stopped ? ZxGsRenderProgressMonitor::kStopped : ZxGsRenderProgressMonitor::kFailed);
    tell(ZxGsRenderProgressMonitor::kFinished);
    return done;
}

// In the window

int32_t GsView::beginInteractiveRender(ZxGsRenderProgressMonitor* monitor) {
    // The result is 1 only when the setup of the device failed. Zero stands for a start as well as
    // for a call that was put off or could not begin.
    if (waits(*this, &GsView::beginInteractiveRender, monitor)) // the ray tracer may be at work on a picture
        return 0;
    const GsDoor door;
    GsDrawThread* thread = drawThread();
    if (!thread || !m_device || !m_drawView)
        return 0;
    GsLumexDevice::initialize();
    if (!hasRayTracer())
        return 0;
    bool failed = false;
    thread->customizedLumexDeviceSetup(failed);
    if (failed)
        return 1;
    // The monitor belongs to the device and not to the view, which is why endInteractiveRender
    // clears it only once the device has no active interactive render left.
    m_device->setProgressMonitor(monitor);
    if (!thread->lockRenderingEngine(m_device->drawDevice()))
        return 0;
    m_interactiveRender = true;
    // The worlds are made anew and everything is invalidated before the render begins, so that the
    // next frames fill them from scratch.
    resetDrawView();
    thread->beginInteractiveRender(m_drawView);
    m_startingInteractiveRender = false;
    return 0;
}

void GsView::endInteractiveRender() {
    if (waits(*this, &GsView::endInteractiveRender) || !m_interactiveRender)
        return;
    const GsDoor door;
    GsDrawThread* thread = drawThread();
    if (thread && m_drawView)
        thread->endInteractiveRender(m_drawView);
    m_interactiveRender = false;
    // Engine and monitor go through the device, which other views may use too; they are let go
    // only when none of its interactive renders is active any more.
    if (m_device && !m_device->isInteractiveRenderActive()) {
        if (thread)
            thread->releaseRenderingEngine(m_device->drawDevice());
        m_device->setProgressMonitor(nullptr);
    }
    invalidateMainModels();
}

/// Its worlds are new and empty then.
void GsView::resetDrawView() {
    // Uses the draw thread without a check, so callers must have made sure that there is one, as
    // renderImage and beginInteractiveRender do.
    drawThread()->resetGsDrawView(m_drawView);
    invalidateAllModels();
    invalidateAll();
}

void GsView::invalidateMainModels() {
    for (const auto& entry : m_entries[ZxGsModel::kMain])
        entry->model->invalidate(ZxGsModel::InvalidationHint(3));
}

void GsView::updateLumexWorld() {
    GsDrawThread* thread = drawThread();
    if (!thread || !m_drawView)
        return;
    // The main worlds are marked in either case; a running interactive render is told to take up
    // the change as well.
    thread->invalidate(m_drawView, ZxGsModel::kMain);
    if (m_interactiveRender)
        thread->updateLumexWorld(m_drawView);
}

// Pictures of the window

std::unique_ptr<Imvo::Image> GsView::captureImage(const ZxGsDCPoint& offset, const ZxGsDCRect& rect, bool rowOrder,
                                                  GS::ImageOrientation orientation, bool fromRayTracer) {
    const GsDoor door;
    GsDrawThread* thread = drawThread();
    if (!isVisible() || !m_renderer || m_renderer->rectangle().left > m_renderer->rectangle().right || !thread ||
        !m_device || !m_device->drawDevice() || !m_drawView)
        return nullptr;
    const ZxGsDCRect own = m_renderer->rectangle();
    // An empty rectangle asks for the whole view.
    const ZxGsDCRect size = isEmpty(rect) ? own : withinReach(rect);
    const int32_t width = size.right - size.left + 1, height = size.top - size.bottom + 1;
    std::unique_ptr<Imvo::Image> image = allocateImageBuffer(width, height, !rowOrder);
    if (!image)
        return nullptr;
    const ZxGsDCRect from = withinReach({offset.x, offset.y, offset.x, offset.y});
    const ZxGsDCRect& whole = isEmpty(rect) ? own : m_viewport.rect.value;
    // The offset counts from the lower left corner of the whole. Offset (10, 20) with a size of
    // 100 by 50, in a whole that starts at (200, 100), gives the area from (210, 120) to (309,
    // 169).
    const ZxGsDCRect area =
        moved({from.left, from.bottom, from.left + width - 1, from.bottom + height - 1}, whole.left, whole.bottom);
    if (fromRayTracer && m_interactiveRender) {
        thread->captureLumexPane(m_drawView, *image, pixelsOfPart(area), orientation != GS::kAsIs);
        return image;
    }

    const std::array<int32_t, 2> largest = m_device->largestFrame();
    const int32_t tileWidth = largest[0], tileHeight = largest[1];
    const auto grab = [&](const ZxGsDCRect& tile, Imvo::Image& into) {
        // An offscreen device has to draw the tile before it can be copied, and only the part
        // inside this view is drawn. m_tile is set just for that drawing, and only when the
        // picture needs more than one tile.
        const ZxGsDCRect seen = intersection(tile, own);
        if (m_device->kind() == GsDevice::kOffscreen && !isEmpty(seen) && seen.top > seen.bottom) {
            if (width > tileWidth || height > tileHeight)
                m_tile = seen;
            m_device->drawComplete([&] { drawImmediate(seen); });
            m_tile.reset();
        }
        // Rows count from above. Views may share a number, so this one is named by its address.
        const auto [left, top, right, bottom] = pixelsOfPart(tile);
        thread->getSnapShot(m_device->drawDevice(), into, {left, top, right, bottom},
                            uint64_t(reinterpret_cast<uintptr_t>(m_drawView)), uint64_t(orientation));
    };
    if (width <= tileWidth && height <= tileHeight) {
        grab(area, *image);
        return image;
    }
    // Rounds up, so that a remainder gets a tile of its own: 5000 pixels with tiles of 2048 give
    // 7047 / 2048 = 3 columns, the last of them 904 wide.
    const int32_t columns = (width - 1 + tileWidth) / tileWidth, rows = (height - 1 + tileHeight) / tileHeight;
    for (int32_t i = 0; i < columns * rows; ++i) {
        // Tiles go row by row: with three columns, tile 4 is in column 1 of row 1, both counted
        // from zero.
        const int32_t x = i % columns * tileWidth, y = i / columns * tileHeight;
        const ZxGsDCRect tile{area.left + x, area.bottom + y, std::min(area.left + x + tileWidth - 1, area.right),
                              std::min(area.bottom + y + tileHeight - 1, area.top)};
        const int32_t tileRows = tile.top - tile.bottom + 1;
        std::unique_ptr<Imvo::Image> part = allocateImageBuffer(tile.right - tile.left + 1, tileRows, !rowOrder);
        if (!part)
            break;
        // For a height of 3000 and tiles of 2048, the lowest tile goes to row 3000 - 0 - 2048 =
        // 952 of an upright image and the one above it, 952 rows high, to row 0.
        grab(tile, *part);
        // The tiles count from below, the rows of an image from above, unless it stands on its head.
        image->paste(*part, x, orientation == GS::kAsIs ? height - y - tileRows : y);
    }
    return image;
}
