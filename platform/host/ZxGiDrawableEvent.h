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

    std::mutex m_mutex;
    std::shared_ptr<const std::vector<ZxGiDrawableReactor*>> m_reactors =
        std::make_shared<std::vector<ZxGiDrawableReactor*>>();
};
