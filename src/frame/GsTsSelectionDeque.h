#pragma once

#include "render/objects/AutoPtr.h"
#include "render/scene/ARenderNode.h"
#include "render/scene/SelectionContext.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>

/// One message of a running pick: a hit, or its end.
struct GsSelectionResult {
    enum State : uint32_t {
        kNothing = 0,
        kFinished = 1,
        kHit = 2,
        kFinishedWithList = 3, ///< the remaining hits are in the deque's intersection list
    };

    VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode> node;
    VYR::Objects::AutoPtr<VYR::Devices::IIntersection> intersection;
    uint32_t state = kNothing;
};

/// Carries the hits of a pick from the draw thread, which finds them, to the picking thread, which reports them. It
/// lives as long as the pick: until the draw thread has pushed the end.
class GsTsSelectionDeque {
public:
    void push(GsSelectionResult result);
    /// The next result; one of state kNothing when the time is up. Without a time-out it waits for as long as it takes.
    GsSelectionResult pop(std::optional<std::chrono::milliseconds> timeout);

    /// The picking thread wants no more; the draw thread asks while it searches.
    void stop() noexcept { m_stop = true; }
    bool isStopped() const noexcept { return m_stop; }

    /// Filled by the draw thread before it pushes kFinishedWithList.
    VYR::Devices::IIntersectionList intersections;

private:
    /// Returns when the pick has ended, or is one of the long ones.
    void waitForShortPick();

    std::mutex m_mutex;
    std::condition_variable m_event;
    std::deque<GsSelectionResult> m_results;
    std::atomic<bool> m_hasEnded{false};
    bool m_isLong = false; ///< the picking thread wakes up for each hit
    std::atomic<bool> m_stop{false};
};
