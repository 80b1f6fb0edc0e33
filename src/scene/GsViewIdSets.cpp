/*
 * Keeps the union and its stamp in step with the sets of the views: the stamp moves only when an
 * id enters the union or leaves it.
 */
#include "scene/GsViewIdSets.h"

#include "common/GsChangeCounter.h"

#include <algorithm>

void GsViewIdSets::add(const GsViewState* view, ZxDbObjectId id) {
    m_views[view].insert(id);
    if (m_union.insert(id).second)
        m_stamp = GsChangeCounter::next();
}

void GsViewIdSets::remove(const GsViewState* view, ZxDbObjectId id) {
    const auto entry = m_views.find(view);
    if (entry == m_views.end())
        return;
    entry->second.erase(id);
    // This view's set has lost the id by now; while another view still has it, union and stamp
    // stay.
    if (std::ranges::none_of(m_views, [&](const auto& other) { return other.second.contains(id); }) &&
        m_union.erase(id) != 0)
        m_stamp = GsChangeCounter::next();
}

void GsViewIdSets::remove(const GsViewState* view) {
    const auto entry = m_views.find(view);
    if (entry == m_views.end())
        return;
    // A copy, because remove(view, id) erases from the set that the loop would be walking.
    const std::set<ZxDbObjectId> ids = entry->second;
    for (ZxDbObjectId id : ids)
        remove(view, id);
    m_views.erase(view);
}
