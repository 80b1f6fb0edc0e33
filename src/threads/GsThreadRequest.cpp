#include "threads/GsThreadRequest.h"

#include "threads/GsQueueBasedThread.h"

#include <typeinfo>

namespace {
/// Tells a waiting sender, on its own thread, that its request has run. The sender's send holds the request until then.
class Complete final : public GsThreadAsynchronousRequest {
public:
    explicit Complete(std::atomic<bool>& done) : m_done(done) {}
    void process() override { m_done = true; }
    void drop() override { m_done = true; }
    const char* name() const override { return "CompleteRequest"; }

private:
    std::atomic<bool>& m_done;
};
} // namespace

const char* GsThreadRequest::name() const { return typeid(*this).name(); }

void GsThreadRequest::callProcess() {
    callProcessImp();
    if (performanceLog)
        afterProcess();
}

void GsThreadSynchronousRequest::callProcessImp() {
    process();
    complete();
}

void GsThreadSynchronousRequest::complete() {
    if (m_sender && !m_sender->isCurrent()) {
        m_sender->m_queue.push(0, GsThreadRequestQueue::kFront, new Complete(m_done));
        return;
    }
    m_done = true;
    m_done.notify_all();
}
