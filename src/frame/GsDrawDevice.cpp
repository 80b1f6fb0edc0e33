/*
 * Draws the views of one window into targets borrowed from the device's cache, and presents or
 * copies the result. redraw measures the time and catches a lack of memory, drawFrame puts
 * beginFrame and endFrame around the drawing, and drawViews goes through the list from the lowest
 * view to the topmost. A fade is played within a single frame: the passes repeat until its time is
 * over, while the lowest view leaves the fading one's place free. The list holds plain pointers,
 * and drawing may change it, so loops run over copies and look up whether a view is still there.
 */
#include "frame/GsDrawDevice.h"

#include "common/GsColorPalette.h"
#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "frame/GsDrawView.h"
#include "frame/GsFadeSettings.h"
#include "frame/GsImageBuffers.h"
#include "frame/GsVirtualDevice.h"
#include "frame/panes/GsPaneSet.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "windows/Window.h"
#include "worlds/GsRecordKey.h"

#include <algorithm>
#include <chrono>
#include <cmath>

using namespace VYR::Devices;

namespace {

// Null while there is no device. beginFrame turns that case away before anything of the frame uses
// it.
AVirtualDevice* virtualDevice() { return GsGlobals::get().virtualDevice; }

constexpr double kLeastPause = 0.25; // between pictures of progress, in seconds

// A steady clock, so that changing the system time neither stretches a fade nor holds back
// progress.
double now() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

/// The state of that name, made and kept when the device has none yet.
template <typename State, typename Fill>
State* cachedState(AVirtualDevice& device, const VYR::Objects::UString* name, Fill&& fill) {
    // A state that is found comes back without a call of fill. So a name has to stand for one
    // type, which the cast doesn't check, and for one set of values.
    RenderStateCache& cache = *device.Caches()->RenderStates();
    if (auto* state = static_cast<State*>(cache.Find(name)))
        return state;
    AutoPtr<State> state = new State(&device);
    state->Name(name);
    fill(*state.Get());
    // Added after it is filled. The local pointer lets go on return, so the caller's plain one
    // relies on the cache's hold.
    cache.Add(state.Get());
    return state.Get();
}

} // namespace

GsDrawDevice::GsDrawDevice(HWND window, uint32_t kind) : m_window(window), m_kind(kind) {
    ensureVirtualDevice(window);
    if (window)
        setSize(window->clientWidth(), window->clientHeight());
}

// Clearing the list also ends a fade and takes this device from its views, so none of them keeps a
// pointer to it.
GsDrawDevice::~GsDrawDevice() {
    endFrame();
    clearViewList();
}

// Formats and size limits depend on the device, so the next beginFrame asks for them again.
void GsDrawDevice::deviceChanged() {
    endFrame();
    m_formatsPending = true;
}

void GsDrawDevice::setSize(int32_t width, int32_t height) {
    m_width = width;
    m_height = height;
    // Widened before the multiplication, as the product of two large sides may not fit 32 bits.
    lineWeights.devicePixels = int64_t(width) * height;
    for (GsDrawView* view : m_views)
        view->deviceResized();
}

// 1 means no multisampling; 0 and negative numbers become that too.
void GsDrawDevice::setMultisample(int32_t samples) { m_multisample = std::clamp(samples, 1, 16); }

void GsDrawDevice::setLogicalPalette(const GsColorPalette& palette) {
    // The highest byte doesn't count in the comparison: 0xFF102030 and 0x00102030 are the same
    // colour.
    constexpr uint32_t kColorBytes = 0x00FFFFFF;
    const int32_t count = std::clamp(palette.count, 0, 256);
    if (count == m_paletteCount && std::equal(palette.colors.begin(), palette.colors.begin() + count, m_palette.begin(),
                                              [](uint32_t a, uint32_t b) { return ((a ^ b) & kColorBytes) == 0; }))
        return;
    m_paletteCount = count;
    // Clears the entries behind a shorter palette, which would otherwise keep their old colours.
    m_palette.fill(0);
    std::copy_n(palette.colors.begin(), count, m_palette.begin());
}

// Views

void GsDrawDevice::addView(GsDrawView* view) {
    // A view that is already in the list moves to its end, thus to the top, and isn't there twice.
    m_views.remove(view);
    m_views.push_back(view);
    view->setDevice(this);
    view->deviceResized();
}

// The fade ends while the view is still at hand: endFade writes to both views, and neither pointer
// may outlive its place in the list.
void GsDrawDevice::removeView(GsDrawView* view) {
    if (m_fadingView == view || m_aroundFade == view)
        endFade();
    m_views.remove(view);
}

void GsDrawDevice::clearViewList() {
    endFade();
    // The list is emptied before the first call, so a view that removes itself in return doesn't
    // disturb the loop.
    for (GsDrawView* view : std::exchange(m_views, {}))
        view->setDevice(nullptr);
}

// Order 0 puts the view right above the lowest one, 1 below the reference, 2 above it, anything
// else on top. With A, B, C and the reference B, X gives A X B C, A X B C, A B X C and A B C X. A
// reference that isn't in the list also leads to the top.
void GsDrawDevice::setDrawOrder(GsDrawView* view, GsDrawView* reference, int32_t order) {
    if (!view)
        return;
    m_views.remove(view);
    if (order == 0 && !m_views.empty())
        reference = m_views.front();
    auto at = std::ranges::find(m_views, reference);
    if (order < 0 || order > 2)
        at = m_views.end();
    else if (at != m_views.end() && order != 1)
        ++at;
    m_views.insert(at, view);
}

std::list<GsDrawView*> GsDrawDevice::visibleViews() const {
    std::list<GsDrawView*> visible;
    std::ranges::copy_if(m_views, std::back_inserter(visible), &GsDrawView::isVisible);
    return visible;
}

// Frame

void GsDrawDevice::redraw(const GsDrawFrameParameters& parameters) {
    if (m_width < 1 || m_height < 1)
        return; // a window without an area: nothing to draw, and nothing that failed
    const double start = now();
    try {
        drawFrame(parameters);
    } catch (const std::bad_alloc&) { // the window is too large for the memory that is left
        // Gives the targets back before the device's frame ends, in the same order as drawFrame
        // does.
        endFrame();
        virtualDevice()->EndFrame();
        ++GsGlobals::get().failedFrames;
    }
    constexpr double kLargestShare = 0.1;
    const double end = now();
    // Leaves about ten times the frame's duration until progress is due, so that drawing takes a
    // small share of the work: 0.1 s give a pause of 1 s, 0.01 s the least one of 0.25 s.
    m_progressDueAt = end + std::max(kLeastPause, (end - start) / kLargestShare);
}

bool GsDrawDevice::isProgressDue() const { return now() > m_progressDueAt; }
// Puts the time off if need be, but never brings it forward.
void GsDrawDevice::beginProgress() { m_progressDueAt = std::max<double>(m_progressDueAt, now() + kLeastPause); }

void GsDrawDevice::drawFrame(const GsDrawFrameParameters& parameters) {
    if (!beginFrame()) {
        ++GsGlobals::get().failedFrames;
        return;
    }
    GsGlobals::get().failedFrames = 0;
    if (!m_fadingView) {
        drawViews(parameters);
    } else {
        // Draws pass after pass without returning to the caller. The pointer is read again each
        // time, since removing the view during a pass ends the fade.
        do
            drawViews(parameters);
        while (m_fadingView && m_fadingView->m_fade &&
               now() <= m_fadingView->m_fade->start + m_fadingView->m_fade->duration);
        endFade();
        drawViews(parameters); // whole: the last pass came before the end of the fade
    }
    endFrame();
    virtualDevice()->EndFrame();
}

void GsDrawDevice::chooseFormats() {
    ADeviceCaps* caps = virtualDevice()->Caps();
    int width = 0, height = 0;
    m_colorFormat = m_depthFormat = kNoFormat;
    if (caps) {
        m_colorFormat = caps->GetCompatibleFormat(kBgra8, kUseColor, 1, 0);
        m_depthFormat = caps->GetCompatibleFormat(kDepth32f, kUseDepth, 1, 0);
        caps->LargestSize(3, width, height);
    }
    // Half of the largest size the device names, or fixed limits when it names none: 16384 gives
    // 8192, 0 gives 4000.
    m_widthLimit = width / 2 >= 1 ? width / 2 : 4000;
    m_heightLimit = height / 2 >= 1 ? height / 2 : 2000;
    m_formatsPending = false;
}

bool GsDrawDevice::beginFrame() {
    AVirtualDevice* device = virtualDevice();
    if (!device || !device->CanBeginFrame())
        return false;
    // Gives back what an earlier frame may still hold before new targets are asked for.
    endFrame();
    if (m_formatsPending)
        chooseFormats();
    TargetCache& targets = *device->Caches()->Targets();
    const int32_t width = std::min(m_width, m_widthLimit), height = std::min(m_height, m_heightLimit);
    // The floating-point depth is for frames without multisampling, where the device has such a
    // format and plainDepth isn't set.
    const EFormat depthFormat =
        plainDepth || m_depthFormat == kNoFormat || m_multisample != 1 ? kDepth24 : m_depthFormat;
    device->BeginFrame();
    m_presentable = targets.AcquirePresentableTarget(m_window, width, height, m_colorFormat, m_multisample);
    if (m_presentable)
        m_depth = targets.AcquireTarget(width, height, depthFormat, m_multisample);
    // The depth target is asked for after the presentable one, so this single test covers the
    // failure of either. endFrame then returns the one that was obtained.
    if (!m_depth)
        endFrame();
    bindTargets();
    // drawFrame doesn't end the device's frame when this method fails, so it has to happen here.
    if (!m_depth)
        device->EndFrame();
    return m_depth != nullptr;
}

// May be called at any time and repeatedly: what isn't held is skipped, and both pointers are null
// afterwards.
void GsDrawDevice::endFrame() {
    if (AVirtualDevice* device = virtualDevice(); device && m_presentable)
        device->SetTargets(0, nullptr, nullptr); // it would hold them on
    if (m_depth)
        m_depth->ReleaseToCache();
    m_depth = nullptr;
    if (m_presentable)
        m_presentable->ReleaseToCache();
    m_presentable = nullptr;
}

void GsDrawDevice::bindTargets() {
    AVirtualDevice& device = *virtualDevice();
    device.SetTargets(1, m_presentable.Get(), m_depth.Get(), false, true);
    device.TargetsBound();
}

void GsDrawDevice::applyDefaultStates() {
    AVirtualDevice& device = *virtualDevice();
    device.SetDepthStencilState(
        cachedState<ADepthStencilState>(device, GsName::QUOR_DefaultDepthStencilState, [](ADepthStencilState&) {}));
    const bool multisample = m_multisample != 1;
    // Each setting has a key of its own, because a kept state isn't filled again when the setting
    // changes.
    device.SetRasterizerState(
        cachedState<ARasterizerState>(device, defaultRasterizerStateKey(multisample),
                                      [&](ARasterizerState& state) { state.Desc.Multisample = multisample; }));
}

void GsDrawDevice::drawViews(const GsDrawFrameParameters& parameters) {
    const std::list<GsDrawView*> views = visibleViews();
    if (views.empty())
        return;
    // What a view's drawing waits for may take other views away.
    const auto isThere = [&](GsDrawView* view) { return std::ranges::find(m_views, view) != m_views.end(); };
    // Below all others each window has a view of its own, of which nothing is seen.
    const auto isCovered = [&](GsDrawView* view) {
        // A later view hides this one if its region contains the whole of it and nothing shows
        // through: it has panes, isn't transparent, isn't fading and has no curves.
        const GsDrawView::Rectangle& own = view->visibleRegion();
        return std::any_of(std::next(std::ranges::find(views, view)), views.end(), [&](GsDrawView* later) {
            const auto& [left, top, right, bottom] = later->visibleRegion();
            return left <= own[0] && top <= own[1] && right >= own[2] && bottom >= own[3] && isThere(later) &&
                   later->panes() && !later->isTransparent() && !later->m_fade && later->curves().Count() == 0;
        });
    };
    AVirtualDevice& device = *virtualDevice();
    for (GsDrawView* view : views) {
        // Goes through the views before the first one is drawn, for isCovered looks ahead at the
        // later ones.
        view->syncChanges(true);
        if (view->panes())
            view->panes()->setRegion(view->visibleRegion());
    }
    // The place of the fading view keeps its last pass, as the next one is laid over it.
    if (m_fadingView)
        clearOutsideFade(m_fadingView->viewport());
    else
        device.Clear(kClearColor | kClearDepth | kClearStencil,
                     {m_clearColor[0], m_clearColor[1], m_clearColor[2], 1.0f}, 1.0f, 0);
    device.TargetsBound();
    applyDefaultStates();

    for (GsDrawView* view : views) {
        // With an image wanted, covered views are drawn as well, since the picture of one of them
        // may be asked for.
        if (!isThere(view) || !view->panes() || (!parameters.image && isCovered(view)))
            continue;
        float weight = 1;
        if (view->m_fade) {
            // Each pass covers the last one, so that together they have the curve's weight.
            const double passed = now() - view->m_fade->start;
            // The weight solves (1 - weight) * (1 - last) = 1 - value. From 0.5 to 0.75 it is 1 -
            // 0.25 / 0.5 = 0.5, and 0.5 over 0.5 makes 0.75. A last value of 1 would divide by 0;
            // then, as after the end of the fade, the view is drawn whole.
            if (passed <= view->m_fade->duration && view->m_fade->duration > 0 && view->m_fadeValue < 1) {
                const float value = std::pow(float(passed / view->m_fade->duration), view->m_fade->exponent);
                weight = 1 - (1 - value) / (1 - view->m_fadeValue);
                view->m_fadeValue = value;
            }
        }
        view->m_drawing = true;
        view->panes()->draw(*view, weight);
        view->m_drawing = false;
    }

    const auto& [left, top, right, bottom] = parameters.rect;
    const GsPasteOrientation orientation =
        parameters.orientation != 0 ? GsPasteOrientation::UpsideDown : GsPasteOrientation::AsItIs;
    // Selector 1 stands for the whole window and is dealt with at the end. Other values name a
    // view, either by its number or by its address.
    if (parameters.image && parameters.selector != 1 && left <= right)
        for (GsDrawView* view : views)
            if (isThere(view) &&
                (view->number() == parameters.selector ||
                 int64_t(reinterpret_cast<intptr_t>(view)) == parameters.selector) &&
                view->panes())
                if (const AutoPtr<ATarget> picture = view->panes()->colorTarget(); picture && picture->Width() != 2)
                    view->copyPicture(*picture.Get(), *parameters.image, parameters.rect, parameters.orientation != 0);
    // Binds the window's targets again after the panes have drawn.
    device.SetTargets(1, m_presentable.Get(), m_depth.Get(), false, true);
    if (m_kind == 0)
        m_presentable->Present();
    if (parameters.image && parameters.selector == 1)
        pasteIntoImage(*m_presentable.Get(), *parameters.image, {left, bottom}, {right, top}, {0, 0}, orientation);
}

// Fades

void GsDrawDevice::clearOutsideFade(const std::array<float, 4>& rect) {
    // A viewport's upper edge is the one below its first row of pixels.
    const int left = int(rect[0]), top = int(rect[1]) - 1, right = int(rect[2]) + 1, bottom = int(rect[3]);
    // Four bands around the view that don't overlap. In a window of 100 x 80 a view from 10, 20 to
    // 60, 60 leaves the full width above 20 and below 60, and between them 0 to 10 and 60 to 100.
    const int bands[4][4] = {
        {0, 0, m_width, top}, {0, top, left, bottom}, {right, top, m_width, bottom}, {0, bottom, m_width, m_height}};
    // Where the view touches the window's edge, a band has no area.
    for (const auto& [x0, y0, x1, y1] : bands)
        if (x0 < x1 && y0 < y1)
            virtualDevice()->ClearRect(x0, y0, x1, y1, kClearColor | kClearDepth | kClearStencil,
                                       {m_clearColor[0], m_clearColor[1], m_clearColor[2], 1.0f}, 1.0f, 0);
}

void GsDrawDevice::startFade(GsDrawView& view) {
    if (!gsFadeSettings.enabled || view.isInteractive())
        return;
    // One fade at a time. The former one must end first, otherwise its temporary transparency
    // would be remembered below as the view's own.
    endFade();
    // The view that lies below all others of the window has number 0. Unless it is the fading one itself, it is drawn
    // around that until the fade is over.
    bool isFound = false;
    for (GsDrawView* candidate : visibleViews())
        if (candidate->number() == 0) {
            isFound = true;
            if (candidate != &view)
                m_aroundFade = candidate;
        }
    if (!isFound)
        return;
    if (m_aroundFade) {
        // Kept for endFade, which puts it back.
        m_wasTransparent = m_aroundFade->isTransparent();
        m_aroundFade->setTransparency(true);
        m_aroundFade->leaveOut(view.viewport());
    }
    view.m_fade = GsDrawView::Fade{now(), gsFadeSettings.duration, gsFadeSettings.exponent};
    view.m_fadeValue = 0;
    m_fadingView = &view;
}

// Does nothing when no fade runs. The lowest view gets its transparency back and draws over its
// whole area again.
void GsDrawDevice::endFade() {
    if (m_fadingView) {
        m_fadingView->m_fade.reset();
        m_fadingView->m_fadeValue = 1;
    }
    if (m_aroundFade) {
        m_aroundFade->setTransparency(m_wasTransparent);
        m_aroundFade->leaveOut({});
    }
    m_fadingView = m_aroundFade = nullptr;
}
