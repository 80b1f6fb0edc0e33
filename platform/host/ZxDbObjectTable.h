/// The objects of all databases by id, behind the calls of ZxDbObjectId. Main thread; never destroyed.
#pragma once
#include "host/ZxDbObjectId.h"
#include <vector>

class ZxDbObject;

class ZxDbObjectTable {
public:
    /// Ids count up and are never used again, so an id that outlives its object names nothing.
    ZxDbObjectId add(ZxDbObject* object) {
        m_objects.push_back(object);
        return ZxDbObjectId(kFirst + m_objects.size() - 1);
    }
    void remove(ZxDbObjectId id) { m_objects[id.value() - kFirst] = nullptr; }
    ZxDbObject* find(ZxDbObjectId id) const {
        const uint64_t place = id.value() - kFirst;
        return place < m_objects.size() ? m_objects[place] : nullptr;
    }

private:
    static constexpr uint64_t kFirst = 0x100;
    std::vector<ZxDbObject*> m_objects;
};

ZxDbObjectTable& zxdbObjectTable();
/// Null when there is none.
ZxDbObject* zxdbFindObject(ZxDbObjectId id);
