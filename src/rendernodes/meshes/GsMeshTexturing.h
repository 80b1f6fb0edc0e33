#pragma once

#include "render/Forward.h"
#include "scene/GsGeometry.h"

#include <array>

class GsAttributeContext;
class GsMapper;

/// How the pictures of the material in force lie on faces that bring no texture coordinates: its own mapper, or that of
/// the entity, fitted to the whole entity. Main thread.
class GsTextureMapping {
public:
    explicit GsTextureMapping(GsAttributeContext& context, const GsGeometry& geometry);

    /// Meshes with equal keys lie alike.
    using Key = std::array<uint64_t, 8>;
    const Key& key() const { return m_key; }
    /// Gives the mesh its coordinates. Its positions count from the origin; without normals of faces, boxes become
    /// planes.
    void apply(VYR::Devices::IConsolidateableGeom& mesh, const VYR::Objects::double3& origin, bool hasFaces) const;

private:
    const GsMapper* m_entity = nullptr;
    const GsMapper* m_material = nullptr;
    GsBounds m_box;
    Key m_key;
};
