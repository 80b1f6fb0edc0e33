// The one device of the ray tracer: its threads, its state and what it reports. Used on the draw thread; reports come
// from a thread of its own.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

struct RTCDeviceTy;

namespace VYR::Lumex {

class Scene;

class RenderDevice {
public:
    RenderDevice();
    ~RenderDevice();
    RenderDevice(const RenderDevice&) = delete;

    void MaxRenderThreads(int count) { m_threads = count; }
    int MaxRenderThreads() const { return m_threads; }

    void Start();
    void Stop() { m_running = false; }
    /// While paused pictures stay as they are.
    void Pause() { m_paused = true; }
    void Resume() { m_paused = false; }
    bool Paused() const { return m_paused; }
    /// Forgets a failure and the scene.
    void Reset();
    /// The scene that is worked on; not held.
    void Scene(Lumex::Scene* scene) { m_scene = scene; }

    /// 3: failed, nothing more is rendered; else 0.
    int Status() const { return m_status; }
    /// For tests: out of memory at that step, counted from now on; 0 never.
    void FailFrom(int step) { m_failFrom = step; }

    /// After each finished step. Null takes it away; when that returns, none is running any more.
    using FrameReadyCallback = void (*)(void* context);
    void SetProgressiveFrameReadyCallback(FrameReadyCallback callback, void* context);

    // For fragments.

    /// False when the step must fail.
    bool BeginStep();
    void EndStep();
    void OutOfMemory();
    RTCDeviceTy* Embree() const { return m_embree; }

private:
    void Run();
    void Post(std::function<void()> report);

    RTCDeviceTy* m_embree = nullptr;
    Lumex::Scene* m_scene = nullptr;
    std::atomic<int> m_threads{0}, m_status{0}, m_failFrom{0};
    std::atomic<bool> m_running{false}, m_paused{false};

    std::mutex m_callbackMutex; ///< held while the callback runs
    FrameReadyCallback m_callback = nullptr;
    void* m_context = nullptr;

    std::mutex m_mutex;
    std::condition_variable m_wake;
    std::deque<std::function<void()>> m_reports;
    bool m_ending = false;
    std::thread m_reporter;
};

class LumexMemoryInterface {
public:
    /// The callback may block until the host has answered.
    using OutOfMemoryCallback = void (*)(std::int32_t status);
    static void SetLumexOutOfMemoryCallback(OutOfMemoryCallback callback);
    static OutOfMemoryCallback Callback();
};

} // namespace VYR::Lumex
