#include "host/ZxGiDrawableEvent.h"

#include "host/ZxGiDrawableReactor.h"

#include <algorithm>

ZxGiDrawableEvent* ZxGiDrawableEvent::instance() {
    static auto* const event = new ZxGiDrawableEvent;
    return event;
}

void ZxGiDrawableEvent::addReactor(ZxGiDrawableReactor* reactor) {
    if (!reactor)
        return;
    std::lock_guard lock(m_mutex);
    auto reactors = std::make_shared<std::vector<ZxGiDrawableReactor*>>(*m_reactors);
    if (std::find(reactors->begin(), reactors->end(), reactor) == reactors->end())
        reactors->push_back(reactor);
    m_reactors = std::move(reactors);
}

void ZxGiDrawableEvent::removeReactor(ZxGiDrawableReactor* reactor) {
    std::lock_guard lock(m_mutex);
    auto reactors = std::make_shared<std::vector<ZxGiDrawableReactor*>>(*m_reactors);
    std::erase(*reactors, reactor);
    m_reactors = std::move(reactors);
}

/// Reactors may come and go while an event is told: it reaches those that were there at its begin.
template <class F>
void ZxGiDrawableEvent::tell(F&& call) {
    std::shared_ptr<const std::vector<ZxGiDrawableReactor*>> reactors;
    {
        std::lock_guard lock(m_mutex);
        reactors = m_reactors;
    }
    for (ZxGiDrawableReactor* reactor : *reactors)
        call(*reactor);
}

void ZxGiDrawableEvent::modified(const ZxGiDrawable* drawable, ZxDbObjectId parent) {
    tell([&](ZxGiDrawableReactor& reactor) { reactor.modified(drawable, parent); });
}

void ZxGiDrawableEvent::erased(const ZxGiDrawable* drawable, ZxDbObjectId parent) {
    tell([&](ZxGiDrawableReactor& reactor) { reactor.erased(drawable, parent); });
}

void ZxGiDrawableEvent::destroyed(const ZxGiDrawable* drawable) {
    tell([&](ZxGiDrawableReactor& reactor) { reactor.destroyed(drawable); });
}

void ZxGiDrawableEvent::replaced(const ZxGiDrawable* old, const ZxGiDrawable* now) {
    tell([&](ZxGiDrawableReactor& reactor) { reactor.replaced(old, now); });
}

void ZxGiDrawableEvent::added(const ZxGiDrawable* drawable, ZxDbObjectId parent, ZxDbDatabase* database) {
    tell([&](ZxGiDrawableReactor& reactor) { reactor.added(drawable, parent, database); });
}
