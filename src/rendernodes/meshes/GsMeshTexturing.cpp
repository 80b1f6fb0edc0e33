/*
 * Works out how the maps of a material lie on a shape and writes matching texture coordinates into
 * its meshes. The factory gives a mapping only where coordinates are needed; the constructor then
 * turns textured maps into places, each a matrix, a projection and a vertex field, and builds the
 * key from mapper ids and bounds. Applying it runs one texturer for each place, and each run
 * starts from the buffers that the one before has left in the mesh. Points are rows, so the
 * leftmost matrix of a product acts first.
 */
#include "rendernodes/meshes/GsMeshTexturing.h"

#include "common/GsMatrixHelpers.h"
#include "render/meshes/AMeshTexturer.h"
#include "render/meshes/SimpleMesh.h"
#include "rendernodes/GsAttributeContext.h"
#include "scene/GsNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"
#include "shading/GsMaterial.h"

#include <algorithm>
#include <bit>
#include <memory>

using namespace VYR::Devices;

namespace {

bool isRound(GsMapper::Projection projection) {
    return projection == GsMapper::kCylinder || projection == GsMapper::kSphere;
}

// Solid patterns take no projection. The default branch also serves kPlanar, which apply puts in
// for boxes on meshes without normals of faces.
std::unique_ptr<AMeshTexturer> newTexturer(GsMapper::Projection projection, bool isSolid) {
    if (isSolid)
        return std::make_unique<MeshTextureSolid>();
    switch (projection) {
    case GsMapper::kBox:
        return std::make_unique<MeshTextureBox>();
    case GsMapper::kCylinder:
        return std::make_unique<MeshTextureCylinder>();
    case GsMapper::kSphere:
        return std::make_unique<MeshTextureSphere>();
    default:
        return std::make_unique<MeshTexturePlane>();
    }
}

constexpr uint32_t kTexturePairs = 2;
/// Maps that surfaces show, with the fields of their own places.
constexpr struct {
    GsMaterial::Map map;
    uint32_t usage;
} kMaps[] = {{GsMaterial::kDiffuseMap, kTexturePairs},
             {GsMaterial::kSpecularMap, 0x302},
             {GsMaterial::kOpacityMap, 0x402},
             {GsMaterial::kBumpMap, 0x502}};

} // namespace

std::optional<GsTextureMapping> GsTextureMapping::of(GsAttributeContext& context, EffectInstance* effect,
                                                     const GsGeometry& geometry, bool hasOwn) {
    const GsMaterial* material = context.ownMaterial();
    if (!material || !context.needsTextureCoordinates(effect) ||
        (hasOwn && std::ranges::none_of(kMaps, [&](const auto& each) { return material->isSolid(each.map); })))
        return std::nullopt;
    return GsTextureMapping(context, geometry);
}

GsTextureMapping::GsTextureMapping(GsAttributeContext& context, const GsGeometry& geometry) {
    const GsMapper* entity = context.entityMapper();
    // While an entity draws, nobody knows yet how large all of it is.
    const GsBounds box = entity ? GsBounds() : geometry.bounds();
    const GsMaterial* material = context.ownMaterial();
    const GsMapper* first = material ? material->firstMapper() : nullptr;
    // Ids are raised by one, so that 0 means no mapper and an id of 0 still differs from that.
    m_key = {entity ? entity->id() + 1ull : 0, first ? first->id() + 1ull : 0};
    for (size_t axis = 0; axis < 3; ++axis) {
        m_key[2 + axis] = std::bit_cast<uint64_t>(box.min[axis]);
        m_key[5 + axis] = std::bit_cast<uint64_t>(box.max[axis]);
    }
    for (auto [map, usage] : kMaps) {
        if (map == GsMaterial::kBumpMap)
            map = material->reliefMap();
        if (!material || !material->channelTexture(map))
            continue;
        Place place = placeOf(material->mapper(map), entity, box);
        place.isSolid = material->isSolid(map);
        // The first one lies at the texture pairs, and with it all that lie alike.
        place.usage = m_places.empty() ? kTexturePairs : usage;
        // Only places that differ from the first are kept. If diffuse and specular lie alike and
        // opacity doesn't, two places result, with the fields kTexturePairs and 0x402. Projections
        // don't count between solid places, since their texturer ignores them.
        if (m_places.empty() || place.isSolid != m_places[0].isSolid || !(place.toPicture == m_places[0].toPicture) ||
            (!place.isSolid && place.projection != m_places[0].projection))
            m_places.push_back(place);
    }
}

// Fills in the projection on a copy, so the mapper of the material stays as it is. The projection
// of the entity beats that of the map, and what is still inherited then becomes a box.
GsTextureMapping::Place GsTextureMapping::placeOf(const GsMapper& map, const GsMapper* entity, const GsBounds& box) {
    GsMapper mapper;
    mapper.assign(map);
    if (entity && entity->projection != GsMapper::kInherited)
        mapper.projection = entity->projection;
    if (mapper.projection == GsMapper::kInherited)
        mapper.projection = GsMapper::kBox;
    mapper.apply(map, entity, box, {});
    KV_Matrix toPicture = mapper.textureMatrix();
    // The middle of the box goes through the matrix so far and is then moved onto the axis. With a
    // box from 0 to 10 on each axis and no matrix yet, a sphere moves by (-5, -5, -5), a cylinder
    // by (-5, -5, 0), since its height isn't centred.
    if (!entity && isRound(mapper.projection) && !box.isEmpty()) {
        // Around the middle.
        KV_Point_D middle{(box.min[0] + box.max[0]) / 2, (box.min[1] + box.max[1]) / 2, (box.min[2] + box.max[2]) / 2};
        if (toPicture)
            toPicture->transform(1, &middle, &middle);
        const double height = mapper.projection == GsMapper::kSphere ? middle.z : 0;
        toPicture = multiplyKvMatrix(toPicture, translationKvMatrix(-middle.x, -middle.y, -height));
    }
    // On the right, so that it acts after the mapper and the centring.
    if (map.transform() && map.transform()->flags() != 0)
        toPicture = multiplyKvMatrix(toPicture, map.transform()->validate_adjoint());
    Place place;
    place.projection = mapper.projection;
    // Without a matrix nothing is copied and the place keeps the identity it starts with.
    for (int row = 0; toPicture && row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            place.toPicture.m[row][column] = toPicture->element(row, column);
    return place;
}

void GsTextureMapping::apply(IConsolidateableGeom& mesh, const VYR::Objects::double3& origin, bool hasFaces) const {
    const auto* simple = InterfaceOf<SimpleMesh>(&mesh);
    for (const Place& place : m_places) {
        VYR::Objects::Matrix4<double> fromOrigin;
        // The origin is added back first, because toPicture expects full positions and the mesh
        // holds relative ones.
        fromOrigin.m[3][0] = origin.x;
        fromOrigin.m[3][1] = origin.y;
        fromOrigin.m[3][2] = origin.z;
        const auto projection = place.projection == GsMapper::kBox && !hasFaces ? GsMapper::kPlanar : place.projection;
        const std::unique_ptr<AMeshTexturer> texturer = newTexturer(projection, place.isSolid);
        VYR::Objects::Matrix4<double> toPicture = fromOrigin * place.toPicture;
        if (isRound(projection) && !place.isSolid) {
            // Turns begin a quarter further.
            VYR::Objects::Matrix4<double> quarter;
            // Takes (1, 0) to (0, 1). As the last factor it turns around the axis that placeOf has
            // centred.
            quarter.m[0][0] = quarter.m[1][1] = 0;
            quarter.m[0][1] = 1;
            quarter.m[1][0] = -1;
            toPicture = toPicture * quarter;
        }
        texturer->Initialize(mesh.VertexBuffer(), mesh.IndexBuffer(), mesh.PrimitiveType());
        texturer->Matrix(VYR::Objects::ADevMatrix(toPicture));
        texturer->Usage(place.usage);
        texturer->Clockwise(simple && simple->ClosedSkin() == SimpleMesh::Skin::Clockwise);
        // A failed run ends the loop; the mesh keeps the coordinates of the places done before.
        if (!texturer->Run())
            return;
        mesh.VertexBuffer(texturer->VertexOutput());
        mesh.IndexBuffer(texturer->IndexOutput());
    }
}
