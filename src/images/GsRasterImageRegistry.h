#pragma once

#include "images/GsImvoImage.h"
#include "render/objects/AutoPtr.h"

#include <map>
#include <set>
#include <vector>

class GsSceneModel;

/// The pictures behind the raster images of each database, so that all that show the same share their tiles. Those out
/// of use wait for a few passes, since the next regeneration usually asks for them again. A record lives while a model
/// pins it. Main thread.
class GsRasterImageRegistry {
public:
    using DeviceImage = GsImageHelper::GsImvoImage;

    static GsRasterImageRegistry& get();
    static int64_t keyOf(const void* database) { return reinterpret_cast<intptr_t>(database); }

    /// Pins the database's record. Without an owner none is made; false then.
    bool acquire(int64_t database, const GsSceneModel* owner);
    void release(int64_t database, const GsSceneModel* owner);

    /// The image must not be kept any longer.
    void purge(int64_t database, uint64_t imageId);
    /// The picture of an image definition as the device reads it; the colours count for bitonal ones. It is shared when
    /// the definition still has the same pixels.
    VYR::Objects::AutoPtr<DeviceImage> deviceImage(int64_t database, uint64_t imageId, const Imvo::Image& pixels,
                                                   DeviceImage::Rgb ink, DeviceImage::Rgb paper);
    /// After a pass of a view: images out of use age, and purged ids may be kept again.
    void endPass(int64_t database);
    size_t keptCount(int64_t database) const;

private:
    struct Entry {
        uint64_t imageId;
        DeviceImage::Rgb ink, paper;
        VYR::Objects::AutoPtr<DeviceImage> image;
        uint32_t passesLeft;
    };
    struct Record {
        uint32_t pins = 0;
        const GsSceneModel* owner = nullptr;
        std::set<uint64_t> purgedIds;
        std::vector<Entry> kept;
    };
    std::map<int64_t, Record> m_records;
};
