/*
 * Keeps images that went out of use ready for a later request, separately for each database. A
 * record begins with an acquire() that names an owner and ends when the last pin is released;
 * without a record, nothing can be parked or taken. Parked images age with each endPass().
 */
#include "shading/GsRasterImageRegistry.h"

#include <algorithm>

GsRasterImageRegistry& GsRasterImageRegistry::get() {
    static GsRasterImageRegistry registry;
    return registry;
}

bool GsRasterImageRegistry::acquire(int64_t database, const GsModel* owner) {
    auto record = m_records.find(database);
    if (record == m_records.end()) {
        if (!owner)
            return false;
        record = m_records.try_emplace(database).first;
        record->second.owner = owner;
    }
    ++record->second.pins;
    return true;
}

void GsRasterImageRegistry::release(int64_t database, const GsModel* owner) {
    const auto record = m_records.find(database);
    if (record == m_records.end())
        return;
    // Only the model that made the record is its owner. Other pins keep the record alive after
    // that model has gone.
    if (record->second.owner == owner)
        record->second.owner = nullptr;
    if (--record->second.pins == 0) {
        const Record last = std::move(record->second); // the images go once the record is out of the way
        m_records.erase(record);
    }
}

void GsRasterImageRegistry::purge(int64_t database, uint64_t imageId) {
    const auto record = m_records.find(database);
    if (record == m_records.end())
        return;
    std::erase_if(record->second.parked, [=](const Entry& entry) { return entry.image->imageId() == imageId; });
    // Remembered until the pass ends, so an image that comes back after the purge is refused by
    // park().
    record->second.purgedIds.insert(imageId);
}

void GsRasterImageRegistry::park(int64_t database, std::unique_ptr<GsParkedImage> image) {
    constexpr uint32_t kPasses = 16;
    const auto record = m_records.find(database);
    // A refused image is deleted with the parameter when the call returns.
    if (record != m_records.end() && image && !record->second.purgedIds.contains(image->imageId()))
        record->second.parked.push_back({std::move(image), kPasses});
}

std::unique_ptr<GsParkedImage> GsRasterImageRegistry::take(int64_t database, uint64_t imageId) {
    const auto record = m_records.find(database);
    if (record == m_records.end())
        return nullptr;
    auto& parked = record->second.parked;
    const auto found = std::ranges::find(parked, imageId, [](const Entry& entry) { return entry.image->imageId(); });
    if (found == parked.end())
        return nullptr;
    std::unique_ptr<GsParkedImage> image = std::move(found->image);
    // The emptied entry has to go, because other methods call imageId() on each entry's image.
    parked.erase(found);
    return image;
}

void GsRasterImageRegistry::endPass(int64_t database) {
    const auto record = m_records.find(database);
    if (record == m_records.end())
        return;
    record->second.purgedIds.clear();
    // Compared before counting down: an image parked with 16 survives 16 calls and goes with the
    // 17th.
    std::erase_if(record->second.parked, [](Entry& entry) { return entry.passesLeft-- == 0; });
}

size_t GsRasterImageRegistry::parkedCount(int64_t database) const {
    const auto record = m_records.find(database);
    return record == m_records.end() ? 0 : record->second.parked.size();
}
