/*
 * Turns a clip boundary into host geometry: a polygon placed by the walk's transform and up to two
 * planes, all appended to a clip set. The set's signature is a running hash over the switch, the
 * placed points and the plane coefficients, so it varies with what the set cuts. The polygon makes
 * its render outline on first request and drops it when it is transformed.
 */
#include "scene/state/GsClipPolyLine.h"

#include "common/GsClipSet.h"
#include "common/GsMatrixHelpers.h"
#include "host/ZxGeEntityType.h"
#include "render/geometry/AModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsSectioning.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <utility>

namespace {
GsBounds boxOf(const std::vector<ZxGePoint3d>& points) {
    GsBounds box;
    for (const ZxGePoint3d& point : points)
        box.add(point.x, point.y, point.z);
    return box;
}
} // namespace

GsImpClipPolyLine::GsImpClipPolyLine(std::vector<ZxGePoint3d> points, uint8_t clipSwitch)
    : box(boxOf(points)), m_points(std::move(points)), m_clipSwitch(clipSwitch) {
    entityType = kPolyline3d;
}

GsImpClipPolyLine::GsImpClipPolyLine(const GsImpClipPolyLine&) = default;
GsImpClipPolyLine::~GsImpClipPolyLine() = default;

VYR::Objects::ClipPolyline<double>* GsImpClipPolyLine::outline() const {
    if (!m_outline) {
        std::vector<VYR::Objects::double3> corners;
        for (const ZxGePoint3d& point : m_points)
            corners.push_back({point.x, point.y, point.z});
        m_outline = new VYR::Objects::ClipPolyline<double>(corners);
    }
    return m_outline.Get();
}

bool GsImpClipPolyLine::isKindOf(int wanted, bool flag) const {
    return wanted == kPolyline3d || wanted == type(true) || ZxGeImpEntity3d::isKindOf(wanted, flag);
}

// With the flag set this is the stored entityType without its sign; otherwise it is the polyline
// type whatever is stored, which is what isEqualTo asks for.
int GsImpClipPolyLine::type(bool flag) const { return flag ? std::abs(int(entityType)) : int(kPolyline3d); }

bool GsImpClipPolyLine::isEqualTo(const ZxGeImpEntity3d& other) const {
    if (other.type(false) != kPolyline3d)
        return false;
    const auto& polygon = static_cast<const GsImpClipPolyLine&>(other);
    // Points are compared pairwise in order, so the same polygon begun at another corner is not
    // equal.
    return m_clipSwitch == polygon.m_clipSwitch &&
           std::equal(m_points.begin(), m_points.end(), polygon.m_points.begin(), polygon.m_points.end(),
                      [](const ZxGePoint3d& a, const ZxGePoint3d& b) { return a.isEqualTo(b); });
}

void GsImpClipPolyLine::transformBy(const ZxGeMatrix3d& matrix) {
    // The outline was built from the old corners; the next call of outline() makes one from the
    // moved points.
    m_outline = nullptr;
    for (ZxGePoint3d& point : m_points)
        point = matrix * point;
}

bool GsImpClipPolyLine::isOn(const ZxGePoint3d& point) const {
    const GsBounds around = boxOf(m_points);
    const double place[3] = {point.x, point.y, point.z};
    for (int axis = 0; axis < 3; ++axis)
        if (!(place[axis] >= around.min[axis] && place[axis] <= around.max[axis]))
            return false;
    return true;
}

bool appendBoundaryEntities(const GsSectioning& boundary, GsViewState& view, GsClipSet& clipSet) {
    if (boundary.points.isEmpty())
        return false;
    const KV_Matrix& transform = view.transforms().refreshStackProduct(view.parameters()); // as that of the nodes
    const ZxGeMatrix3d matrix = copyKvMatrixToGeMatrix(transform);
    std::vector<ZxGePoint3d> points;
    for (const ZxGePoint3d& point : boundary.points)
        points.push_back(matrix * point);
    auto polygon = std::make_unique<GsImpClipPolyLine>(std::move(points), boundary.clipSwitch);
    // Extents given by the owner replace the box of the placed points. They need the transform
    // too, since they come in the boundary's own coordinates.
    if (!boundary.extents.isEmpty()) {
        polygon->box = boundary.extents;
        polygon->box.transformBy(&transform);
    }
    clipSet.enabled = true;
    // Goes on from the former signature, so each further boundary mixes with those before it.
    // Without the added 1, a signature of 0 would still be 0 after signing 0.0.
    uint64_t signature = clipSet.signature + 1;
    const auto sign = [&](double value) {
        signature = (signature ^ std::bit_cast<uint64_t>(value)) * 0x9E3779B97F4A7C15;
        // A double such as 1.0 has bits in its upper half only, and multiplying carries bits
        // upwards only. The shift brings them back into the lower half.
        signature ^= signature >> 32;
    };
    sign(boundary.clipSwitch);
    for (const ZxGePoint3d& point : polygon->points())
        for (const double coordinate : {point.x, point.y, point.z})
            sign(coordinate);
    clipSet.entities.push_back(std::make_shared<ZxGeEntity3d>(std::move(polygon)));
    for (const GsSectioning::Plane* plane : {&boundary.front, &boundary.back})
        if (plane->enabled) {
            // The planes lie where the polygon does, also in a block that has been moved.
            ZxGePlane placed = plane->plane;
            placed.transformBy(matrix);
            double a, b, c, d;
            placed.getCoefficients(a, b, c, d);
            for (const double coefficient : {a, b, c, d})
                sign(coefficient);
            clipSet.entities.push_back(placed.copy());
        }
    // A hash that happens to be 0 becomes 1, so a set that got a boundary here never has signature
    // 0.
    clipSet.signature = signature ? signature : 1;
    return true;
}
