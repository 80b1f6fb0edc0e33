#include "frame/GsTsSelectionDeque.h"

void GsTsSelectionDeque::push(GsSelectionResult result) {
    // Notified under the lock: the deque may be gone as soon as the picking thread has seen the end.
    const std::lock_guard lock(m_mutex);
    const bool isEnd =
        result.state == GsSelectionResult::kFinished || result.state == GsSelectionResult::kFinishedWithList;
    m_results.push_back(std::move(result));
    m_hasEnded = isEnd;
    if (isEnd || m_isLong)
        m_event.notify_one();
}

void GsTsSelectionDeque::waitForShortPick() {
    // To wake up takes longer than most picks, and for each of their hits it would take longest.
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::microseconds kAwake(50);
    constexpr std::chrono::milliseconds kShort(1);
    for (const auto start = Clock::now(); !m_hasEnded && Clock::now() - start < kAwake;) {
    }
    std::unique_lock lock(m_mutex);
    m_event.wait_for(lock, kShort, [&] { return m_hasEnded.load(); });
    m_isLong = true;
}

GsSelectionResult GsTsSelectionDeque::pop(std::optional<std::chrono::milliseconds> timeout) {
    if (!m_isLong)
        waitForShortPick();
    std::unique_lock lock(m_mutex);
    const auto arrived = [&] { return !m_results.empty(); };
    if (!timeout)
        m_event.wait(lock, arrived);
    else if (!m_event.wait_for(lock, *timeout, arrived))
        return {};
    GsSelectionResult result = std::move(m_results.front());
    m_results.pop_front();
    return result;
}
