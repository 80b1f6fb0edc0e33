/*
 * Turns the vertices, which are stored in the plane's own coordinates, into world lines, arcs and
 * a bounding box. segType decides what starts at a vertex, and the two segment getters fail unless
 * it names their kind. Points reach world space through planeToWorld, which is virtual, so an
 * override moves segments, start point and box together.
 */
#include "host/ZxDbPolyline.h"

#include "host/ZxDbExtents.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGeLineSeg3d.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"

Quor::ErrorStatus ZxDbPolyline::getWidthsAt(unsigned i, double& start, double& end) const {
    // On failure both outputs keep what the caller had in them.
    if (i >= vertices.size())
        return Quor::ErrorStatus::eFailed;
    start = vertices[i].startWidth;
    end = vertices[i].endWidth;
    return Quor::ErrorStatus::eOk;
}

Quor::ErrorStatus ZxDbPolyline::getBulgeAt(unsigned i, double& bulge) const {
    if (i >= vertices.size())
        return Quor::ErrorStatus::eFailed;
    bulge = vertices[i].bulge;
    return Quor::ErrorStatus::eOk;
}

ZxDbPolyline::SegType ZxDbPolyline::segType(unsigned i) const {
    // The last vertex starts a segment only when the polyline is closed; the remainder below then
    // leads back to vertex 0. A closed polyline with a single vertex meets itself there and gives
    // kNone.
    if (i >= vertices.size() || (i + 1 == vertices.size() && !isClosed()))
        return kNone;
    const Vertex& from = vertices[i];
    if (from.point.isEqualTo(vertices[(i + 1) % vertices.size()].point))
        return kNone;
    // The sign of the bulge only gives the direction, so its size decides; a bulge within the
    // tolerance counts as straight.
    return std::abs(from.bulge) > ZxGeContext::gTol.equalPoint ? kArc : kLine;
}

ZxGeMatrix3d ZxDbPolyline::planeToWorld() const {
    const ZxGeVector3d z = m_normal.normal();
    // Any vector across the normal serves as x; the cross product completes a right-handed system
    // whose origin lies at the elevation along the unit normal.
    const ZxGeVector3d x = z.perpVector();
    ZxGeMatrix3d matrix;
    matrix.setCoordSystem(ZxGePoint3d() + z * m_elevation, x, z.crossProduct(x), z);
    return matrix;
}

Quor::ErrorStatus ZxDbPolyline::getLineSegAt(unsigned i, ZxGeLineSeg3d& line) const {
    if (segType(i) != kLine)
        return Quor::ErrorStatus::eFailed;
    const ZxGeMatrix3d toWorld = planeToWorld();
    const ZxGePoint2d a = vertices[i].point, b = vertices[(i + 1) % vertices.size()].point;
    line = ZxGeLineSeg3d(toWorld * ZxGePoint3d(a.x, a.y, 0), toWorld * ZxGePoint3d(b.x, b.y, 0));
    return Quor::ErrorStatus::eOk;
}

Quor::ErrorStatus ZxDbPolyline::getArcSegAt(unsigned i, ZxGeCircArc3d& arc) const {
    if (segType(i) != kArc)
        return Quor::ErrorStatus::eFailed;
    const ZxGeMatrix3d toWorld = planeToWorld();
    const ZxGePoint2d a = vertices[i].point, b = vertices[(i + 1) % vertices.size()].point;
    // The arc's highest point lies to the right of the chord, half the bulge's share of it away.
    const double half = vertices[i].bulge / 2;
    // From (0, 0) to (2, 0) with bulge 1, half is 0.5 and the top is (1, -1): a half circle, run
    // counter-clockwise. A negative bulge puts the top on the other side.
    const ZxGePoint3d top((a.x + b.x) / 2 + (b.y - a.y) * half, (a.y + b.y) / 2 - (b.x - a.x) * half, 0);
    arc = ZxGeCircArc3d(toWorld * ZxGePoint3d(a.x, a.y, 0), toWorld * top, toWorld * ZxGePoint3d(b.x, b.y, 0));
    return Quor::ErrorStatus::eOk;
}

Quor::ErrorStatus ZxDbPolyline::getStartPoint(ZxGePoint3d& point) const {
    if (vertices.empty())
        return Quor::ErrorStatus::eFailed;
    point = planeToWorld() * ZxGePoint3d(vertices[0].point.x, vertices[0].point.y, 0);
    return Quor::ErrorStatus::eOk;
}

bool ZxDbPolyline::worldDraw(ZxGiWorldDraw* draw) {
    draw->geometry().pline(*this);
    return true;
}

bool ZxDbPolyline::bounds(ZxDbExtents& extents) const {
    ZxDbExtents box;
    const ZxGeMatrix3d toWorld = planeToWorld();
    const ZxGeVector3d extrusion = m_normal.normal() * m_thickness;
    const auto add = [&](const ZxGePoint3d& a, const ZxGePoint3d& b, double margin) {
        const ZxGeVector3d wide(margin, margin, margin);
        // Each point enters twice, at the base and moved by the thickness, so the box covers the
        // extruded body too.
        for (const ZxGeVector3d& offset : {ZxGeVector3d(), extrusion}) {
            box.addPoint(a + offset - wide);
            box.addPoint(b + offset + wide);
        }
    };
    for (unsigned i = 0; i < numVerts(); ++i) {
        const Vertex& v = vertices[i];
        // Half the larger width on every axis: widths 0.2 and 0.6 give 0.3.
        const double margin = std::max(v.startWidth, v.endWidth) / 2;
        ZxGePoint3d low = toWorld * ZxGePoint3d(v.point.x, v.point.y, 0), high = low;
        add(low, high, margin);
        // Straight segments lie within the box of their ends, but an arc can leave it: the half
        // circle from (0, 0) to (2, 0) reaches y = -1.
        if (ZxGeCircArc3d arc; getArcSegAt(i, arc) == Quor::ErrorStatus::eOk) {
            ZxGeInterval interval;
            arc.getInterval(interval);
            arc.boundBlock(interval).getMinMaxPoints(low, high);
            add(low, high, margin);
        }
    }
    // Without vertices the caller's extents stay as they were.
    if (vertices.empty())
        return false;
    extents = box;
    return true;
}
