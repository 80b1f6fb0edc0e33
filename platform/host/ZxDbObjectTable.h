/// The objects of all databases by id, behind the calls of ZxDbObjectId. Main thread; never destroyed.
#pragma once
#include "host/ZxDbObjectId.h"
#include <memory>
#include <vector>

class ZxDbObject;

/// Ids are given in order and never again, so their places are found by counting. Pages without objects take no room.
class ZxDbObjectTable {
public:
    /// Null when there is none.
    ZxDbObject* find(ZxDbObjectId id) const {
        const uint64_t page = id.value() / kPageSize;
        return page < m_pages.size() && m_pages[page] ? m_pages[page]->objects[id.value() % kPageSize] : nullptr;
    }
    /// Enters the object under an id of its own.
    ZxDbObjectId add(ZxDbObject* object);
    void remove(ZxDbObjectId id);

private:
    static constexpr uint64_t kPageSize = 1024;
    struct Page {
        ZxDbObject* objects[kPageSize] = {};
        uint64_t count = 0;
    };
    std::vector<std::unique_ptr<Page>> m_pages;
    uint64_t m_last = 0xFF;
};

inline ZxDbObjectTable& zxdbObjectTable() {
    static auto* const table = new ZxDbObjectTable;
    return *table;
}
inline ZxDbObject* zxdbFindObject(ZxDbObjectId id) { return zxdbObjectTable().find(id); }
