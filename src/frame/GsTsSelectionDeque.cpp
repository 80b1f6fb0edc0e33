#include "frame/GsTsSelectionDeque.h"

void GsTsSelectionDeque::push(GsSelectionResult result) {
    // Notified under the lock: the deque may be gone as soon as the picking thread has seen the end.
    const std::lock_guard lock(m_mutex);
    m_results.push_back(std::move(result));
    m_event.notify_one();
}

GsSelectionResult GsTsSelectionDeque::pop(std::optional<std::chrono::milliseconds> timeout) {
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
