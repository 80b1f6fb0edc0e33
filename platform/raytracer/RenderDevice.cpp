/*
 * Tracks whether steps may run and reports their end, or a lack of memory, from a separate thread,
 * so a callback that blocks doesn't hold up the caller. Post queues a report and wakes Run, which
 * handles them one by one in order. A failure sets status 3, and BeginStep then refuses until
 * Start or Reset clears it.
 */
#include "raytracer/RenderDevice.h"

#include <embree3/rtcore.h>

namespace VYR::Lumex {

static std::atomic<LumexMemoryInterface::OutOfMemoryCallback> g_outOfMemory{nullptr};

void LumexMemoryInterface::SetLumexOutOfMemoryCallback(OutOfMemoryCallback callback) { g_outOfMemory = callback; }
LumexMemoryInterface::OutOfMemoryCallback LumexMemoryInterface::Callback() { return g_outOfMemory; }

// The thread starts here; being the last member, it finds the mutex and the queue already built.
RenderDevice::RenderDevice() : m_embree(rtcNewDevice("hugepages=0")), m_reporter([this] { Run(); }) {}

RenderDevice::~RenderDevice() {
    {
        std::lock_guard lock(m_mutex);
        m_ending = true;
    }
    m_wake.notify_all();
    // Waits for the report that is running; those still queued are dropped.
    m_reporter.join();
    if (m_embree)
        rtcReleaseDevice(m_embree);
}

void RenderDevice::Start() {
    m_running = true;
    m_status = 0;
}

void RenderDevice::Reset() {
    m_status = 0;
    m_paused = false;
    m_scene = nullptr;
}

void RenderDevice::SetProgressiveFrameReadyCallback(FrameReadyCallback callback, void* context) {
    // Waits for a running callback, so it must not be called from inside one.
    std::lock_guard lock(m_callbackMutex);
    m_callback = callback;
    m_context = context;
}

bool RenderDevice::BeginStep() {
    if (m_status == 3 || !m_embree)
        return false;
    // FailFrom(3) lets two steps pass and fails the third; the counter is then 0 and off.
    if (m_failFrom > 0 && --m_failFrom == 0) {
        OutOfMemory();
        return false;
    }
    return true;
}

void RenderDevice::EndStep() {
    Post([this] {
        std::lock_guard lock(m_callbackMutex);
        if (m_callback)
            m_callback(m_context);
    });
}

void RenderDevice::OutOfMemory() {
    m_status = 3;
    Post([] {
        if (const auto callback = LumexMemoryInterface::Callback())
            callback(1);
    });
}

void RenderDevice::Post(std::function<void()> report) {
    {
        std::lock_guard lock(m_mutex);
        m_reports.push_back(std::move(report));
    }
    m_wake.notify_one();
}

void RenderDevice::Run() {
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_wake.wait(lock, [this] { return m_ending || !m_reports.empty(); });
        if (m_ending)
            return;
        const std::function<void()> report = std::move(m_reports.front());
        m_reports.pop_front();
        lock.unlock();
        report();
        lock.lock();
    }
}

} // namespace VYR::Lumex
