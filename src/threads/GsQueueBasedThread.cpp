/*
 * Serves request queues and carries calls between threads. A posted request is queued or run in
 * place, and a sent one makes the sender wait while it serves its own queue, so two threads can
 * send to each other without blocking for good. An empty request marks the end of a queue's
 * service.
 */
#include "threads/GsQueueBasedThread.h"

namespace {
thread_local GsQueueBasedThread* currentThread = nullptr;
}

GsQueueBasedThread* GsQueueBasedThread::current() { return currentThread; }

GsQueueBasedThread::GsQueueBasedThread(const char* name, bool wantOwnThread) : GsThreadBase(name, wantOwnThread) {
    // An object that wants no thread serves the constructing one. A worker that wanted a thread
    // but got none uses the queue of the object bound there.
    if (!wantOwnThread)
        currentThread = this;
    else if (!hasOwnThread())
        m_host = currentThread;
    startThread();
}

GsQueueBasedThread::~GsQueueBasedThread() {
    stop();
    m_queue.close();
    if (currentThread == this)
        currentThread = nullptr;
}

void GsQueueBasedThread::run() {
    currentThread = this;
    while (!m_stop) {
        GsThreadRequestQueue::Request request = m_queue.pop();
        if (!request)
            break;
        processRequest(*request);
    }
    m_queue.close();
    currentThread = nullptr;
}

void GsQueueBasedThread::runInPlace(GsThreadRequest& request) {
    GsPtr<GsThreadRequest> hold(&request);
    request.callProcess();
}

void GsQueueBasedThread::postRequest(int priority, uint8_t key, GsPtr<GsThreadRequest> request, bool forceQueue) {
    if (!request)
        return;
    if (GsThreadRequest::performanceLog)
        request->onPost();
    if (!hasOwnThread() && isCurrent() && !forceQueue)
        runPosted(std::move(request));
    else
        queue().push(priority, key, std::move(request));
}

void GsQueueBasedThread::sendRequest(GsPtr<GsThreadSynchronousRequest> request, int priority, uint8_t key) {
    // Queueing here would make the thread wait for a request that only it can serve.
    if (isCurrent()) {
        request->m_sender = this;
        runInPlace(*request);
        return;
    }
    request->m_sender = currentThread;
    if (GsThreadRequest::performanceLog)
        request->onPost();
    queue().push(priority, key, request);
    if (currentThread)
        currentThread->serveUntil(request->m_done);
    else
        request->m_done.wait(false);
}

void GsQueueBasedThread::serveUntil(const std::atomic<bool>& done) {
    while (!done) {
        GsThreadRequestQueue::Request request;
        if (!m_queue.popUnless(done, request))
            continue;
        if (request)
            processRequest(*request);
        else
            m_stop = true; // run() ends once the caller has returned to it
    }
}

bool GsQueueBasedThread::serveOne() {
    GsThreadRequestQueue::Request request;
    if (!m_queue.tryPop(request))
        return false;
    if (request)
        processRequest(*request);
    return true;
}

void GsQueueBasedThread::stop() {
    if (!m_thread.joinable())
        return;
    // Set before the stop request is queued, so that ended() finds whom to wake however soon the
    // thread finishes.
    m_stopper = currentThread;
    m_queue.push(1, GsThreadRequestQueue::kFront, nullptr);
    release();
    if (currentThread)
        currentThread->serveUntil(m_ended); // the thread may be waiting for an answer from here
    m_thread.join();
}

void GsQueueBasedThread::ended() {
    // The flag precedes the wake, because the stopper checks it again on waking and would
    // otherwise go back to sleep.
    m_ended = true;
    if (GsQueueBasedThread* stopper = m_stopper)
        stopper->m_queue.wake();
}
