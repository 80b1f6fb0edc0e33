/*
 * Queues view actions behind one mutex: post() appends from whichever thread, run() takes them
 * from the front in order, and discard() and cancelFor() drop those that have not been taken yet.
 */
#include "view/GsViewActions.h"

void GsViewActions::post(std::unique_ptr<GsViewAction> action) {
    const std::lock_guard lock(m_mutex);
    m_actions.push_back(std::move(action));
}

void GsViewActions::discard() {
    const std::lock_guard lock(m_mutex);
    m_actions.clear();
}

void GsViewActions::cancelFor(const void* object) {
    if (!object)
        return;
    const std::lock_guard lock(m_mutex);
    std::erase_if(m_actions, [&](const auto& action) { return action->matches(object); });
}

bool GsViewActions::isEmpty() const {
    const std::lock_guard lock(m_mutex);
    return m_actions.empty();
}

void GsViewActions::run() {
    // Takes out one action and gives the lock back before process() runs, so an action may post or
    // cancel others without a deadlock.
    const auto next = [this] {
        const std::lock_guard lock(m_mutex);
        std::unique_ptr<GsViewAction> action;
        if (!m_actions.empty()) {
            action = std::move(m_actions.front());
            m_actions.pop_front();
        }
        return action;
    };
    while (const std::unique_ptr<GsViewAction> action = next())
        action->process();
}
