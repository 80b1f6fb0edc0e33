/*
 * Runs highlighting work in the caller until the inline allowance is used up, then gathers it into
 * batches for the worker. Of 100 changes with an own thread, 16 run at once, 64 go out as two
 * batches and 20 stay pending until synchronize, which runs them in the caller.
 */
#include "threads/GsHighlightThread.h"

#include <utility>

namespace {
constexpr int kMostInline = 16;
constexpr size_t kBatch = 32;
} // namespace

GsHighlightThread::GsHighlightThread() : GsRequestBasedThread("GS Highlight Thread", true) {}
GsHighlightThread::~GsHighlightThread() {
    synchronize();
    stop();
}

void GsHighlightThread::enqueue(Work work) {
    if (!hasOwnThread() || m_inlineCount < kMostInline) {
        ++m_inlineCount;
        work();
        return;
    }
    if (!m_pending) {
        m_pending = std::make_unique<HighlightRequests>();
        m_pending->reserve(kBatch);
    }
    m_pending->push_back(std::move(work));
    if (m_pending->size() == kBatch)
        postRequests();
}

void GsHighlightThread::postRequests() {
    m_idle = false;
    post("highlight", [this, batch = std::move(m_pending)]() mutable {
        for (const Work& work : *batch)
            work();
        const std::lock_guard lock(m_mutex);
        m_finished.push_back(std::move(batch));
    });
}

void GsHighlightThread::synchronize() {
    if (m_idle && !m_pending)
        return;
    flushRequests();
    // Reset only after the flush: work enqueued while it waits must still queue up, not run ahead
    // of earlier batches.
    m_inlineCount = 0;
}

void GsHighlightThread::flushRequests() {
    // The wait serves the main thread's own requests, which may come back here: they wait, too.
    if (!m_idle)
        send("HighlightThread waitToFinish", [] {});
    m_idle = true;
    if (const auto pending = std::exchange(m_pending, nullptr))
        for (const Work& work : *pending)
            work();
    const std::lock_guard lock(m_mutex);
    m_finished.clear();
}
