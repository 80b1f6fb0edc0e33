/*
 * Keeps one stamp per view in a locked map. Touching a view only raises a flag, and the next
 * stampOf() turns it into a new counter value, so many touches between two questions use up one
 * stamp.
 */
#include "common/GsViewStampTable.h"

#include "common/GsChangeCounter.h"

#include <mutex>
#include <unordered_map>

namespace {

struct Table {
    std::mutex mutex;
    std::unordered_map<const GsView*, GsViewStampTable::Stamp> stamps; // which stay in their places
};

Table& table() {
    static Table table;
    return table;
}

} // namespace

GsViewStampTable::Entry::Entry(const GsView* view)
    : m_view(view), m_stamp([view]() -> Stamp& {
          const std::lock_guard lock(table().mutex);
          return table().stamps[view];
      }()) {}

GsViewStampTable::Entry::~Entry() {
    const std::lock_guard lock(table().mutex);
    table().stamps.erase(m_view);
}

uint64_t GsViewStampTable::stampOf(const GsView* view) {
    const std::lock_guard lock(table().mutex);
    const auto found = table().stamps.find(view);
    if (found == table().stamps.end())
        return 0;
    Stamp& stamp = found->second;
    // Clears the flag before drawing the stamp, so a later touch shows at the next question.
    if (stamp.isDue.exchange(false))
        stamp.value = GsChangeCounter::next();
    return stamp.value;
}
