/*
 * Hands seven properties of an entity, one by one, to the traits' own setters; for a null entity
 * none is called.
 */
#include "host/ZxGiDrawableTraits.h"

#include "host/ZxDbEntity.h"

void ZxGiDrawableTraits::setupForEntity(ZxDbEntity* entity) {
    if (!entity)
        return;
    setLayer(entity->layerId());
    setTrueColor(entity->color());
    setLineType(entity->linetypeId());
    setLineTypeScale(entity->linetypeScale());
    setLineWeight(entity->lineWeight());
    setTransparency(entity->transparency());
    setMaterial(entity->materialId());
}
