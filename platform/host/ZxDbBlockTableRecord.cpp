/*
 * Draws a block by opening its entities one after another for the draw's geometry, and measures it
 * by joining their boxes. Both go from ids to objects anew each time, and pass over entities they
 * can't reach.
 */
#include "host/ZxDbBlockTableRecord.h"

#include "host/ZxDbDrawn.h"
#include "host/ZxDbEntity.h"
#include "host/ZxDbExtents.h"
#include "host/ZxDbObjectTable.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"

uint32_t ZxDbBlockTableRecord::setAttributes(ZxGiDrawableTraits*) { return kUsesNesting; }

bool ZxDbBlockTableRecord::worldDraw(ZxGiWorldDraw* draw) {
    // Entities lie far apart in memory: each is on its way while those before it draw.
    const auto fetch = [this](size_t i) {
        // Near the end of the list the index runs past it, and nothing is fetched. The loop
        // touches the object once per 64 bytes.
        if (const ZxDbObject* entity = i < m_entities.size() ? zxdbFindObject(m_entities[i]) : nullptr)
            for (size_t line = 0; line < sizeof(ZxDbDrawn<ZxDbEntity>); line += 64)
                __builtin_prefetch(reinterpret_cast<const char*>(entity) + line);
    };
    // By index: drawing may make the host add entities.
    for (size_t i = 0; i < m_entities.size() && !draw->regenAbort(); ++i) {
        fetch(i + 4);
        ZxDbObject* entity = nullptr;
        if (zxdbOpenObject(entity, m_entities[i], ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
            continue;
        draw->geometry().draw(entity);
        // Pairs with the successful open above; entities that failed to open have skipped it.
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
    // With no usable box the caller's extents stay untouched.
    if (any)
        extents = all;
    return any;
}
