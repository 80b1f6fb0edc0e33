/*
 * Links each slot that gets an object into one list, the newest first, so that the kernel's
 * objects can be deleted in that order.
 */
#include "common/GsSlot.h"

#include <mutex>

namespace {
std::mutex lock;
GsSlotBase* lastFilled = nullptr;
} // namespace

void* GsSlotBase::exchange(void* object) {
    if (object) {
        std::lock_guard guard(lock);
        if (!m_listed) {
            m_listed = true;
            m_next = std::exchange(lastFilled, this);
        }
    }
    void* old = m_object.exchange(object);
    // ensure() stores its object before calling, so the same pointer here means that nothing was
    // replaced.
    return old == object ? nullptr : old;
}

void GsSlotBase::clearAll() {
    GsSlotBase* kept = nullptr;
    GsSlotBase** keptEnd = &kept;
    while (true) {
        GsSlotBase* slot;
        {
            // The lock ends before the deleter runs, because filling a slot there takes it again.
            std::lock_guard guard(lock);
            slot = lastFilled;
            if (!slot)
                break;
            lastFilled = slot->m_next;
            slot->m_next = nullptr;
            slot->m_listed = slot->m_life != GsSlotLife::Kernel;
        }
        if (slot->m_listed) {
            *keptEnd = slot;
            keptEnd = &slot->m_next;
        } else if (void* object = slot->m_object.exchange(nullptr)) {
            slot->m_delete.load()(object); // may fill or empty other slots
        }
    }
    std::lock_guard guard(lock);
    lastFilled = kept;
}
