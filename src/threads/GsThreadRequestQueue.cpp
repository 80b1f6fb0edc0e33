/*
 * Passes requests between threads under one mutex: push() files each into a lane by priority and
 * key, and take() serves the lowest-numbered lane that holds anything. Both waiting pops sleep on
 * one event, which push() signals when all lanes were empty and wake() after a flag has changed.
 * Once closed, the queue drops requests instead of storing them, which also lets a waiting sender
 * go.
 */
#include "threads/GsThreadRequestQueue.h"

#include <algorithm>

GsThreadRequestQueue::~GsThreadRequestQueue() { close(); }

void GsThreadRequestQueue::push(int priority, uint8_t key, Request request) {
    {
        std::lock_guard lock(m_lock);
        if (!m_closed) {
            // A priority outside 0 to 4 lands in lane 3.
            auto& lane = m_lanes[priority >= 0 && priority < kLanes ? priority : kNormalPriority];
            const bool wasEmpty = std::ranges::all_of(m_lanes, [](auto& lane) { return lane.empty(); });
            Entry entry{key, std::move(request)};
            if (key == kFront) {
                lane.push_front(std::move(entry));
            } else {
                if (key != kBack) {
                    // Ordering is only worth a look at the head of a long lane.
                    const size_t window = std::min(lane.size(), std::max<size_t>(lane.size() / 6, 1));
                    // In a lane of 30 the window is the first 5. A larger key met there gives up
                    // its place and is carried on in turn; what is carried last goes to the back.
                    for (size_t i = key == kMiddle ? lane.size() / 2 : 0; i < window; ++i)
                        if (lane[i].key > entry.key)
                            std::swap(lane[i], entry);
                }
                lane.push_back(std::move(entry));
            }
            if (wasEmpty)
                m_event.notify_one();
            return;
        }
    }
    // Outside the lock, since drop() may push an answer into the sender's queue.
    if (request)
        request->drop();
}

bool GsThreadRequestQueue::take(Request& request) {
    for (auto& lane : m_lanes) {
        if (lane.empty())
            continue;
        request = std::move(lane.front().request);
        lane.pop_front();
        // A null request counts as taken too, so callers must go by the result.
        return true;
    }
    return false;
}

GsThreadRequestQueue::Request GsThreadRequestQueue::pop() {
    std::unique_lock lock(m_lock);
    Request request;
    m_event.wait(lock, [&] { return take(request); });
    return request;
}

bool GsThreadRequestQueue::popUnless(const std::atomic<bool>& done, Request& request) {
    std::unique_lock lock(m_lock);
    bool taken = false;
    m_event.wait(lock, [&] { return done || (taken = take(request)); });
    return taken;
}

bool GsThreadRequestQueue::tryPop(Request& request) {
    std::lock_guard lock(m_lock);
    return take(request);
}

std::vector<GsThreadRequestQueue::Request> GsThreadRequestQueue::takeAll() {
    std::lock_guard lock(m_lock);
    std::vector<Request> requests;
    for (auto& lane : m_lanes) {
        for (Entry& entry : lane)
            requests.push_back(std::move(entry.request));
        lane.clear();
    }
    return requests;
}

bool GsThreadRequestQueue::remove(const GsThreadRequest* request) {
    Request hold; // released outside the lock
    std::lock_guard lock(m_lock);
    for (auto& lane : m_lanes)
        for (auto entry = lane.begin(); entry != lane.end(); ++entry)
            if (entry->request == request) {
                hold = std::move(entry->request);
                lane.erase(entry);
                return true;
            }
    return false;
}

void GsThreadRequestQueue::close() {
    {
        // Closed first, so that nothing is added after takeAll().
        std::lock_guard lock(m_lock);
        m_closed = true;
    }
    for (Request& request : takeAll())
        if (request)
            request->drop();
}

void GsThreadRequestQueue::wake() {
    // With the lock, the signal cannot fall between a waiter's look at its flag and its sleep.
    std::lock_guard lock(m_lock);
    m_event.notify_all();
}

bool GsThreadRequestQueue::empty() const {
    std::lock_guard lock(m_lock);
    return std::ranges::all_of(m_lanes, [](auto& lane) { return lane.empty(); });
}
