#pragma once

#include "drawables/attributes/GsAttributes.h"
#include "host/ZxGiMapper.h"
#include "older/KV_Matrix.h"

struct GsBounds;

/// How textures lie on geometry. As an attribute it holds for what is drawn next; each map of a material has one as
/// well. Made on the main thread; a geometry's copy is applied by whoever builds its data.
class GsMapper final : public GsAttribute {
public:
    enum Projection : uint32_t { kInherited = 0, kPlanar, kBox, kGivenMatrix, kCylinder, kSphere };
    enum AutoTransform : uint32_t { kNoneGiven = 0, kFollowsObject, kStays };
    /// In place of a tiling of the older library (0 to 3): the texture keeps its own.
    static constexpr uint32_t kInheritedTiling = ~0u;

    GsMapper();
    /// The host's transform is that of the entity, or that of a material's map.
    explicit GsMapper(const ZxGiMapper& mapper, bool isOfEntity = true);
    /// Values and id; matrices are shared until one is written.
    GsMapper& assign(const GsMapper& other) { return *this = other; }

    void draw(GsViewState& view) override;
    ZxGiMapper toHostMapper() const { return m_host; }

    /// Works out the texture matrix for a piece of geometry with those bounds. This is the geometry's copy.
    void apply(const GsMapper& channel, const GsMapper* entity, const GsBounds& bounds, const KV_Matrix& model);
    /// From the model to the texture.
    const KV_Matrix& textureMatrix() const { return m_texture; }
    /// Neither a matrix nor bounds were there to work from.
    bool hadNoBounds() const { return m_noBounds; }

    /// Tells mappers apart that were made one after the other.
    uint32_t id() const { return m_id; }
    const KV_Matrix& transform() const { return m_transform; }

    Projection projection = kInherited;
    AutoTransform autoTransform = kStays;
    bool usesModelTransform = false;
    uint32_t uTiling = kInheritedTiling, vTiling = kInheritedTiling;
    KV_Matrix working; ///< the given matrix where the projection says so

private:
    ZxGiMapper m_host;
    KV_Matrix m_transform, m_entityTransform, m_texture;
    uint32_t m_id;
    bool m_noBounds = false;
};
