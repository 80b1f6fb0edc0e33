/*
 * Keeps the list of drawable reactors and passes each event to them in the order they were added.
 * A change copies the list under the mutex and publishes the copy; telling an event walks the
 * current list without taking the mutex. Replaced lists stay in `m_lists`, so a walk in progress
 * remains valid.
 */
#include "host/ZxGiDrawableEvent.h"

#include "host/ZxGiDrawableReactor.h"

#include <algorithm>

ZxGiDrawableEvent* ZxGiDrawableEvent::instance() {
    static ZxGiDrawableEvent event;
    return &event;
}

template <class F>
void ZxGiDrawableEvent::change(F&& change) {
    std::lock_guard lock(m_mutex);
    const Reactors* former = m_reactors;
    Reactors reactors = former ? *former : Reactors();
    change(reactors);
    // Lists are kept after replacement, so a change without effect must not store another one.
    if (former && reactors == *former)
        return;
    m_lists.push_back(std::make_unique<const Reactors>(std::move(reactors)));
    // Published last, once the new list is complete and owned.
    m_reactors = m_lists.back().get();
}

void ZxGiDrawableEvent::addReactor(ZxGiDrawableReactor* reactor) {
    change([&](Reactors& reactors) {
        // Null and reactors already in the list are ignored, so adding twice does not tell twice.
        if (reactor && std::find(reactors.begin(), reactors.end(), reactor) == reactors.end())
            reactors.push_back(reactor);
    });
}

void ZxGiDrawableEvent::removeReactor(ZxGiDrawableReactor* reactor) {
    change([&](Reactors& reactors) { std::erase(reactors, reactor); });
}

/// Reactors may come and go while an event is told: it reaches those that were there at its begin.
template <class F>
void ZxGiDrawableEvent::tell(F&& call) {
    // A reactor removed during the walk is still called in it, so it must outlive that event.
    if (const Reactors* reactors = m_reactors)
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
