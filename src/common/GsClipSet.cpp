/*
 * Copying a set asks each entity for a copy(), while moving one only passes the pointers on.
 */
#include "common/GsClipSet.h"

#include "host/ZxGeEntity3d.h"

#include <utility>

GsClipSet::GsClipSet() = default;
GsClipSet::GsClipSet(GsClipSet&&) noexcept = default;
GsClipSet::~GsClipSet() = default;

GsClipSet::GsClipSet(const GsClipSet& other) : enabled(other.enabled), signature(other.signature) {
    // Null entries are dropped, so a copy may hold fewer entities.
    for (const auto& entity : other.entities)
        if (entity)
            entities.emplace_back(entity->copy());
}

GsClipSet& GsClipSet::operator=(GsClipSet other) noexcept {
    enabled = other.enabled;
    signature = other.signature;
    std::swap(entities, other.entities);
    return *this;
}
