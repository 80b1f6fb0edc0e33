#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

class GsModel;

/// What the registry keeps of a raster image that nobody shows at the moment.
class GsParkedImage {
public:
    virtual ~GsParkedImage() = default;
    virtual uint64_t imageId() const = 0;
};

/// Raster images of each database that have just gone out of use: they wait for a few passes, since the next
/// regeneration usually asks for them again. A record lives while a model pins it. Main thread.
class GsRasterImageRegistry {
public:
    static GsRasterImageRegistry& get();
    static int64_t keyOf(const void* database) { return reinterpret_cast<intptr_t>(database); }

    /// Pins the database's record. Without an owner none is made; false then.
    bool acquire(int64_t database, const GsModel* owner);
    void release(int64_t database, const GsModel* owner);

    /// The image must not be kept any longer.
    void purge(int64_t database, uint64_t imageId);
    /// Keeps the image for a while, or deletes it.
    void park(int64_t database, std::unique_ptr<GsParkedImage> image);
    /// Takes a parked image back; null when there is none.
    std::unique_ptr<GsParkedImage> take(int64_t database, uint64_t imageId);
    /// After a pass of a view: the images age, and purged ids may be kept again.
    void endPass(int64_t database);
    size_t parkedCount(int64_t database) const;

private:
    struct Entry {
        std::unique_ptr<GsParkedImage> image;
        uint32_t passesLeft;
    };
    struct Record {
        uint32_t pins = 0;
        const GsModel* owner = nullptr;
        std::set<uint64_t> purgedIds;
        std::vector<Entry> parked;
    };
    std::map<int64_t, Record> m_records;
};
