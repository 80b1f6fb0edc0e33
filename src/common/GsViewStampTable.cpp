#include "common/GsViewStampTable.h"

#include "common/GsChangeCounter.h"

#include <mutex>
#include <unordered_map>

namespace {

struct Table {
    std::mutex mutex;
    std::unordered_map<const GsView*, uint64_t> stamps;
};

Table& table() {
    static Table& table = *new Table; // views may go after static objects have gone
    return table;
}

} // namespace

void GsViewStampTable::touch(const GsView* view) {
    const uint64_t stamp = GsChangeCounter::next();
    const std::lock_guard lock(table().mutex);
    table().stamps[view] = stamp;
}

void GsViewStampTable::remove(const GsView* view) {
    const std::lock_guard lock(table().mutex);
    table().stamps.erase(view);
}

uint64_t GsViewStampTable::stampOf(const GsView* view) {
    const std::lock_guard lock(table().mutex);
    const auto found = table().stamps.find(view);
    return found == table().stamps.end() ? 0 : found->second;
}
