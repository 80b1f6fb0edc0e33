/*
 * Shares one ray tracer among all draw devices and tells the host how its picture comes along. A
 * device takes it with lock and gives it up with release or forget; redraw does nothing for a
 * device that isn't the owner. The active fragments and their timers are listed in one shared
 * State, from which redraw and postRenderingProgress work out whether the goal, a level or a time,
 * is reached. The listener may be null and is therefore read once into a local before each use.
 */
#include "frame/raytracing/GsLumexDevice.h"

#include "common/GsGlobals.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "frame/RenderSettingData.h"
#include "frame/panes/GsPaneSet.h"
#include "raytracer/LumexFragment.h"
#include "raytracer/LumexToolkit.h"
#include "raytracer/RenderDevice.h"
#include "render/fragments/VYRGlobals.h"

#include <algorithm>
#include <cmath>
#include <thread>

using namespace VYR::Lumex;

namespace GsLumexDevice {

State& state() {
    static State shared;
    return shared;
}

// The timer

void RenderingTimer::restart() {
    m_stopped = false;
    m_start = Clock::now();
    m_before = {};
}
void RenderingTimer::stop() {
    // The exchange makes a second stop harmless: the span is added only on the change from running
    // to stopped.
    if (!std::exchange(m_stopped, true))
        m_before += Clock::now() - m_start;
}
void RenderingTimer::resume() {
    if (std::exchange(m_stopped, false))
        m_start = Clock::now();
}
int32_t RenderingTimer::elapsedSeconds() const {
    // The running span is added to the finished ones. Parts of a second are cut off: 2.9 seconds
    // give 2.
    const Clock::duration time = m_before + (m_stopped ? Clock::duration() : Clock::now() - m_start);
    return int32_t(std::chrono::duration_cast<std::chrono::seconds>(time).count());
}

// Who owns it

bool initialize() {
    GsGlobals& globals = GsGlobals::get();
    if (globals.rayTracerRunning || !VYR::Tessaro::VYRGlobals::initializeLumex())
        return false;
    globals.rayTracerRunning = true;
    const unsigned processors = std::thread::hardware_concurrency();
    // One processor is left to the other threads: 8 give 7 render threads. The count may be 0 when
    // it is unknown; the tracer's own setting stays then, as with a single processor.
    if (RenderDevice* device = LumexToolkit::Device(); device && processors >= 2)
        device->MaxRenderThreads(int(processors) - 1);
    return true;
}

// Succeeds again for the device that owns it already. Null never gets it.
bool lock(GsDrawDevice* device) {
    if (!state().owner)
        state().owner = device;
    return device && state().owner == device;
}

void release(GsDrawDevice* device) {
    if (!device || state().owner != device)
        return;
    state().owner = nullptr;
    // Lets outOfMemory speak to the host again for the next owner.
    state().memoryReports = 0;
}

void forget(GsDrawDevice* device) {
    // The callback is removed while the device still owns the tracer, since release clears the
    // owner that is tested here.
    if (RenderDevice* tracer = LumexToolkit::Device(); tracer && state().owner == device)
        tracer->SetProgressiveFrameReadyCallback(nullptr, nullptr);
    release(device);
}

// What it reports

void report(Report report) {
    // The exchange notes the report at the same time, so the same one in a row isn't passed on
    // twice.
    if (std::exchange(state().reported, report) == report || !state().owner)
        return;
    if (GsRayTraceListener* host = listener)
        host->status(state().owner, report);
}

void setStatus(DeviceStatus status, Report what) {
    state().status = status;
    report(what);
}

// The slowest fragment counts: levels 3.2 and 1.5 give 1.5. The -1 marks that none was seen yet.
float minimumRenderLevel() {
    float least = -1;
    for (ALumexFragment* fragment : state().fragments) {
        const float level = fragment->Settings().CurrentRenderLevel();
        least = least < 0 ? level : std::min(least, level);
    }
    return least;
}

int32_t minimumElapsedSeconds() {
    const auto least = std::ranges::min_element(state().timers, {}, &RenderingTimer::elapsedSeconds);
    return least == state().timers.end() ? 0 : (*least)->elapsedSeconds();
}

bool allTimersExpired() {
    return std::ranges::all_of(state().timers,
                               [](const RenderingTimer* timer) { return timer->elapsedSeconds() >= timer->limit; });
}

// The whole part of the level counts finished levels, the rest is the share of the next. At level
// 2.4 with goal 5, level 3 is shown at 40 percent and done is 0.48. By time, 15 of 60 seconds make
// done 0.25, while the percentage still follows the level. Both divisors are at least 1, so a goal
// of 0 doesn't divide by zero.
void postRenderingProgress(GsDrawDevice* device) {
    State& s = state();
    const float level = std::max(minimumRenderLevel(), 0.0f);
    const float whole = std::trunc(level), goal = float(std::max(s.completionLevel, 1u));
    int32_t elapsed = minimumElapsedSeconds(), shown = int32_t(whole) + 1;
    float done = 1, percent = 100;
    if (s.status == kComplete || s.status == kStopped) {
        shown = s.byTime ? shown : int32_t(s.completionLevel);
    } else {
        percent = (level - whole) * 100;
        if (s.byTime) {
            done = float(elapsed) / float(std::max(s.goal, 1u));
            if (elapsed > int32_t(s.goal)) {
                done = 1;
                percent = 100;
            }
        } else if (level >= goal) {
            shown = int32_t(s.completionLevel);
            percent = 100;
        } else {
            done = level / goal;
        }
        if (s.status == kRendering && (s.byTime ? allTimersExpired() : level >= goal))
            setStatus(kComplete, kEnded);
    }
    if (GsRayTraceListener* host = listener)
        host->progress(device, elapsed, done, shown, percent);
}

void redraw(GsDrawDevice* device) {
    State& s = state();
    // A complete picture passes once more until finalFrame is set, so that its last state gets
    // shown.
    if (s.status == kStopped || (s.status == kComplete && s.finalFrame) || s.owner != device)
        return;
    if (s.status == kRendering && (s.byTime ? allTimersExpired() : minimumRenderLevel() >= float(s.completionLevel)))
        setStatus(kComplete, kEnded);
    if ((s.status != kRendering && s.status != kComplete) || s.fragments.empty())
        return;
    s.finalFrame = s.status == kComplete;
    for (GsDrawView* view : device->views())
        if (view->panes())
            view->panes()->refineRayTrace();
    if (GsRayTraceListener* host = listener)
        host->pictureReady(device);
    postRenderingProgress(device);
}

// Fragments

void setSceneFromFragment(ALumexFragment& fragment) {
    // A fragment that is listed already has its scene in place; resetting would throw away its
    // progress. Listing it is left to addFragment.
    if (std::ranges::find(state().fragments, &fragment) != state().fragments.end())
        return;
    resetDevice();
    if (RenderDevice* device = LumexToolkit::Device())
        device->Scene(fragment.GetScene());
}

void resetDevice() {
    if (RenderDevice* device = LumexToolkit::Device())
        device->Reset();
    // With two or more fragments the host is asked to show the picture again after the reset.
    if (GsRayTraceListener* host = listener; host && state().fragments.size() >= 2 && state().owner)
        host->pictureReady(state().owner);
}

void addFragment(ALumexFragment* fragment, RenderingTimer* timer) {
    if (std::ranges::find(state().fragments, fragment) == state().fragments.end())
        state().fragments.push_back(fragment);
    if (std::ranges::find(state().timers, timer) == state().timers.end())
        state().timers.push_back(timer);
}

void removeFragment(ALumexFragment* fragment, RenderingTimer* timer) {
    std::erase(state().fragments, fragment);
    std::erase(state().timers, timer);
}

void apply(const RenderSettingData& settings) {
    state().byTime = settings.mode == 1;
    state().completionLevel = settings.completionLevel;
    state().goal = settings.goal;
}

void outOfMemory(int32_t status) {
    // The atomic increment lets just one of several threads through. The others return at once,
    // while the first waits for the host's answer.
    if (state().memoryReports++ > 0)
        return;
    // Set before the host is asked, so that redraw refines nothing in the meantime.
    state().status = kFailed;
    if (GsRayTraceListener* host = listener)
        host->outOfMemory(state().owner, status);
}

} // namespace GsLumexDevice
