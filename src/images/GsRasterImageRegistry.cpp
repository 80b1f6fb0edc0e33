/*
 * Keeps device images by database, so that drawables with the same definition and pixels get the
 * same object. A record lasts from the first acquire with an owner to the release of its last pin.
 * During a pass deviceImage finds or builds images; purge drops those of one id and bars it from
 * being kept, and endPass lifts that bar and ages what nobody else holds.
 */
#include "images/GsRasterImageRegistry.h"

#include <algorithm>

namespace {
constexpr uint32_t kPasses = 16;
} // namespace

GsRasterImageRegistry& GsRasterImageRegistry::get() {
    static GsRasterImageRegistry registry;
    return registry;
}

bool GsRasterImageRegistry::acquire(int64_t database, const GsSceneModel* owner) {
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

void GsRasterImageRegistry::release(int64_t database, const GsSceneModel* owner) {
    const auto record = m_records.find(database);
    if (record == m_records.end())
        return;
    // Cleared even while other pins remain, so that the record doesn't point to a model that has
    // let go.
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
    std::erase_if(record->second.kept, [=](const Entry& entry) { return entry.imageId == imageId; });
    // Until endPass a request for this id gets a new image that isn't kept.
    record->second.purgedIds.insert(imageId);
}

VYR::Objects::AutoPtr<GsRasterImageRegistry::DeviceImage>
GsRasterImageRegistry::deviceImage(int64_t database, uint64_t imageId, const Imvo::Image& pixels, DeviceImage::Rgb ink,
                                   DeviceImage::Rgb paper) {
    const auto record = m_records.find(database);
    const bool isShared = record != m_records.end() && imageId != 0 && !record->second.purgedIds.contains(imageId);
    // A definition may come back with other pixels or with its alpha hidden, so the pixel address
    // and hasAlpha have to match too.
    if (isShared)
        for (Entry& entry : record->second.kept)
            if (entry.imageId == imageId && entry.image->image().pixelData() == pixels.pixelData() &&
                entry.image->image().dataModel()->hasAlpha() == pixels.dataModel()->hasAlpha() &&
                (!entry.image->isBitonal() || (entry.ink == ink && entry.paper == paper)))
                return entry.image;
    const VYR::Objects::AutoPtr<DeviceImage> image = new DeviceImage(pixels, ink, paper);
    if (isShared)
        record->second.kept.push_back({imageId, ink, paper, image, kPasses});
    return image;
}

void GsRasterImageRegistry::endPass(int64_t database) {
    const auto record = m_records.find(database);
    if (record == m_records.end())
        return;
    record->second.purgedIds.clear();
    std::erase_if(record->second.kept, [](Entry& entry) {
        // One reference is the registry's own; a second means that the image is in use, and its
        // count starts again.
        if (entry.image->RefCount() > 1) {
            entry.passesLeft = kPasses;
            return false;
        }
        // Compared before it is lowered: from 16, an unused image outlasts 16 passes and goes in
        // the 17th.
        return entry.passesLeft-- == 0;
    });
}

size_t GsRasterImageRegistry::keptCount(int64_t database) const {
    const auto record = m_records.find(database);
    return record == m_records.end() ? 0 : record->second.kept.size();
}
