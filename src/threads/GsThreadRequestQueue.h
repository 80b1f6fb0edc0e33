#pragma once

#include "common/GsPtr.h"
#include "threads/GsThreadRequest.h"

#include <array>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <vector>

/// The five lanes of one thread's requests, lane 0 served first. Any thread adds, only the serving thread takes.
class GsThreadRequestQueue {
public:
    static constexpr int kLanes = 5;
    static constexpr int kNormalPriority = 3;
    static constexpr uint8_t kFront = 0;
    static constexpr uint8_t kMiddle = 0x7F;
    static constexpr uint8_t kBack = 0xFF;

    using Request = GsPtr<GsThreadRequest>;

    ~GsThreadRequestQueue();

    /// A null request ends the serving thread. After close() the request is dropped.
    void push(int priority, uint8_t key, Request request);
    /// Waits for a request.
    Request pop();
    /// Waits for a request or until `done` is set (see wake()); false in the second case.
    bool popUnless(const std::atomic<bool>& done, Request& request);
    /// False when there is none.
    bool tryPop(Request& request);
    std::vector<Request> takeAll();
    /// Takes a request back that has not been served yet; false when it is too late.
    bool remove(const GsThreadRequest* request);
    /// Drops what is queued and whatever comes later.
    void close();
    /// Lets a waiting popUnless look at its flag again.
    void wake();
    bool empty() const;

    /// Calls visit(request) for the queued requests of one kind, lane by lane, newest first; false leaves the lane.
    template <typename Visit>
    void forEach(const void* typeId, Visit&& visit) {
        std::lock_guard lock(m_lock);
        for (auto& lane : m_lanes)
            for (auto entry = lane.rbegin(); entry != lane.rend(); ++entry)
                if (entry->request && entry->request->typeId() == typeId && !visit(*entry->request.get()))
                    break;
    }

private:
    struct Entry {
        uint8_t key;
        Request request;
    };
    bool take(Request& request);

    mutable std::mutex m_lock;
    std::condition_variable m_event;
    std::array<std::deque<Entry>, kLanes> m_lanes;
    bool m_closed = false;
};
