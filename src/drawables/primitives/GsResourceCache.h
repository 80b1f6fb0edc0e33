#pragma once

#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

#include <chrono>
#include <cstdint>
#include <map>
#include <memory>

/// Lets go of an object of the render library where that may be done: on the draw thread while there is one.
void releaseOnDrawThread(VYR::Objects::ARefCounted* object);
/// Milliseconds of the render library's clock.
int64_t resourceClockTicks();

/// Keeps render resources that are expensive to make, by key, and drops those that weren't used for a while when there
/// are too many. Used by the thread that builds render nodes; the resources go through the draw thread.
template <typename T>
class GsResourceCache {
public:
    GsResourceCache() = default;
    /// For few large resources.
    explicit GsResourceCache(float purgeFraction)
        : m_idleTicks(10000), m_maxEntries(10), m_purgeFraction(purgeFraction) {}
    GsResourceCache(const GsResourceCache&) = delete;
    ~GsResourceCache() { releaseAll(); }

    /// Null when there is none.
    T* findAndTouch(uint64_t key) {
        if (!m_entries)
            return nullptr;
        const auto found = m_entries->find(key);
        if (found == m_entries->end())
            return nullptr;
        found->second.lastUse = resourceClockTicks();
        return found->second.resource.Get();
    }
    void insert(uint64_t key, T* resource) {
        if (size() + 1 >= m_maxEntries)
            purgeIdle();
        if (!m_entries)
            m_entries = std::make_unique<Entries>();
        Entry& entry = (*m_entries)[key];
        release(entry.resource);
        entry = {resource, resourceClockTicks()};
    }
    void remove(uint64_t key) {
        VYR::Objects::AutoPtr<T> resource = take(key);
        release(resource);
    }
    /// Null when there is none.
    VYR::Objects::AutoPtr<T> take(uint64_t key) {
        if (!m_entries)
            return nullptr;
        const auto node = m_entries->extract(key);
        return node ? std::move(node.mapped().resource) : nullptr;
    }
    /// Drops what is idle; when that gains next to nothing, everything.
    void purgeIdle() {
        if (!m_entries)
            return;
        const int64_t now = resourceClockTicks();
        size_t freed = 0;
        for (auto item = m_entries->begin(); item != m_entries->end();) {
            if (now - item->second.lastUse <= m_idleTicks) {
                ++item;
                continue;
            }
            release(item->second.resource);
            item = m_entries->erase(item);
            ++freed;
        }
        if (float(m_maxEntries) * m_purgeFraction >= float(freed))
            releaseAll();
    }
    void releaseAll() {
        if (!m_entries)
            return;
        for (auto& [key, entry] : *m_entries)
            release(entry.resource);
        m_entries.reset();
    }
    size_t size() const noexcept { return m_entries ? m_entries->size() : 0; }

private:
    struct Entry {
        VYR::Objects::AutoPtr<T> resource;
        int64_t lastUse = 0;
    };
    static void release(VYR::Objects::AutoPtr<T>& resource) {
        if (T* object = resource.Detach())
            releaseOnDrawThread(object);
    }

    using Entries = std::map<uint64_t, Entry>;
    std::unique_ptr<Entries> m_entries; ///< most of the many small primitives never have any
    int32_t m_idleTicks = 1000;
    uint32_t m_maxEntries = 10000;
    float m_purgeFraction = 0.05f;
};
