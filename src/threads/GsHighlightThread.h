#pragma once

#include "threads/GsQueueBasedThread.h"

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

/// The worker that applies highlighting in the background, so that the host gets on with a selection of thousands: the
/// first changes run at once, further ones in batches. They touch highlight trees only. Whoever reads a tree
/// synchronises first. Used by the main thread.
class GsHighlightThread final : public GsRequestBasedThread {
public:
    using Work = std::function<void()>;

    GsHighlightThread();
    ~GsHighlightThread() override;

    /// Runs the work now or later, always in the order asked for.
    void enqueue(Work work);
    /// Everything asked for so far has run afterwards.
    void synchronize();

private:
    using HighlightRequests = std::vector<Work>;

    void postRequests();
    void flushRequests();

    std::unique_ptr<HighlightRequests> m_pending;
    int m_inlineCount = 0; ///< changes that ran at once since the last synchronisation
    bool m_idle = true;    ///< no batch has been posted since
    std::mutex m_mutex;
    /// What has run names scene nodes, which only the main thread may let go of.
    std::vector<std::unique_ptr<HighlightRequests>> m_finished;
};
