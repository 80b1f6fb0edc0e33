/// The host's source of drawable events: tells every reactor, in order of registration. Works before main and after it.
#pragma once
#include "host/Forward.h"
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

class ZxGiDrawableEvent {
public:
    static ZxGiDrawableEvent* instance();
    /// Not owned; a second removal does nothing.
    void addReactor(ZxGiDrawableReactor* reactor);
    void removeReactor(ZxGiDrawableReactor* reactor);

    /// Around every synchronous regeneration, on the main thread.
    void beginRegen(ZxGiDrawable* drawable, int code) { regenDepth.store(regenDepth + 1, std::memory_order_relaxed); }
    void endRegen(ZxGiDrawable* drawable) { regenDepth.store(regenDepth - 1, std::memory_order_relaxed); }
    std::atomic<int> regenDepth = 0; // begins less ends

    void modified(const ZxGiDrawable* drawable, ZxDbObjectId parent);
    void erased(const ZxGiDrawable* drawable, ZxDbObjectId parent);
    void destroyed(const ZxGiDrawable* drawable);
    void replaced(const ZxGiDrawable* old, const ZxGiDrawable* now);
    void added(const ZxGiDrawable* drawable, ZxDbObjectId parent, ZxDbDatabase* database);

private:
    template <class F>
    void tell(F&& call);

    using Reactors = std::vector<ZxGiDrawableReactor*>;
    template <class F>
    void change(F&& change);

    std::mutex m_mutex; // of changes to the list
    /// Every list there has been: events are told from the last one without a lock, and one may still be under way.
    /// Reactors come and go seldom.
    std::vector<std::unique_ptr<const Reactors>> m_lists;
    std::atomic<const Reactors*> m_reactors = nullptr;
};
