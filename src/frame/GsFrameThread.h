#pragma once

#include "common/GsGlobals.h"
#include "threads/GsQueueBasedThread.h"

#include <atomic>

/// The draw thread as this room knows it: a queue to hand work to. Null while none runs.
inline std::atomic<GsRequestBasedThread*> frameThread{nullptr};

/// Sent from the main thread, done at once elsewhere and while no draw thread runs.
template <typename Work>
auto onFrameThread(const char* name, Work&& work) {
    GsRequestBasedThread* thread = frameThread;
    return thread && GsGlobals::get().onMainThread() ? thread->send(name, work) : work();
}
