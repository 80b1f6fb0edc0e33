/*
 * Carries render steps to a reader, together with the pixel blocks they point to. A block is
 * acquired, filled and pushed, and becomes free through releaseBlock, which push calls itself for
 * a step it drops. Steps and blocks have a lock each.
 */
#include "frame/raytracing/GsTsLumexQueue.h"

#include <new>

void GsTsLumexQueue::push(const LumexRenderedResult& result) {
    std::shared_ptr<LumexRenderedResult> dropped;
    {
        const std::lock_guard lock(m_mutex);
        if ((result.block || result.isFinal || result.failed) && m_values.size() >= kLimit)
            dropped = popLocked();
    }
    // Done after the scope above, so that the two locks are never held together.
    if (dropped)
        releaseBlock(dropped->block);
    GsTsQueue2::push(result);
}

std::shared_ptr<LumexRenderedResult> GsTsLumexQueue::waitAndPop() {
    std::unique_lock lock(m_mutex);
    m_filled.wait(lock, [this] { return m_finished || !m_values.empty(); });
    return popLocked();
}

GsLumexMemoryBlock* GsTsLumexQueue::acquireBlock(size_t pixels, bool several) {
    const std::lock_guard lock(m_blocksMutex);
    try {
        // With several there are three blocks: one waiting in the queue, one with the reader and
        // one to write. Growing a deque at its end leaves the addresses handed out valid.
        if (m_blocks.empty())
            for (size_t i = 0; i < (several ? kLimit + 2 : 1); ++i)
                m_blocks.emplace_back();
        for (GsLumexMemoryBlock& block : m_blocks)
            if (!block.busy || !several) {
                block.pixels.resize(pixels);
                block.busy = true;
                return &block;
            }
    } catch (const std::bad_alloc&) {
        // Answered like any other lack.
    }
    return nullptr;
}

void GsTsLumexQueue::releaseBlock(GsLumexMemoryBlock* block) {
    const std::lock_guard lock(m_blocksMutex);
    if (block)
        block->busy = false;
}

void GsTsLumexQueue::requestStop() {
    const std::lock_guard lock(m_mutex);
    m_stop = true;
}
bool GsTsLumexQueue::isStopRequested() const {
    const std::lock_guard lock(m_mutex);
    return m_stop;
}
void GsTsLumexQueue::finish() {
    const std::lock_guard lock(m_mutex);
    m_finished = true;
    m_filled.notify_all();
    m_end.notify_all();
}
void GsTsLumexQueue::waitFinished() {
    std::unique_lock lock(m_mutex);
    m_end.wait(lock, [this] { return m_finished; });
}
