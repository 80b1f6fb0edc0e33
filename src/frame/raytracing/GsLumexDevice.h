#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <vector>

class GsDrawDevice;
struct RenderSettingData;
namespace VYR::Lumex {
class ALumexFragment;
}

/// Hears how ray-traced pictures come along; the host's side implements it. Called on the draw thread, and for want of
/// memory on a thread of the ray tracer.
class GsRayTraceListener {
public:
    virtual ~GsRayTraceListener() = default;
    virtual void progress(GsDrawDevice* device, int32_t elapsed, float done, int32_t level, float levelDone) = 0;
    virtual void status(GsDrawDevice* device, int32_t status) = 0;
    /// A finer picture can be shown.
    virtual void pictureReady(GsDrawDevice* device) = 0;
    /// Returns when the host has answered.
    virtual void outOfMemory(GsDrawDevice* device, int32_t status) = 0;
};

/// The ray tracer as all draw devices share it: one of them owns it at a time. Draw thread, unless said otherwise.
namespace GsLumexDevice {
enum DeviceStatus : int32_t { kRendering = 0, kPaused = 1, kComplete = 2, kStopped = 3, kFailed = 4 };
enum Report : int32_t { kNone = -1, kRuns = 0, kWaits = 1, kEnded = 3, kBroke = 7 };

/// Time spent on a picture, without its pauses.
class RenderingTimer {
public:
    void restart();
    void stop();
    void resume();
    bool isStopped() const { return m_stopped; }
    int32_t elapsedSeconds() const;
    /// 0: no limit is kept.
    int32_t limit = 0;

private:
    using Clock = std::chrono::steady_clock;
    bool m_stopped = false;
    Clock::time_point m_start = Clock::now();
    Clock::duration m_before{};
};

struct State {
    std::atomic<GsDrawDevice*> owner{nullptr};  ///< the tracer's threads read it, too
    std::atomic<DeviceStatus> status{kStopped}; ///< any thread
    int32_t reported = kNone;
    bool byTime = false;
    uint32_t completionLevel = 5;
    uint32_t goal = 0; ///< seconds
    std::atomic<int32_t> memoryReports{0};
    bool finalFrame = false; ///< the picture that was complete has been shown
    std::vector<VYR::Lumex::ALumexFragment*> fragments;
    std::vector<RenderingTimer*> timers;
};
State& state();
/// Set at start, before any picture.
inline std::atomic<GsRayTraceListener*> listener{nullptr};

/// Starts the ray tracer; true only on the call that did. Any thread.
bool initialize();
bool lock(GsDrawDevice* device);
void release(GsDrawDevice* device);
/// The device goes.
void forget(GsDrawDevice* device);

void setStatus(DeviceStatus status, Report report);
/// Tells the host when it hasn't heard it yet.
void report(Report report);

/// -1 without an active fragment.
float minimumRenderLevel();
int32_t minimumElapsedSeconds();
bool allTimersExpired();
void setSceneFromFragment(VYR::Lumex::ALumexFragment& fragment);
void resetDevice();
void addFragment(VYR::Lumex::ALumexFragment* fragment, RenderingTimer* timer);
void removeFragment(VYR::Lumex::ALumexFragment* fragment, RenderingTimer* timer);
void postRenderingProgress(GsDrawDevice* device);
/// A step is done: the window shows it.
void redraw(GsDrawDevice* device);

/// Takes mode and goals over.
void apply(const RenderSettingData& settings);

// Called by the ray tracer on its own threads.
void outOfMemory(int32_t status);
} // namespace GsLumexDevice
