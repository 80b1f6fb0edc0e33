#include "common/GsBusyScope.h"

#include "common/GsGlobals.h"

#include <deque>
#include <utility>

namespace {

struct Busy {
    int32_t depth = 0;
    uint64_t outermost = 0; ///< how many outermost scopes there have been
    bool catchingUp = false;
    std::deque<std::function<void()>> waiting;
};

/// Main thread. Never destroyed: the host may end its last objects while the process ends.
Busy& busy() {
    static Busy& state = *new Busy();
    return state;
}

} // namespace

GsBusyScope::GsBusyScope() {
    if (GsGlobals::get().onMainThread() && busy().depth++ == 0)
        ++busy().outermost;
}

GsBusyScope::~GsBusyScope() {
    Busy& state = busy();
    if (!GsGlobals::get().onMainThread() || --state.depth > 0 || state.catchingUp)
        return;
    state.catchingUp = true; // what happens now may open scopes of its own
    while (!state.waiting.empty()) {
        const std::function<void()> action = std::move(state.waiting.front());
        state.waiting.pop_front();
        action();
    }
    state.catchingUp = false;
}

bool GsBusyScope::isOpen() { return GsGlobals::get().onMainThread() && busy().depth > 0; }

void GsBusyScope::afterwards(std::function<void()> action) {
    if (isOpen())
        busy().waiting.push_back(std::move(action));
    else
        action();
}

GsBusyScope::Birth::Birth() : m_outermost(busy().outermost), m_depth(busy().depth) {}

bool GsBusyScope::Birth::isInUse() const {
    return isOpen() && !(m_depth > 0 && m_outermost == busy().outermost && busy().depth <= m_depth);
}
