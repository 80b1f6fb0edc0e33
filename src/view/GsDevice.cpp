/*
 * Joins the views shown in one window or offscreen picture to the draw device that the draw thread
 * works on. It keeps the list of views, the palettes and the line weights, and passes changes on
 * to the draw thread if there is one. Calls that change the list or the size offer themselves to
 * waits() first and return when it answers true. update() lets the views draw and then asks for
 * one redraw. A view leaves through unlink(), which ends its render and its jobs before the two
 * let go of each other.
 */
#include "view/GsDevice.h"

#include "common/GsChangeCounter.h"
#include "common/GsGlobals.h"
#include "common/assertMainThread.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "frame/GsImageBuffers.h"
#include "host/Spanlet.h"
#include "host/ZxCmEntityColor.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxGiLineAttrUtils.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "imaging/Image.h"
#include "model/GsModel.h"
#include "model/regeneration/GsMainThread.h"
#include "older/KV_Rendition.h"
#include "render/device/AVirtualDevice.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "scene/GsChangePacketCollector.h"
#include "view/GsRenderer.h"
#include "view/GsView.h"
#include "windows/DeviceContext.h"
#include "windows/Window.h"

#include <algorithm>
#include <thread>

namespace {
/// Between the host's 0xAABBGGRR and the system's 0xAARRGGBB.
constexpr uint32_t swapRedAndBlue(uint32_t color) {
    // The swap is its own inverse, so one function serves both directions: 0xFF112233 becomes
    // 0xFF332211 and back again.
    return (color & 0xFF00FF00) | (color & 0xFF) << 16 | (color >> 16 & 0xFF);
}

constexpr KV_RGB32 kOpaqueBlack{0, 0, 0, 255};

/// Set in a colour word whose low byte is a palette index.
constexpr uint32_t kPaletteIndexBit = 0x02000000;

ZxDbGlobals& hostGlobals() {
    // Without host services, or without globals in them, the defaults stand in, so callers always
    // have an object to work with.
    ZxDbHostApplicationServices* services = zxdbHostApplicationServices();
    return services && services->globals() ? *services->globals() : ZxDbGlobals::defaults();
}

/// After a change of how the device draws.
void showAnew(const std::vector<GsView*>& views) {
    for (GsView* view : views)
        if (view->renderer()) {
            view->invalidateAll();
            view->setInvalid(true);
        }
}
} // namespace

GsDrawThread* GsDevice::drawThread() { return GsGlobals::get().drawThread; }

GsDevice::GsDevice(HWND window, uint32_t kind)
    : GsDeviceState(kind), GsHostMade(this),
      m_ownWindow(window ? nullptr : std::make_unique<windows::Window>(256, 256)),
      m_window(window ? window : m_ownWindow.get()) {
    m_drawDevice = new GsDrawDevice(m_window, kind);
    if (!GsGlobals::get().virtualDevice)
        return; // nothing can be drawn; the kernel refuses such a device
    const KV_RGB32 background = KV_RGB32::from_word(m_backgroundColor);
    if (GsDrawThread* thread = drawThread())
        thread->setBackgroundColor(m_drawDevice, float(background.red) / 255, float(background.green) / 255,
                                   float(background.blue) / 255);
    // Only a screen device takes its size from the window and has a default view; other kinds get
    // their size through onSize().
    if (m_kind == kScreen) {
        m_maxX = m_window->clientWidth() - 1;
        m_maxY = m_window->clientHeight() - 1;
        m_defaultView = std::make_unique<GsView>();
        m_defaultView->setViewport({0, 0, 0, 0});
        add(m_defaultView.get());
    }
    std::ranges::transform(ZxCmEntityColor::palette, m_logicalColors.begin(),
                           [](uint32_t color) { return 0xFF000000 | color; });
    postLogicalPalette();
    updateLineWeights();
}

GsDevice::~GsDevice() {
    for (GsView* view : m_views)
        if (view->drawView())
            view->drawView()->abandonPictures(); // all that follows waits for the draw thread
    // The default view is owned here and needs more than unlink(): its draw view has to be erased
    // as well.
    releaseDefaultView();
    // unlink() takes the view off the list, which is what ends this loop.
    while (!m_views.empty())
        unlink(*m_views.back()); // theirs is the host; they must not look for this device any more
    // The jobs that unlink() posted hold the draw device as a bare pointer, so its deletion is
    // handed to the draw thread rather than done here.
    if (GsDrawThread* thread = drawThread())
        thread->deleteDevice(m_drawDevice);
    else
        delete m_drawDevice;
}

ZxGsGraphicsKernel* GsDevice::graphicsKernel() const { return GsGlobals::get().kernel; }

// Views

void GsDevice::waitForJobs(GsView& view) {
    // Requests of the main thread are served during the wait instead of blocking it. There is no
    // time limit: the loop ends only when the view has no job left.
    while (view.jobsInFlight() > 0) {
        view.redrawThroughBridge();
        GsMainThread::runRequests(10);
        std::this_thread::yield();
    }
}

void GsDevice::unlink(GsView& view) {
    if (view.drawView())
        view.drawView()->abandonPictures();
    // The render is ended and the jobs are waited for while the view still has its device; only
    // then is it taken off the list and its pointer cleared.
    view.endInteractiveRender();
    waitForJobs(view);
    std::erase(m_views, &view);
    view.setDevice(nullptr);
    // The view keeps its draw view, which leaves the window now and comes back with it.
    if (GsDrawThread* thread = drawThread(); thread && view.drawView())
        thread->post("removeView", [device = m_drawDevice, drawView = view.drawView()] {
            // The job captures the two pointers and not this, so it does not depend on the
            // GsDevice still being there when it runs.
            device->removeView(drawView);
            drawView->setDevice(nullptr);
            drawView->releaseDeviceResources();
        });
}

bool GsDevice::add(ZxGsView* hostView) {
    if (!hostView)
        return false;
    auto* view = static_cast<GsView*>(hostView);
    // Recorded before the call can be put off, so that the view's wish is known in the meantime.
    view->setWantedDevice(this);
    // Either the device or the view may put the call off. The host gets true then as well, so true
    // does not mean that the view is on the list already.
    if (waits(*this, &GsDevice::add, hostView) || view->waits(*this, &GsDevice::add, hostView))
        return true;
    const GsDoor door;
    if (view->gsDevice())
        view->gsDevice()->erase(view); // a view is shown in one place only
    // An empty device forgets its palette, so that the next establishPalette() works it out again
    // instead of returning at once.
    if (m_views.empty())
        m_paletteEstablished = false;
    m_views.push_back(view);
    view->setDevice(this);
    if (GsDrawThread* thread = drawThread()) {
        // A view that was shown before has kept its draw view through unlink(), and that one is
        // used again; only a new view has one made.
        const bool comesBack = view->drawView() != nullptr;
        if (!comesBack)
            view->setDrawView(new GsDrawView(view, m_drawDevice, int32_t(view->viewport().clientInfo.viewKind),
                                             view->isVisible(), view->isInteractive()));
        thread->setTransparency(view->drawView(), view->isTransparent());
        thread->addView(m_drawDevice, view->drawView());
        for (const auto& entry : view->entries(ZxGsModel::kSprite)) // it may have had previews before
            thread->createSpriteSubWorld(view->drawView(), entry->model.get(), entry->model->orderValue());
        if (comesBack)
            view->invalidateAllModels(); // its worlds are new and empty
    }
    return true;
}

bool GsDevice::erase(ZxGsView* hostView) {
    if (!hostView)
        return false;
    auto* view = static_cast<GsView*>(hostView);
    // A view whose device() is another one keeps the wish it has recorded.
    if (view->device() == this)
        view->setWantedDevice(nullptr);
    if (waits(*this, &GsDevice::erase, hostView))
        return true;
    const GsDoor door;
    // A view that is not on the list is left alone, and the answer is still true; only null gives
    // false.
    if (std::ranges::find(m_views, view) != m_views.end())
        unlink(*view);
    return true;
}

void GsDevice::eraseAll() {
    GsView::leaveDevice(this);
    if (m_defaultView)
        m_defaultView->setWantedDevice(this); // it stays, and paints the empty window
    if (waits(*this, &GsDevice::eraseAll))
        return;
    const GsDoor door;
    // Searched from the start after each view, because unlink() erases from m_views and so
    // invalidates the iterator.
    const auto find = [this] {
        return std::ranges::find_if(m_views, [this](const GsView* view) { return view != m_defaultView.get(); });
    };
    for (auto found = find(); found != m_views.end(); found = find()) {
        // Taken from the iterator now, since the view is needed once more after unlink().
        GsView& view = **found;
        unlink(view);
        view.discardViewActions();
    }
}

void GsDevice::releaseDefaultView() {
    if (!m_defaultView)
        return;
    m_defaultView->packets().setAutoRedraw(false);
    m_defaultView->flushChangePackets();
    erase(m_defaultView.get());
    m_defaultView->eraseAll();
    // The draw view outlives its host view: it is cut off from it before reset() destroys that
    // one, and erased afterwards. The pointer is fetched here because m_defaultView is null by
    // then.
    GsDrawView* drawView = m_defaultView->drawView();
    GsDrawThread* thread = drawThread();
    if (drawView && thread)
        thread->unlinkHostView(drawView);
    m_defaultView.reset();
    if (drawView && thread)
        thread->eraseDrawView(drawView);
}

// The default view is handed out only when another view is there too; with one view or none the
// answer is null.
ZxGsView* GsDevice::defaultView() const { return m_views.size() >= 2 ? m_defaultView.get() : nullptr; }

std::unique_ptr<GsRenderer> GsDevice::createViewRenderer(GsView& view, const ZxGsDCRect& rect) {
    const ZxGsDCRect area{0, 0, std::max(m_maxX, 0), std::max(m_maxY, 0)};
    // The rectangle must share at least one pixel with the device. On a device 100 wide m_maxX is
    // 99, so a left edge of 99 can still pass, while 100 gives null.
    if (std::max(rect.left, 0) > std::min(rect.right, area.right) ||
        std::max(rect.bottom, 0) > std::min(rect.top, area.top))
        return nullptr;
    auto renderer = std::make_unique<GsRenderer>(rect, area, m_kind);
    renderer->setView(&view);
    return renderer;
}

// Invalidation and frames

void GsDevice::invalidateRect(const ZxGsDCRect& rect, ZxGsModel::RenderType renderType) {
    for (GsView* view : m_views) {
        // Only the view learns the rectangle; the draw thread is told no more than the render
        // type.
        view->invalidateRect(rect);
        if (GsDrawThread* thread = drawThread(); thread && view->drawView())
            thread->invalidate(view->drawView(), renderType);
    }
}

void GsDevice::invalidateAll(ZxGsModel::RenderType renderType) {
    for (GsView* view : m_views) {
        view->invalidate();
        view->markPlotStylesDirty();
        if (GsDrawThread* thread = drawThread(); thread && view->drawView())
            thread->invalidate(view->drawView(), renderType);
    }
}

void GsDevice::invalidateCaches(ZxGsModel::InvalidationHint hint, ZxGsModel::RenderType renderType) {
    for (GsView* view : m_views) {
        view->invalidateModelCaches(hint, nullptr);
        if (GsDrawThread* thread = drawThread(); thread && view->drawView())
            thread->invalidate(view->drawView(), renderType);
    }
}

bool GsDevice::isValid() const {
    // Holds for an empty list too, so a device without views is valid.
    return std::ranges::all_of(m_views, [](const GsView* view) { return view->isValid(); });
}

void GsDevice::update(ZxGsDCRect* updateRect, bool asynchronous) {
    assertMainThread();
    const GsDoor door;
    // Views of an offscreen device are not drawn here but in getSnapShot(), when a picture is
    // asked for.
    if (m_views.empty() || m_kind == kOffscreen || m_updateSuspended)
        return;
    // While entities are regenerated, one picture of them all is worth more than one of each, and than one without
    // them.
    const bool canWait = asynchronous && std::ranges::all_of(m_views, &GsView::hasOnlyNewContent);
    // With nothing changed, something half regenerated and no progress due, there is no news to
    // show, and not even the views are walked.
    if (canWait && std::ranges::all_of(m_views, &GsView::isUnchanged) &&
        std::ranges::any_of(m_views, &GsView::isHalfRegenerated) && !m_drawDevice->isProgressDue())
        return;
    // An asynchronous update takes what is ready now; a synchronous one goes on until the
    // regenerations it waits for are in the picture.
    if (asynchronous)
        updateViews(updateRect);
    else
        drawComplete([&] { updateViews(updateRect); });
    if (canWait && std::ranges::any_of(m_views, &GsView::isWaitingForJobs)) {
        // Only the first of several frames put off in a row begins the progress; the later ones
        // just ask whether it is due.
        if (!std::exchange(m_isPutOff, true))
            m_drawDevice->beginProgress();
        if (!m_drawDevice->isProgressDue())
            return;
    }
    // A frame goes out now, so the next one that is put off begins its progress afresh.
    m_isPutOff = false;
    if (GsDrawThread* thread = drawThread())
        thread->redraw(m_drawDevice, asynchronous);
}

// Tells whether a frame that update() has held back should go out by now; false when none is held
// back.
bool GsDevice::isPictureDue() const { return m_isPutOff && m_drawDevice->isProgressDue(); }

void GsDevice::drawComplete(const std::function<void()>& draw) {
    // Read before the first draw, so that a break during that draw already ends the loop below.
    const uint64_t breaks = GsGlobals::get().breaks();
    // A nested call finds the flag set, draws once and leaves. Waiting and clearing the flag are
    // up to the outermost call.
    const bool isInner = std::exchange(m_updating, true);
    draw();
    if (isInner)
        return; // asked for by what is waited for
    GsMainThread* thread = GsGlobals::get().mainThread;
    // What regenerated entities have recorded may hold others that come up only now. A view that draws nothing asks for
    // nothing new, and so keeps nobody waiting.
    const auto isWaiting = [&] { return std::ranges::any_of(m_views, &GsView::isWaitingForJobs); };
    // Another round needs a yes from finishRegenerations(), progress in at least one view and no
    // break since the start. count_if() asks every view, where any_of() would stop at the first
    // and leave takeProgress() uncalled on the others.
    while (thread && thread->finishRegenerations(isWaiting) &&
           std::ranges::count_if(m_views, &GsView::takeProgress) > 0 && GsGlobals::get().breaks() == breaks)
        collectResults(draw);
    m_updating = false;
}

void GsDevice::collectResults(const std::function<void()>& draw) {
    // The flag is on only for the length of this draw, which picks up what the regenerations have
    // produced.
    for (GsView* view : m_views)
        view->setCollecting(true);
    draw();
    for (GsView* view : m_views)
        view->setCollecting(false);
}

void GsDevice::updateViews(ZxGsDCRect* updateRect) {
    ZxDbGlobals& host = hostGlobals();
    ZxGsHostViewport* const viewport = host.currentViewport();
    const std::vector<GsView*> views = m_views; // the host may add and erase while its entities draw
    for (GsView* view : views) {
        // An earlier view's drawing may have erased this one, so its address is looked up in the
        // live list before the view is touched.
        if (std::ranges::find(m_views, view) == m_views.end())
            continue;
        ZxGsHostViewport* own = view->clientViewInfo()->hostViewport;
        // The host's current viewport follows the view being drawn; the one found at the start is
        // put back after the loop.
        if (own && own != host.currentViewport())
            host.SetCurrentViewportWorker(own);
        view->updateOnDevice(updateRect);
    }
    if (host.currentViewport() != viewport)
        host.SetCurrentViewportWorker(viewport);
}

void GsDevice::onSize(int32_t width, int32_t height) {
    // m_maxX and m_maxY name the last pixel, so the size is one more: 799 means 800 wide.
    const int32_t oldWidth = m_maxX + 1, oldHeight = m_maxY + 1;
    // A minimised window has no size, and shows nothing until it has one again.
    if ((width == oldWidth && height == oldHeight) || width < 1 || height < 1)
        return;
    if (waits(*this, &GsDevice::onSize, width, height))
        return;
    const GsDoor door;
    m_maxX = width - 1;
    m_maxY = height - 1;
    // Going from 800 to 1200 wide gives an sx of 1.5. A device that had no size yet counts as 1
    // wide, which avoids a division by zero.
    const float sx = float(width) / float(std::max(oldWidth, 1)), sy = float(height) / float(std::max(oldHeight, 1));
    for (GsView* view : m_views) {
        updateViewDeviceRect(*view, width, height);
        if (m_kind == kOffscreen && sx > 0 && sy > 0)
            view->viewport().scaleClipRegion(sx, sy);
        view->invalidateAll();
    }
    if (GsDrawThread* thread = drawThread())
        thread->setDeviceSize(m_drawDevice, width, height);
    // With a mode of 0 or less the share in updateLineWeights() is 1 at any size, so only a
    // positive mode makes line weights depend on the size.
    if (m_lineWeights.mode > 0)
        updateLineWeights();
}

/// Where a sheet is empty, what lies below it shows.
static void layOver(Imvo::Image& below, const Imvo::Image& sheet, int32_t x, int32_t y) {
    constexpr uint32_t kAlpha = 0xFF000000;
    // Only columns that fall on the picture below are copied. With x at -10, a sheet 100 wide and
    // a picture 50 wide, i runs from 10 to 59 and lands on columns 0 to 49.
    const int32_t first = std::max(0, -x), last = std::min(sheet.width(), below.width() - x);
    for (int32_t row = std::max(0, -y); row < std::min(sheet.height(), below.height() - y); ++row) {
        // The row offset is worked out in 64 bits, as rows times bytes may exceed 32 bits in a
        // large picture.
        const auto* from = reinterpret_cast<const uint32_t*>(sheet.pixelData() + int64_t(row) * sheet.bytesPerRow());
        auto* to = reinterpret_cast<uint32_t*>(below.pixelData() + int64_t(row + y) * below.bytesPerRow()) + x;
        // A pixel with any alpha at all replaces the one below; nothing is blended.
        for (int32_t i = first; i < last; ++i)
            if (from[i] & kAlpha)
                to[i] = from[i];
    }
}

/// Larger pictures are made of several.
std::array<int32_t, 2> GsDevice::largestFrame() const {
    if (!GsGlobals::get().virtualDevice)
        return {4000, 2000};
    // Half the capability each way and at least 1: the fallback of 1024 by 1024 gives frames of
    // 512 by 512.
    const auto [width, height] = capability();
    return {std::max(width / 2, 1), std::max(height / 2, 1)};
}

std::unique_ptr<Imvo::Image> GsDevice::getSnapShot(const ZxGsDCPoint& from, const ZxGsDCRect& wanted, uint32_t format,
                                                   uint64_t argument) {
    assertMainThread();
    const GsDoor door;
    GsDrawThread* thread = drawThread();
    if (!thread)
        return nullptr;
    const ZxGsDCRect rect = withinReach(wanted), origin = withinReach({from.x, from.y, from.x, from.y});
    // A left edge beyond the right one asks for the whole device.
    const bool whole = rect.left > rect.right;
    auto image = allocateImageBuffer(whole ? width() : rect.right - rect.left,
                                     whole ? height() : rect.top - rect.bottom, format != 0);
    if (!image)
        return nullptr;
    const ZxGsDCRect region = moved({0, 0, m_maxX, m_maxY}, origin.left, origin.bottom);
    const KV_RGB32 background = KV_RGB32::from_word(m_backgroundColor);
    // Filled first, because a view need not cover the whole picture and layOver() leaves out empty
    // pixels.
    fillImageWithColor(image.get(), background.red, background.green, background.blue, background.alpha);
    const auto [mostColumns, mostRows] = largestFrame();
    // A picture beyond largestFrame() is not taken in one go: each view is captured by itself and
    // laid in at its place.
    if (m_kind == kOffscreen && (width() > mostColumns || height() > mostRows)) {
        // A copy of the list, because the host may add or erase views while its entities draw.
        for (GsView* view : std::vector(m_views))
            if (const std::unique_ptr<Imvo::Image> picture =
                    view->captureImage({}, {}, format == 0, GS::ImageOrientation(argument), false)) {
                const ZxGsDCRect& own = view->renderer()->rectangle();
                // Rectangles count rows from the bottom, so this is the number of rows above the
                // view: with m_maxY 999, own.top 899 and no offset it is 100. In the other
                // orientation, an image 1000 high with a picture 400 high puts its first row at
                // 1000 - 100 - 400 = 500.
                const int32_t top = m_maxY - own.top - origin.bottom;
                layOver(*image, *picture, own.left - origin.left,
                        argument == GS::kAsIs ? top : image->height() - top - picture->height());
            }
    } else {
        // update() passes over offscreen devices, so their views are brought up to date here
        // before the draw thread takes the picture.
        if (m_kind == kOffscreen)
            drawComplete([&] {
                for (GsView* view : std::vector(m_views)) {
                    if (!view->renderer())
                        continue;
                    const ZxGsDCRect& own = view->renderer()->rectangle();
                    if (own.left <= own.right && own.top > own.bottom)
                        view->drawImmediate(own);
                }
            });
        thread->getSnapShot(m_drawDevice, *image, region, 1, argument);
    }
    KV_Renderer_Data* overlay = frameBufferRenderer.object();
    if (renderInto2DFrameBuffer && overlay && overlay->frame_buffer_callback && image->pixelData()) {
        // The overlay comes last and goes straight into the finished pixels, on top of all the
        // views.
        KV_Rendition rendition(frameBufferRenderer);
        GsDoor::callHost([&] {
            overlay->frame_buffer_callback(overlay->frame_buffer_context, rendition, {0, double(image->height()), 0},
                                           image->pixelData());
        });
    }
    return image;
}

std::array<int32_t, 2> GsDevice::capability() const {
    // Stands when there is no virtual device or it has no capabilities to report.
    std::array<int32_t, 2> size{1024, 1024};
    if (VYR::Devices::AVirtualDevice* device = GsGlobals::get().virtualDevice; device && device->Caps())
        device->Caps()->LargestSize(3, size[0], size[1]);
    return size;
}

// Ray-traced rendering

void GsDevice::setDesiredFrameRate(float rate) {
    if (GsDrawThread* thread = drawThread())
        thread->setDesiredFrameRate(m_drawDevice, rate);
}

void GsDevice::pauseInteractiveRender() {
    if (waits(*this, &GsDevice::pauseInteractiveRender))
        return;
    if (GsDrawThread* thread = drawThread())
        thread->pauseInteractiveRender(m_drawDevice);
}

void GsDevice::resumeInteractiveRender() {
    if (waits(*this, &GsDevice::resumeInteractiveRender))
        return;
    if (GsDrawThread* thread = drawThread())
        thread->resumeInteractiveRender(m_drawDevice);
}

void GsDevice::checkRenderingProgress() {
    if (waits(*this, &GsDevice::checkRenderingProgress))
        return;
    if (GsDrawThread* thread = drawThread())
        thread->checkRenderingProgress(m_drawDevice);
}

int32_t GsDevice::beginInteractiveRender(ZxGsRenderProgressMonitor* monitor) {
    if (waits(*this, &GsDevice::beginInteractiveRender, monitor))
        return 0;
    const GsDoor door;
    // Kept until endInteractiveRender() clears it.
    m_monitor = monitor;
    // any_of() stops at the first view that answers 1, so the views after it are not asked to
    // begin. The result is 1 or 0, never a count.
    return std::ranges::any_of(m_views, [=](GsView* view) { return view->beginInteractiveRender(monitor) == 1; });
}

void GsDevice::endInteractiveRender() {
    if (waits(*this, &GsDevice::endInteractiveRender))
        return;
    const GsDoor door;
    // Ended on every view, since it is not recorded which of them began.
    for (GsView* view : m_views)
        view->endInteractiveRender();
    m_monitor = nullptr;
}

bool GsDevice::isInteractiveRenderActive() const {
    return std::ranges::any_of(m_views, [](const GsView* view) { return view->isInteractiveRenderRunning(); });
}

// Text and line weights

void GsDevice::setFontKerningDisplay(bool on) {
    // Each call takes a new stamp, even one that repeats the value, and has all views with a
    // renderer drawn anew.
    m_fontKerning = {on, GsChangeCounter::next()};
    if (GsDrawThread* thread = drawThread())
        thread->setFontKerningDisplay(m_drawDevice, on);
    showAnew(m_views);
}

// Like the next three setters this only stores its value; updateLineWeights() finds out whether
// anything drawn is affected.
void GsDevice::setLineWeightDisplay(bool on) {
    m_lineWeights.display = on;
    updateLineWeights();
}

void GsDevice::setPixelLineWeights(bool on) {
    m_lineWeights.inPixels = on;
    updateLineWeights();
}

void GsDevice::setLineWeightScale(double scale) {
    m_lineWeights.scale = scale;
    updateLineWeights();
}

void GsDevice::setLineWeightMode(int32_t mode) {
    m_lineWeights.mode = mode;
    updateLineWeights();
}

void GsDevice::updateLineWeights() {
    static constexpr std::array<float, 24> kPixels = {1, 1, 1, 1, 1, 1,  1,  1,  3,  3,  4,  5,
                                                      5, 6, 7, 8, 9, 10, 10, 12, 13, 14, 15, 15};
    static constexpr std::array<float, 24> kMillimetres = {0,    0.05, 0.09, 0.13, 0.15, 0.18, 0.20, 0.25,
                                                           0.30, 0.35, 0.40, 0.50, 0.53, 0.60, 0.70, 0.80,
                                                           0.90, 1.00, 1.06, 1.20, 1.40, 1.58, 2.00, 2.11};
    const Spanlet::Config& config = *Spanlet::global()->config();
    const std::array<float, 24> former = m_lineWeightTable;
    // With the display off every weight is drawn with a width of 1, whatever the scale.
    if (!m_lineWeights.display) {
        m_lineWeightTable.fill(1);
    } else {
        // Each table has a scale of its own: the pixel widths take the one from the configuration,
        // the millimetres the one set on the device. With a device scale of 4, entry 7 of the
        // millimetres becomes 0.25 * 4 = 1.
        const double scale = m_lineWeights.inPixels ? double(config.pixelLineWeightScale) : m_lineWeights.scale;
        std::ranges::transform(m_lineWeights.inPixels ? kPixels : kMillimetres, m_lineWeightTable.begin(),
                               [=](float weight) { return float(scale * weight); });
    }
    const double pixels = (double(m_maxX) + 1) * (double(m_maxY) + 1);
    // Devices with fewer pixels than the mode get a share below 1: 800 by 600 is 480000 pixels,
    // which for a mode of 960000 gives 0.5.
    const double share = pixels < m_lineWeights.mode ? pixels / m_lineWeights.mode : 1.0;
    // Drawing everything anew is costly, so it takes a real difference in the table, the current
    // weight or the share. The last two are stored only after this comparison, which would
    // otherwise never see them change.
    if (m_lineWeightTable != former || m_lineWeights.current != config.currentLineWeight ||
        m_lineWeights.share != share) {
        m_lineWeights.stamp = GsChangeCounter::next();
        releaseStyleGraphs();
        showAnew(m_views);
    }
    m_lineWeights.current = config.currentLineWeight;
    m_lineWeights.share = share;
    // Told in any case, because the mode or the display flag can change without altering the table
    // or the share.
    if (GsDrawThread* thread = drawThread())
        thread->syncLineWeightSettings(m_drawDevice, m_lineWeightTable, m_lineWeights.mode, m_lineWeights.display,
                                       ZxGiLineAttrUtils::zxgiLineWeightToIndex(config.currentLineWeight) - 1);
}

// Colours

bool GsDevice::setBackgroundColor(uint32_t abgr) {
    const uint32_t color = swapRedAndBlue(abgr);
    if (color == m_backgroundColor)
        return true;
    m_backgroundColor = color;
    // The palettes depend on the background: it gives its colour to entry 0 on a palette display,
    // and its closest index is looked up.
    refreshViewPalettes();
    // Here the parts come from the argument, which has red in its low byte, and not from the
    // swapped colour.
    if (GsDrawThread* thread = drawThread())
        thread->setBackgroundColor(m_drawDevice, float(abgr & 255) / 255, float(abgr >> 8 & 255) / 255,
                                   float(abgr >> 16 & 255) / 255);
    return true;
}

uint32_t GsDevice::getBackgroundColor() const { return swapRedAndBlue(m_backgroundColor); }

void GsDevice::setLogicalPalette(const uint32_t* colors, int32_t count) {
    const auto former = m_logicalColors;
    // A null pointer counts as no colours, and anything beyond 256 is cut off.
    m_logicalColors = GsAttributeCache::get().colorPalette(colors, colors ? std::clamp(count, 0, 256) : 0)->colors;
    postLogicalPalette();
    refreshViewPalettes();
    // The palettes are refreshed in any case, but the models are drawn again only if a colour
    // really differs.
    if (m_logicalColors != former)
        for (GsView* view : m_views)
            view->invalidateAllModels(); // what was drawn has the former colours in it
}

void GsDevice::postLogicalPalette() {
    if (GsDrawThread* thread = drawThread())
        thread->setLogicalPalette(m_drawDevice,
                                  GsColorPalette(m_logicalColors.data(), int32_t(m_logicalColors.size())));
}

void GsDevice::setPhysicalPalette(const uint8_t (*entries)[4], int32_t count) {
    m_palette = {};
    m_paletteDisplay = true;
    count = entries ? std::clamp(count, 0, 256) : 0;
    // Entries beyond the given count become opaque black: with 16 colours, 16 to 255 are black.
    for (int32_t i = 0; i < 256; ++i)
        m_palette.set_entry(i, i < count ? KV_RGB32{entries[i][0], entries[i][1], entries[i][2], 255} : kOpaqueBlack);
    // An offscreen device keeps this palette in establishPalette(), whereas for an open window it
    // is worked out again there.
    m_paletteOption = KV_Option_Value(m_palette);
    refreshViewPalettes();
}

void GsDevice::onDisplayDepthChange(int32_t bitsPerPixel) {
    if (m_paletteDisplay == (bitsPerPixel == 8))
        return;
    // m_paletteDisplay is not set here: for an open window establishPalette() reads it from the
    // device context during this refresh.
    refreshViewPalettes();
    if (!m_views.empty())
        updateAsynchronously(nullptr);
}

void GsDevice::refreshViewPalettes() {
    m_paletteEstablished = false;
    for (GsView* view : m_views) {
        KV_Renderer_Data* renderer = view->renderer() ? view->renderer()->device().rendererData() : nullptr;
        if (!renderer)
            continue;
        const KV_Renderer hold(renderer);
        // The first renderer met works out the palette that all share; for the others this returns
        // at once, and they are just given the result.
        establishPalette(*renderer);
        renderer->set_option(L"Palette", m_paletteOption);
        renderer->establish();
        view->invalidateAll();
    }
}

void GsDevice::establishPalette(KV_Renderer_Data& renderer) {
    if (m_paletteEstablished)
        return;
    if (m_kind == kOffscreen) {
        if (m_paletteDisplay) {
            renderer.set_option(L"Color System", KV_Option_Value(0));
            renderer.establish();
            mapLogicalColors();
        } else {
            fillPaletteFromTable();
        }
    } else if (windows::Window::isOpen(m_window)) {
        const windows::DeviceContext& context = *m_window->deviceContext();
        // Either sign is enough: a context that has a palette, or a depth of 8 bits.
        m_paletteDisplay = context.hasPalette() || context.bitsPerPixel() == 8;
        m_palette = {};
        // An empty palette goes in first, so that what fillPaletteDisplay() reads back shows which
        // entries the driver holds.
        m_paletteOption = KV_Option_Value(m_palette);
        renderer.set_option(L"Palette", m_paletteOption);
        renderer.establish(); // the driver may take entries for itself
        if (m_paletteDisplay)
            fillPaletteDisplay(renderer);
        else
            fillPaletteFromTable();
        renderer.set_option(L"Palette", m_paletteOption);
        renderer.establish();
        postLogicalPalette();
    }
    // Looked up only now, as the index has to refer to the palette as finally filled.
    m_backgroundIndex = m_palette.closest_match(KV_RGB32::from_word(m_backgroundColor), true);
    m_paletteEstablished = true;
}

void GsDevice::fillPaletteDisplay(KV_Renderer_Data& renderer) {
    m_palette = renderer.get_option(L"Palette").palette();
    // Entries with a use count are taken already and keep their colour.
    const auto setUnused = [this](int index, KV_RGB32 color) {
        if (m_palette.entry(index).use_count == 0)
            m_palette.set_entry(index, color);
    };
    setUnused(0, KV_RGB32::from_word(m_backgroundColor));
    for (int i = 1; i < 10; ++i)
        setUnused(i, kOpaqueBlack);
    KV_Color_Cube cube(2, 2, 2, 1.0);
    cube.resize(6, 6, 6);
    cube.validate();
    // The cube follows the ten entries above: 6 by 6 by 6 makes 216 colours, entries 10 to 225.
    cube.first_index = 10;
    cube.install(m_palette);
    // What the cube leaves free before the last ten entries is a ramp of greys.
    const int greys = 236 - cube.size();
    // A cube of 216 leaves 20 greys, entries 226 to 245: level 0 at k 0, 13 at k 1 and 255 at k
    // 19. A single grey would divide by zero, so its level is fixed at 0.
    for (int k = 0; k < greys; ++k) {
        const auto level = uint8_t(greys > 1 ? k * 255 / (greys - 1) : 0);
        m_palette.set_entry(226 + k, {level, level, level, 255});
    }
    for (int i = 246; i < 256; ++i)
        setUnused(i, kOpaqueBlack);
    m_paletteOption = KV_Option_Value(m_palette);
    mapLogicalColors();
}

void GsDevice::fillPaletteFromTable() {
    for (int i = 0; i < 256; ++i)
        m_palette.set_entry(i, KV_RGB32::from_word(m_logicalColors[i]));
    // Made again after the entries change, since the renderers are handed this option and not
    // m_palette itself.
    m_paletteOption = KV_Option_Value(m_palette);
}

void GsDevice::mapLogicalColors() {
    std::ranges::transform(m_logicalColors, m_colorMap.begin(), [this](uint32_t color) {
        return uint8_t(color & kPaletteIndexBit ? color & 0xFF
                                                : m_palette.closest_match(KV_RGB32::from_word(color), false));
    });
}
