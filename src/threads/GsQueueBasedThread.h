#pragma once

#include "threads/GsThreadBase.h"
#include "threads/GsThreadRequestQueue.h"

#include <cstdint>
#include <type_traits>
#include <utility>

/// A thread that serves a queue of requests. Everything that must run on a particular thread of the system goes through
/// postRequest (asynchronous) or sendRequest (synchronous), or their short forms post and send.
class GsQueueBasedThread : public GsThreadBase {
public:
    ~GsQueueBasedThread() override;
    /// The serving loop of an own thread.
    void run() override;
    virtual void processRequest(GsThreadRequest& request) = 0;

    /// Runs in place when this object is bound to the calling thread, unless queueing is forced.
    void postRequest(int priority, uint8_t key, GsPtr<GsThreadRequest> request, bool forceQueue = false);
    /// Returns when the request has run, or was dropped because the thread ended.
    void sendRequest(GsPtr<GsThreadSynchronousRequest> request, int priority = GsThreadRequestQueue::kNormalPriority,
                     uint8_t key = GsThreadRequestQueue::kBack);

    /// post("name", [=] { ... });
    template <typename Work>
    void post(const char* name, Work&& work, int priority = GsThreadRequestQueue::kNormalPriority,
              uint8_t key = GsThreadRequestQueue::kBack, bool forceQueue = false);
    /// auto result = send("name", [&] { return ...; }); the result is value-initialised when the thread has ended.
    template <typename Work>
    auto send(const char* name, Work&& work, int priority = GsThreadRequestQueue::kNormalPriority,
              uint8_t key = GsThreadRequestQueue::kBack) -> std::invoke_result_t<Work&>;

    /// Ends the own thread and waits for it, serving the caller's queue meanwhile. Derived destructors call it first.
    void stop();
    /// Runs the first queued request; false when there is none. Serving thread only.
    bool serveOne();
    /// Where this thread's requests wait: its own lanes, or those of the thread that it is bound to.
    GsThreadRequestQueue& queue() { return m_host ? m_host->m_queue : m_queue; }

    /// The object whose queue the calling thread serves, or null.
    static GsQueueBasedThread* current();

protected:
    GsQueueBasedThread(const char* name, bool wantOwnThread);
    /// What was posted by the thread that runs it in place.
    virtual void runPosted(GsPtr<GsThreadRequest> request) { runInPlace(*request); }

private:
    friend class GsThreadSynchronousRequest;
    void ended() override;
    void runInPlace(GsThreadRequest& request);
    /// Serves the queue until the flag is set.
    void serveUntil(const std::atomic<bool>& done);

    GsThreadRequestQueue m_queue;
    GsQueueBasedThread* m_host = nullptr; ///< for a worker without a thread: the object that serves its thread
    bool m_stop = false;                  ///< the stop request came while a send was waiting
    std::atomic<bool> m_ended{false};
    std::atomic<GsQueueBasedThread*> m_stopper{nullptr};
};

/// A thread whose requests run themselves.
class GsRequestBasedThread : public GsQueueBasedThread {
public:
    void processRequest(GsThreadRequest& request) override { request.callProcess(); }

protected:
    using GsQueueBasedThread::GsQueueBasedThread;
};

template <typename Work>
void GsQueueBasedThread::post(const char* name, Work&& work, int priority, uint8_t key, bool forceQueue) {
    struct Request final : GsThreadAsynchronousRequest {
        Request(const char* name, Work&& work) : m_name(name), m_work(std::forward<Work>(work)) {}
        void process() override { m_work(); }
        const char* name() const override { return m_name; }
        const char* m_name;
        std::decay_t<Work> m_work;
    };
    postRequest(priority, key, new Request(name, std::forward<Work>(work)), forceQueue);
}

template <typename Work>
auto GsQueueBasedThread::send(const char* name, Work&& work, int priority, uint8_t key) -> std::invoke_result_t<Work&> {
    using Result = std::invoke_result_t<Work&>;
    constexpr bool kVoid = std::is_void_v<Result>;
    struct Request final : GsThreadSynchronousRequest {
        Request(const char* name, std::remove_reference_t<Work>& work) : m_name(name), m_work(work) {}
        void process() override {
            if constexpr (kVoid)
                m_work();
            else
                m_result = m_work();
        }
        const char* name() const override { return m_name; }
        const char* m_name;
        std::remove_reference_t<Work>& m_work; // the sender waits, so its own object serves
        std::conditional_t<kVoid, char, Result> m_result{};
    };
    GsPtr<Request> request(new Request(name, work));
    sendRequest(request, priority, key);
    if constexpr (!kVoid)
        return std::move(request->m_result);
}
