#pragma once

#include "common/GsRefCounted.h"

#include <atomic>
#include <cstdint>

class GsQueueBasedThread;

/// Work that travels to one of the system's threads. Made by the poster with count 0, one reference a holder, freed by
/// whoever runs it.
class GsThreadRequest : public GsRefCounted {
public:
    /// Tag of the kinds that a thread looks up in its own queue; null for all others.
    virtual const void* typeId() const { return nullptr; }
    /// How the request runs; the body is process().
    virtual void callProcessImp() = 0;
    virtual void process() = 0;
    /// Hooks of the performance log, called only while it is on.
    virtual void afterProcess() {}
    virtual void onPost() {}
    /// The type name of the request's class, unless it says more.
    virtual const char* name() const;
    /// The request will never run: its thread has ended.
    virtual void drop() {}

    void callProcess();

    /// Whether the hooks are called; set once at start-up.
    static inline std::atomic<bool> performanceLog{false};
};

/// Posted and forgotten.
class GsThreadAsynchronousRequest : public GsThreadRequest {
public:
    void callProcessImp() override { process(); }
};

/// Sent: the sender waits until the request has run, and serves its own queue meanwhile. Results stay in fields of the
/// request, which the sender reads afterwards.
class GsThreadSynchronousRequest : public GsThreadRequest {
public:
    void callProcessImp() override;
    void drop() override { complete(); }

private:
    friend class GsQueueBasedThread;
    void complete();

    GsQueueBasedThread* m_sender = nullptr; ///< null: a thread without a queue, which waits on m_done itself
    std::atomic<bool> m_done{false};
};
