#pragma once

#include "threads/GsQueueBasedThread.h"

class GsNode;

/// The worker that applies highlighting in the background. Whoever draws, answers a question about highlights or
/// rebuilds nodes synchronises with it first.
class GsHighlightThread final : public GsRequestBasedThread {
public:
    GsHighlightThread();
    ~GsHighlightThread() override;

    /// Everything asked for so far has been applied afterwards. Main thread.
    void synchronize(bool force);
    /// Whether an erased node must outlive the request that runs now.
    bool defersRelease() const { return false; }
    void deferRelease(GsNode* node);
};
