#pragma once

#include "render/geometry/Matrix4.h"
#include "scene/GsGeometry.h"
#include "shading/GsMapper.h"

#include <array>
#include <optional>
#include <vector>

class GsAttributeContext;

/// How the pictures and patterns of the material in force lie on faces that bring no texture coordinates: each by its
/// own mapper, or that of the entity, fitted to the whole entity. Made on the main thread, used on any.
class GsTextureMapping {
public:
    /// Nothing for what shows neither pictures nor patterns, or has coordinates of its own for them; patterns always
    /// need places.
    static std::optional<GsTextureMapping> of(GsAttributeContext& context, VYR::Devices::EffectInstance* effect,
                                              const GsGeometry& geometry, bool hasOwn = false);

    /// Meshes with equal keys lie alike.
    using Key = std::array<uint64_t, 8>;
    const Key& key() const { return m_key; }
    /// Gives the mesh its coordinates. Its positions count from the origin; without normals of faces, boxes become
    /// planes.
    void apply(VYR::Devices::IConsolidateableGeom& mesh, const VYR::Objects::double3& origin, bool hasFaces) const;

private:
    GsTextureMapping(GsAttributeContext& context, const GsGeometry& geometry);
    /// Where the maps of a material lie, by the field of the vertices that tells it.
    struct Place {
        uint32_t usage = 0;
        GsMapper::Projection projection = GsMapper::kInherited;
        bool isSolid = false;
        VYR::Objects::Matrix4<double> toPicture;
    };
    static Place placeOf(const GsMapper& map, const GsMapper* entity, const GsBounds& box);

    std::vector<Place> m_places;
    Key m_key;
};
