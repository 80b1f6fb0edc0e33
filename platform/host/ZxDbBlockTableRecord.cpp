#include "host/ZxDbBlockTableRecord.h"

#include "host/ZxDbExtents.h"
#include "host/ZxDbObjectTable.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"

uint32_t ZxDbBlockTableRecord::setAttributes(ZxGiDrawableTraits*) { return kUsesNesting; }

bool ZxDbBlockTableRecord::worldDraw(ZxGiWorldDraw* draw) {
    // By index: drawing may make the host add entities.
    for (size_t i = 0; i < m_entities.size() && !draw->regenAbort(); ++i) {
        ZxDbObject* entity = nullptr;
        if (zxdbOpenObject(entity, m_entities[i], ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
            continue;
        draw->geometry().draw(entity);
        entity->close();
    }
    return true;
}

bool ZxDbBlockTableRecord::bounds(ZxDbExtents& extents) const {
    bool any = false;
    ZxDbExtents all;
    for (ZxDbObjectId id : m_entities) {
        const ZxDbObject* entity = zxdbFindObject(id);
        ZxDbExtents box;
        if (!entity || entity->isErased() || !entity->bounds(box))
            continue;
        all.addPoint(box.minPoint());
        all.addPoint(box.maxPoint());
        any = true;
    }
    if (any)
        extents = all;
    return any;
}
