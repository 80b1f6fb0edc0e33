/*
 * Defines the shared identity mapper and empty map, and compares mappers member by member, the
 * matrix entry by entry without tolerance.
 */
#include "host/ZxGiMapper.h"

#include "host/ZxGiMaterialMap.h"

#include <algorithm>

// Both are constant-initialised, so static objects elsewhere may use them whatever the order of
// initialisation.
constinit const ZxGiMapper ZxGiMapper::kIdentity;
constinit const ZxGiMaterialMap ZxGiMaterialMap::kNull;

bool ZxGiMapper::operator==(const ZxGiMapper& other) const {
    return m_projection == other.m_projection && m_uTiling == other.m_uTiling && m_vTiling == other.m_vTiling &&
           m_autoTransform == other.m_autoTransform &&
           std::equal(&m_transform.entry[0][0], &m_transform.entry[0][0] + 16, &other.m_transform.entry[0][0]);
}
