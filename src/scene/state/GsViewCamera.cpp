/*
 * Keeps the directions and matrices of a camera in step with its settings. A setter stores its
 * value and calls refresh, which works in three steps: the directions from eye, target and up
 * vector, then the view, projection and device matrices, then their products. Each step compares
 * the stamps of its caches with those of their sources and skips what is up to date, so the steps
 * have to run in this order. The turning methods work on the derived directions first and write
 * the result back to the sources.
 */
#include "scene/state/GsViewCamera.h"

#include "common/GsMatrixHelpers.h"
#include "scene/state/GsViewParameters.h"

#include <cmath>

namespace {

/// Vectors closer than the host's tolerance count as equal.
bool closeVectors(const ZxGeVector3d& a, const ZxGeVector3d& b) { return a.isEqualTo(b); }

/// Follows its sources; an unchanged direction keeps its stamp, so that nothing derived from it is rebuilt.
void derive(GsStamped<ZxGeVector3d>& cache, const ZxGeVector3d& value, uint64_t stamp) {
    // An equal value leaves the stamp behind those of its sources: the next refresh works it out
    // again, but matrices that compare with this stamp stay.
    if (cache.value == value)
        return;
    cache.value = value;
    cache.stamp = stamp;
}

ZxGeVector3d unit(const ZxGeVector3d& v) {
    KV_Vector_D result{v.x, v.y, v.z};
    result.normalize();
    return {result.x, result.y, result.z};
}

/// Hosts may give any direction that shows upwards, as the z axis for a view from above.
ZxGeVector3d uprightIn(const ZxGeVector3d& sight, const ZxGeVector3d& up) {
    const ZxGeVector3d direction = up.normal();
    const double along = direction.dotProduct(sight);
    // A parallel direction passes as it is, since next to nothing would be left after the
    // subtraction. Otherwise the part along the sight comes off: with a sight of (0, 0, 1) and an
    // up of (0, 3, 4), along is 0.8, and the remaining (0, 0.6, 0) becomes (0, 1, 0).
    const bool perpendicular = std::abs(along)<1e-10, parallel = std::abs(along)> 1 - 1e-10;
    return perpendicular || parallel ? direction : (direction - sight * along).normal();
}

/// Right-handed turn about a unit axis.
ZxGeVector3d turned(const ZxGeVector3d& v, double angle, const ZxGeVector3d& axis) {
    KV_Matrix matrix;
    matrix.writable_double().rotate(angle, {axis.x, axis.y, axis.z});
    const KV_Vector_D result = matrix->transform_normal({v.x, v.y, v.z});
    return {result.x, result.y, result.z};
}

} // namespace

// Forced, so that the caches are filled whatever stamps the initial values carry.
GsViewCamera::GsViewCamera() { refresh(true); }

void GsViewCamera::setFieldWidth(double width) {
    fieldWidth.set(width);
    refresh();
}

void GsViewCamera::setProjection(int32_t kind) {
    projection.set(kind);
    refresh();
}

void GsViewCamera::setViewportCorners(const ZxGePoint2d& corner0, const ZxGePoint2d& corner1) {
    const auto same = [](const ZxGePoint2d& a, const ZxGePoint2d& b) { return a.isEqualTo(b); };
    if (same(viewportCorner0, corner0) && same(viewportCorner1, corner1))
        return;
    viewportCorner0.set(corner0, same);
    viewportCorner1.set(corner1, same);
    refresh();
}

// Has to follow when one of the public fields was set directly; until then the getters return the
// former directions and matrices.
void GsViewCamera::refresh(bool force) {
    updateDirection(force);
    updateProjection(force);
    updateViewingMatrix(force);
}

void GsViewCamera::updateDirection(bool force) {
    m_latestStamp = std::max(m_latestStamp, upVector.stamp);
    const uint64_t ends = std::max(position.stamp, target.stamp);
    if (force || m_sight.stamp < ends)
        derive(m_sight, (target.value - position.value).normal(), ends);
    const uint64_t all = std::max(ends, upVector.stamp);
    if (force || m_up.stamp < all)
        derive(m_up, uprightIn(m_sight, upVector), all);
    m_latestStamp = std::max(m_latestStamp, all);
    // Needs the sight and up derived just above: an up of (0, 1, 0) and a sight of (0, 0, 1) give
    // (1, 0, 0).
    if (force || m_side.stamp < all)
        derive(m_side, unit(m_up.value.crossProduct(m_sight)), all);
}

void GsViewCamera::updateProjection(bool force) {
    // Whatever `make` reads must have its stamp among the sources, or a change to it leaves the
    // old matrix standing.
    const auto rebuild = [&](GsStamped<KV_Matrix>& cache, std::initializer_list<uint64_t> sources, auto make) {
        const uint64_t stamp = std::max(sources);
        m_latestStamp = std::max(m_latestStamp, stamp);
        if (force || cache.stamp < stamp) {
            cache.value = make();
            cache.stamp = stamp;
        }
    };
    // The eye's position isn't a source: the matrix is built around the target, so moving the eye
    // along the line of sight changes only the projection.
    rebuild(m_worldToView, {target.stamp, m_side.stamp, m_up.stamp, m_sight.stamp},
            [&] { return buildViewingMatrix(target, m_side, m_up, m_sight); });
    rebuild(m_projection,
            {position.stamp, target.stamp, orthoRange.stamp, fieldWidth.stamp, fieldHeight.stamp, projection.stamp},
            [&] {
                KV_Matrix matrix;
                // A parallel view stretches the distance by the range: 5 away with a range of 4
                // gives 20, where perspective passes 5.
                matrix.writable_double().project(
                    fieldWidth, fieldHeight, distance() * (isPerspective() ? 1.0 : orthoRange.value), isPerspective());
                return matrix;
            });
    rebuild(m_device,
            {depthBits.stamp, viewportCorner0.stamp, viewportCorner1.stamp, pixelAspect.stamp, fieldHeight.stamp,
             fieldWidth.stamp, depthScale.stamp, stretchToViewport.stamp, projection.stamp},
            [&] {
                const ZxGePoint2d& a = viewportCorner0;
                const ZxGePoint2d& b = viewportCorner1;
                return buildDeviceMatrix(depthBits, int32_t(a.x), int32_t(a.y), int32_t(b.x), int32_t(b.y), pixelAspect,
                                         fieldHeight / fieldWidth, depthScale, stretchToViewport, isPerspective());
            });
}

void GsViewCamera::updateViewingMatrix(bool force) {
    const uint64_t clip = std::max(m_worldToView.stamp, m_projection.stamp);
    if (force || m_worldToClip.stamp < clip)
        m_worldToClip = {multiplyKvMatrix(m_worldToView, m_projection), clip};
    // Includes the stamp of the clip matrix, which is a factor here and must be current before
    // this product is made.
    const uint64_t device = std::max(clip, m_device.stamp);
    if (force || m_worldToDevice.stamp < device)
        m_worldToDevice = {multiplyKvMatrix(m_worldToClip, m_device), device};
    m_latestStamp = std::max(m_latestStamp, device);
}

void GsViewCamera::orbit(double angle1, double angle2) {
    if (angle1 != 0) {
        // About the host's direction: the horizon stays level.
        const ZxGeVector3d axis = upVector.value.normal();
        m_sight.set(turned(m_sight, angle1, axis).normal());
        m_side.set(axis.crossProduct(m_sight).normal());
    }
    if (angle2 != 0) {
        m_sight.set(turned(m_sight, -angle2, m_side).normal());
        m_up.set(m_sight.value.crossProduct(m_side).normal());
        // refresh derives the up direction from upVector. Once the sight has tipped past the
        // former one, that would come out upside down, so the tilted direction is written back.
        if (!closeVectors(upVector, m_up))
            upVector = m_up;
    }
    // distance() still measures from the old position, so the eye keeps its distance: 5 away from
    // a target at the origin, a sight of (1, 0, 0) puts it at (-5, 0, 0).
    position.set(target.value - m_sight.value * distance(),
                 [](const ZxGePoint3d& a, const ZxGePoint3d& b) { return (a - b) == ZxGeVector3d(); });
    refresh();
}

void GsViewCamera::roll(double angle) {
    m_up.set(turned(m_up, angle, m_sight).normal());
    // Eye and target stay. The side direction isn't turned here: refresh finds it older than the
    // new upVector and derives it.
    if (!closeVectors(upVector, m_up))
        upVector = m_up;
    refresh();
}
