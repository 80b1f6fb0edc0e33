#pragma once

#include "scene/GsViewAction.h"

#include <deque>
#include <memory>
#include <mutex>

/// What models have posted, from any thread, for the view's next frame. Member of GsView.
class GsViewActions {
public:
    void post(std::unique_ptr<GsViewAction> action);
    void discard();
    void cancelFor(const void* object);
    bool isEmpty() const;
    /// Main thread. They call the host, which may bring about further ones.
    void run();

private:
    mutable std::mutex m_mutex;
    std::deque<std::unique_ptr<GsViewAction>> m_actions;
};
