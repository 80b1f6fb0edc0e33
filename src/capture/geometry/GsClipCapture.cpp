// Clip boundaries of host entities: what is drawn between a push and its pop is cut at a closed polygon and, if wanted,
// at planes before and behind it.

#include "capture/GsGeometryCollector.h"
#include "common/GsGlobals.h"
#include "drawables/attributes/GsClipAttributes.h"
#include "host/Spanlet.h"
#include "host/ZxGiClipBoundary.h"
#include "scene/state/GsSectioning.h"

namespace {

/// The boundary in its own plane, without corners that lie on a straight line.
std::vector<ZxGePoint3d> outline(const ZxGiClipBoundary& boundary) {
    std::vector<ZxGePoint3d> points;
    GsBounds box;
    for (const ZxGePoint2d& point : boundary.points) {
        points.push_back({point.x, point.y, 0});
        box.add(point.x, point.y, 0);
    }
    if (points.empty())
        return points;
    if (points.size() < 3)
        return {{box.min[0], box.min[1], 0},
                {box.min[0], box.max[1], 0},
                {box.max[0], box.max[1], 0},
                {box.max[0], box.min[1], 0}};
    for (size_t i = 1; i + 1 < points.size();) {
        if ((points[i] - points[i - 1]).crossProduct(points[i] - points[i + 1]).length() == 0)
            points.erase(points.begin() + std::ptrdiff_t(i));
        else
            ++i;
    }
    return points;
}

GsSectioning::Plane planeAt(const ZxGePoint3d& point, const ZxGeVector3d& normal, bool isBack) {
    const double distance = normal.x * point.x + normal.y * point.y + normal.z * point.z;
    const double sign = isBack ? -1 : 1;
    return {ZxGePlane(sign * normal.x, sign * normal.y, sign * normal.z, -sign * distance), true};
}

} // namespace

bool GsGeometryCollector::pushClipBoundary(const ZxGiClipBoundary* boundary) {
    if (!boundary || Spanlet::global()->config()->geometrySuppressed)
        return false;
    flushOpenFill();
    auto sectioning = std::make_unique<GsSectioning>();
    std::vector<ZxGePoint3d> points = outline(*boundary);
    const ZxGeMatrix3d toWorld = boundary->inverseBlockTransform * boundary->toClipSpace.inverse();
    for (ZxGePoint3d& point : points)
        point = toWorld * point;
    if (!points.empty())
        points.push_back(points.front());
    for (const ZxGePoint3d& point : points)
        sectioning->points.append(point);
    if (boundary->drawBoundary && !points.empty())
        polylineWithNormal(uint32_t(points.size()), points.data(), nullptr, -1);
    sectioning->clipSwitch = GsGlobals::get().clipSwitch;
    if (points.size() > 2) {
        ZxGeVector3d normal = (points[1] - points[0]).crossProduct(points[1] - points[2]).normal();
        // Before and behind don't depend on the way the corners run.
        if (normal.dotProduct(boundary->normal) < 0)
            normal = normal * -1.0;
        if (boundary->clipFront)
            sectioning->front = planeAt(boundary->point + normal * boundary->frontDistance, normal, false);
        if (boundary->clipBack)
            sectioning->back = planeAt(boundary->point + normal * boundary->backDistance, normal, true);
    }
    m_pending.tessellateWithLinetype();
    const GsPtr<GsDrawable> push(new GsPushClip(std::move(sectioning)));
    if (target()) {
        m_batcher.addDrawableBatched(push);
        m_batcher.forgetAttributes();
    } else {
        push->draw(view());
    }
    ++m_openClips;
    return true;
}

void GsGeometryCollector::popClipBoundary() {
    // Also after a user break: what was pushed must not cut what is drawn later.
    if (m_openClips == 0)
        return;
    flushOpenFill();
    m_pending.tessellateWithLinetype();
    --m_openClips;
    const GsPtr<GsDrawable> pop(new GsPopClip);
    if (target()) {
        m_batcher.addDrawableBatched(pop);
        m_batcher.forgetAttributes();
    } else {
        pop->draw(view());
    }
}
