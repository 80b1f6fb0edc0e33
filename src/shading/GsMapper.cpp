/*
 * Turns the host's mapper settings into values of the older library and works out a texture matrix
 * per piece of geometry. The constructors fill in the settings, draw() puts the mapper in force,
 * and apply() later runs on a geometry's own copy. It overwrites the working matrix there.
 */
#include "shading/GsMapper.h"

#include "common/GsBounds.h"
#include "common/GsMatrixHelpers.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <atomic>
#include <cmath>

namespace {

uint32_t nextId() {
    static std::atomic<uint32_t> next{0};
    uint32_t id = next.load();
    // Ids run from 0 to 0xFFFFFFFE and then start again at 0, so 0xFFFFFFFF is never given out. A
    // failed exchange reloads id.
    while (!next.compare_exchange_weak(id, uint32_t((uint64_t(id) + 1) % 0xFFFFFFFF)))
        ;
    return id;
}

uint32_t tilingOf(int host) {
    constexpr uint32_t tilings[] = {GsMapper::kInheritedTiling, 2, 0, 1, 3};
    return host >= 0 && size_t(host) < std::size(tilings) ? tilings[host] : 0;
}
GsMapper::Projection projectionOf(int host) {
    constexpr GsMapper::Projection projections[] = {GsMapper::kInherited, GsMapper::kPlanar, GsMapper::kBox,
                                                    GsMapper::kCylinder, GsMapper::kSphere};
    return host >= 0 && size_t(host) < std::size(projections) ? projections[host] : GsMapper::kPlanar;
}

} // namespace

GsMapper::GsMapper()
    : working(KV_Matrix::allocate(1)), m_transform(working), m_entityTransform(working), m_id(nextId()) {}

GsMapper::GsMapper(const ZxGiMapper& mapper, bool isOfEntity) : GsMapper() {
    constexpr int kFollowObject = 2, kModelTransform = 4;
    m_host = mapper;
    uTiling = tilingOf(mapper.uTiling());
    vTiling = tilingOf(mapper.vTiling());
    const int flags = mapper.autoTransform();
    // Following the object wins over other flags: 6 gives kFollowsObject with the model transform,
    // 4 alone gives kStays with it.
    autoTransform = flags & kFollowObject ? kFollowsObject : flags ? kStays : kNoneGiven;
    usesModelTransform = flags & kModelTransform;
    projection = projectionOf(mapper.projection());
    (isOfEntity ? m_entityTransform : m_transform) = toKvMatrix(mapper.transform());
}

void GsMapper::draw(GsViewState& view) {
    GsAttributeBundle& bundle = view.traits().bundle();
    if (bundle.uncommon().mapper != this)
        bundle.uncommonAttributesForWrite().mapper = this;
}

void GsMapper::apply(const GsMapper& channel, const GsMapper* entity, const GsBounds& bounds, const KV_Matrix& model) {
    if (projection == kGivenMatrix) {
        working = channel.working;
        m_texture = working->validate_adjoint();
        return;
    }
    if (entity) {
        working = entity->m_entityTransform;
        if (autoTransform == kFollowsObject && model)
            working = multiplyKvMatrix(model, working);
    } else if (!bounds.isEmpty()) {
        const auto extent = [&](size_t axis) {
            // A flat side counts as 1, since a scale of 0 would leave a matrix that can't be
            // undone.
            const double size = std::abs(bounds.max[axis] - bounds.min[axis]);
            return size < 1e-15 ? 1.0 : size;
        };
        // Builds on what the working matrix already holds, so a second call on the same copy would
        // start from the adjoint stored below.
        KV_Matrix_Double_Data& matrix = working.writable_double();
        if (autoTransform == kFollowsObject)
            matrix.scale(extent(0), extent(1), extent(2));
        matrix.translate(bounds.min[0], bounds.min[1], bounds.min[2]);
    } else {
        m_noBounds = true;
    }
    m_texture = working->validate_adjoint();
    working = m_texture;
}
