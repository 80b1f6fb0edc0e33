#include "rendernodes/meshes/GsMeshTexturing.h"

#include "common/GsMatrixHelpers.h"
#include "render/meshes/AMeshTexturer.h"
#include "render/meshes/SimpleMesh.h"
#include "rendernodes/GsAttributeContext.h"
#include "scene/GsNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"
#include "shading/GsMaterial.h"

#include <bit>
#include <memory>
#include <numbers>

using namespace VYR::Devices;

namespace {

bool isRound(GsMapper::Projection projection) {
    return projection == GsMapper::kCylinder || projection == GsMapper::kSphere;
}

std::unique_ptr<AMeshTexturer> newTexturer(GsMapper::Projection projection) {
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

} // namespace

GsTextureMapping::GsTextureMapping(GsAttributeContext& context, const GsGeometry& geometry) {
    // What holds for "no mapper" is one, too.
    const auto* entity = static_cast<const GsMapper*>(context.drawContext().traits().bundle().uncommon().mapper);
    if (entity && !(entity->toHostMapper() == ZxGiMapper::kIdentity))
        m_entity = entity;
    if (const GsMaterial* material = context.ownMaterial())
        m_material = material->firstMapper();
    if (!m_entity) {
        if (const GsNode* node = context.currentNode())
            m_box = node->bounds();
        if (m_box.isEmpty())
            m_box = geometry.bounds();
    }
    m_key = {m_entity ? m_entity->id() + 1ull : 0, m_material ? m_material->id() + 1ull : 0};
    for (size_t axis = 0; axis < 3; ++axis) {
        m_key[2 + axis] = std::bit_cast<uint64_t>(m_box.min[axis]);
        m_key[5 + axis] = std::bit_cast<uint64_t>(m_box.max[axis]);
    }
}

void GsTextureMapping::apply(IConsolidateableGeom& mesh, const VYR::Objects::double3& origin, bool hasFaces) const {
    GsMapper mapper;
    if (m_material)
        mapper.assign(*m_material);
    if (m_entity && m_entity->projection != GsMapper::kInherited)
        mapper.projection = m_entity->projection;
    if (mapper.projection == GsMapper::kInherited)
        mapper.projection = GsMapper::kBox;
    if (mapper.projection == GsMapper::kBox && !hasFaces)
        mapper.projection = GsMapper::kPlanar;
    if (m_material)
        mapper.apply(*m_material, m_entity, m_box, {});
    KV_Matrix toPicture = mapper.textureMatrix();
    if (!m_entity && isRound(mapper.projection) && !m_box.isEmpty()) {
        // Around the middle.
        KV_Point_D middle{(m_box.min[0] + m_box.max[0]) / 2, (m_box.min[1] + m_box.max[1]) / 2,
                          (m_box.min[2] + m_box.max[2]) / 2};
        if (toPicture)
            toPicture->transform(1, &middle, &middle);
        const double height = mapper.projection == GsMapper::kSphere ? middle.z : 0;
        toPicture = multiplyKvMatrix(toPicture, translationKvMatrix(-middle.x, -middle.y, -height));
    }
    if (m_material && m_material->transform() && m_material->transform()->flags() != 0)
        toPicture = multiplyKvMatrix(toPicture, m_material->transform()->validate_adjoint());
    toPicture = multiplyKvMatrix(translationKvMatrix(origin.x, origin.y, origin.z), toPicture);
    if (isRound(mapper.projection))
        toPicture.writable_double().rotate(std::numbers::pi / 2, {0, 0, 1});

    VYR::Objects::ADevMatrix matrix;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            matrix.m[row][column] = float(toPicture->element(row, column));
    const std::unique_ptr<AMeshTexturer> texturer = newTexturer(mapper.projection);
    texturer->Initialize(mesh.VertexBuffer(), mesh.IndexBuffer(), mesh.PrimitiveType());
    texturer->Matrix(matrix);
    if (!texturer->Run())
        return;
    mesh.VertexBuffer(texturer->VertexOutput());
    mesh.IndexBuffer(texturer->IndexOutput());
}
