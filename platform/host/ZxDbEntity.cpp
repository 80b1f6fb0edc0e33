/*
 * Gives an entity that has no linetype the by-layer one of its database when it is added, and
 * hands entities to the traits.
 */
#include "host/ZxDbEntity.h"

#include "host/ZxDbDatabase.h"
#include "host/ZxGiDrawableTraits.h"

void ZxDbEntity::wasAdded(const wchar_t*) {
    if (m_linetype.isNull())
        m_linetype = database()->byLayerLinetype();
}

uint32_t ZxDbEntity::setAttributes(ZxGiDrawableTraits* traits) {
    traits->setupForEntity(this);
    return kEntity;
}
