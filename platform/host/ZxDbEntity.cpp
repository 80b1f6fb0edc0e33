#include "host/ZxDbEntity.h"

#include "host/ZxGiDrawableTraits.h"

uint32_t ZxDbEntity::setAttributes(ZxGiDrawableTraits* traits) {
    traits->setupForEntity(this);
    return kEntity;
}
