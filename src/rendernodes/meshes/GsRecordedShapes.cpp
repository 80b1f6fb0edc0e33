/*
 * Keeps many recorded shapes as one list of parts and serves them as a single source of vertices
 * and indices. Adding a shape stores its point set and gives it the next free numbers for points
 * and segments; as these only grow, a binary search finds the part behind a number, and buffers
 * can be read in slices. Planes are looked for once the parts are in, and a copy with finer curves
 * takes them over. Positions leave as floats relative to the first point of the first part, so a
 * part with a point must exist before they are read.
 */
#include "rendernodes/meshes/GsRecordedShapes.h"

#include "drawables/primitives/GsCircle.h"
#include "drawables/primitives/KvPointSets.h"

#include <algorithm>
#include <cmath>
#include <cstring>

// Only lines can be figures; the outline flag of other kinds is dropped. The zeros for the first
// point and segment are replaced by the other add, the one for the plane by findPlanes.
void GsRecordedShapes::add(const GsGeometry& shape, uint32_t segmentCount, GsMergedShapes::Look look, uint32_t pen) {
    const bool isFigure = m_kind == kLines && (shape.primitiveFlags & GsGeometry::kOutline);
    add({pointsOfShape(shape), 0, 0, look, float(pen), 0, shape.hasSingleMarker(), isFigure, curveOf(shape)},
        segmentCount);
}

// Numbers run on from part to part: after a set of 4 points and 3 segments, the next one starts at
// point 4 and segment 3. The segment count must match what writeSegments later gets from the set,
// or the indices of the parts behind it end up in the wrong places.
void GsRecordedShapes::add(Part part, uint32_t segmentCount) {
    part.firstPoint = m_pointCount;
    part.firstSegment = m_segmentCount;
    m_hasCurves = m_hasCurves || part.curve;
    m_haveFigures = m_haveFigures || part.isFigure;
    m_pointCount += uint32_t(part.points->point_count());
    m_segmentCount += segmentCount;
    m_parts.push_back(std::move(part));
}

static bool isSame(const KV_Point_D& a, const KV_Point_D& b) { return a.x == b.x && a.y == b.y && a.z == b.z; }

// Needs one size for each part, also for those without a curve, whose size is ignored. Parts that
// stay as they are share their point set with this object. The plane numbers are copied with the
// parts, so they still fit the shared list of planes.
std::shared_ptr<const GsRecordedShapes> GsRecordedShapes::withCorners(std::span<const double> sizes,
                                                                      std::vector<uint32_t>& originals) const {
    const auto finer = std::make_shared<GsRecordedShapes>(m_kind, m_areColored, m_havePens);
    finer->reserve(m_parts.size());
    finer->m_planes = m_planes;
    for (size_t i = 0; i < m_parts.size(); ++i) {
        const Part& part = m_parts[i];
        const bool isFiner = part.curve && sizes[i] != part.smoothFor;
        Part next = part;
        if (isFiner)
            next.points = pointsOfCurve(*part.curve, sizes[i]);
        if (part.curve)
            next.smoothFor = sizes[i];
        const uint32_t end = i + 1 < m_parts.size() ? m_parts[i + 1].firstSegment : m_segmentCount;
        const uint32_t count = isFiner ? segmentCountOf(next.points, Corners() - 1) : end - part.firstSegment;
        // Of a line that is round in part, all corners are still there. Other curves say the same everywhere.
        const std::span<const KV_Point_D> corners = part.points->double_points(), now = next.points->double_points();
        uint32_t original = part.firstSegment;
        // Moves on to the next old segment when a new one ends exactly on an old corner. If A, B,
        // C become A, p, B, q, C, the four new segments get the originals 0, 0, 1, 1. The check
        // against the end keeps the last original for whatever follows, and a curve whose corners
        // never match stays with its first.
        for (uint32_t segment = 0; segment < count; ++segment) {
            originals.push_back(original);
            if (original + 1 < end && (!isFiner || isSame(now[segment + 1], corners[original + 1 - part.firstSegment])))
                ++original;
        }
        finer->add(std::move(next), count);
    }
    return finer;
}

void GsRecordedShapes::findPlanes(const GsBounds& all) {
    if (m_kind == kFaces || all.min[2] == all.max[2])
        return;
    using VYR::Devices::FlatPlace;
    using VYR::Objects::double3;
    const auto toVector = [](const KV_Point_D& p) { return double3(p.x, p.y, p.z); };
    const auto toCorner = [](const std::array<double, 3>& p) { return double3(p[0], p[1], p[2]); };
    const double3 origin = toVector(m_parts.front().points->double_points().front());
    const auto pointAt = [&](uint32_t i) {
        const Part& part = *partAt(&Part::firstPoint, i);
        return toVector(part.points->double_points()[i - part.firstPoint]) - origin;
    };
    // One plane holds all points, so m_planes stays null and the vertices get no word for a plane.
    if (FlatPlace::Of({toCorner(all.min) - origin, toCorner(all.max) - origin}, m_pointCount, pointAt))
        return;
    std::vector<FlatPlace> planes;
    for (Part& part : m_parts) {
        if (!part.look.isShown)
            continue;
        // As exact as the part would be in a mesh of its own.
        const std::span<const KV_Point_D> points = part.points->double_points();
        const GsBounds bounds = boundsOfPointSet(part.points);
        const double3 own = toVector(points.front()), low = toCorner(bounds.min) - own,
                      high = toCorner(bounds.max) - own;
        const auto placeOf = m_kind == kLines ? FlatPlace::OfThing : FlatPlace::Of;
        std::optional<FlatPlace> place =
            placeOf({low, high}, uint32_t(points.size()), [&](uint32_t i) { return toVector(points[i]) - own; });
        if (!place)
            continue;
        // The plane was found relative to the first point of its own part; this shift makes it
        // relative to the origin that all vertices share.
        place->middle = place->middle + (own - origin);
        const auto isSame = [&](const FlatPlace& other) {
            // A place with a way is a line and leaves its plane open, so it is never shared with
            // another part.
            const bool isLine = !(place->way == double3()) || !(other.way == double3());
            return !isLine && other.normal == place->normal && Dot(other.normal, other.middle - place->middle) == 0;
        };
        const auto known = std::find_if(planes.rbegin(), planes.rend(), isSame);
        // The search runs from the back, and the distance to rend is the number counted from 1:
        // with three planes, a match with the first one gives 1. No match gives 0 for the moment,
        // until the new plane is appended.
        part.plane = float(planes.rend() - known);
        if (known == planes.rend()) {
            planes.push_back(*place);
            part.plane = float(planes.size());
        }
    }
    m_planes = std::make_shared<const std::vector<FlatPlace>>(std::move(planes));
}

std::vector<VYR::Devices::SimpleMesh::Item> GsRecordedShapes::items() const {
    const KV_Point_D origin = m_parts.front().points->double_points().front();
    const double from[] = {origin.x, origin.y, origin.z};
    std::vector<VYR::Devices::SimpleMesh::Item> items;
    items.reserve(m_parts.size());
    for (const Part& part : m_parts) {
        const GsBounds bounds = boundsOfPointSet(part.points);
        VYR::Devices::SimpleMesh::Item& item = items.emplace_back();
        item.first = part.firstSegment;
        item.isOne = part.isWhole;
        item.coversOnce = part.isFigure;
        item.plane = uint32_t(part.plane);
        if (!part.look.isShown) {
            // Low x is 1 and high x is 0, so the box is empty. The item is still needed, because
            // items and parts are counted alike.
            std::ranges::fill(item.box, 0.0f);
            item.box[0] = 1;
            continue;
        }
        for (size_t axis = 0; axis < 3; ++axis) {
            const float low = float(bounds.min[axis] - from[axis]), high = float(bounds.max[axis] - from[axis]);
            // A little wider, for it is rounded.
            item.box[axis] = low - std::abs(low) * 1e-6f;
            // Both ends move outwards whatever their sign: a low of -1000 becomes about -1000.001
            // and a high of 1000 about 1000.001. That is far more than the rounding to float can
            // take away.
            item.box[axis + 3] = high + std::abs(high) * 1e-6f;
        }
    }
    return items;
}

std::vector<GsRecordedShapes::Part>::const_iterator GsRecordedShapes::partAt(uint32_t Part::*first,
                                                                             uint32_t number) const {
    // The first part that starts beyond the number, and one back. Where empty sets share a start,
    // this gives the last of them, the one that really holds the number: with starts 0, 4, 4, 9,
    // number 4 leads to the third part.
    return std::prev(std::ranges::upper_bound(m_parts, number, {}, first));
}

// Writes for each point its position, then the normal of faces, colour, pen and plane, as far as
// they are present. The range must lie within pointCount, since only the count ends the loop.
void GsRecordedShapes::Points(uint32_t first, uint32_t count, float* words) const {
    const KV_Point_D origin = m_parts.front().points->double_points().front();
    for (auto part = partAt(&Part::firstPoint, first); count > 0; ++part) {
        // Short lines lie where their entities have left them: the next ones are on their way meanwhile.
        if (m_parts.end() - part > 8) {
            const auto* ahead = reinterpret_cast<const char*>(part[8].points.operator->());
            for (size_t line = 0; line < sizeof(KV_Segment_Set_Data) + 64; line += 64)
                __builtin_prefetch(ahead + line);
        }
        const std::span<const KV_Point_D> all = part->points->double_points();
        // For a part with 5 points from number 4 on, a request from 6 for 10 points takes the last
        // 3. Then first is 9, the start of the next part, and 7 points are left.
        const std::span<const KV_Point_D> wanted =
            all.subspan(first - part->firstPoint, std::min(size_t(count), all.size() - (first - part->firstPoint)));
        for (const KV_Point_D& p : wanted) {
            *words++ = float(p.x - origin.x);
            *words++ = float(p.y - origin.y);
            *words++ = float(p.z - origin.z);
            if (m_kind == kFaces) {
                const std::span<const KV_Point> normals = part->points->vertex_normals();
                // Without normals at the vertices, the first segment normal serves the whole set.
                const KV_Point& normal =
                    normals.empty() ? part->points->segment_normals().front() : normals[size_t(&p - all.data())];
                *words++ = normal.x, *words++ = normal.y, *words++ = normal.z;
            }
            if (m_areColored)
                std::memcpy(words++, &part->look.color, sizeof part->look.color);
            if (m_havePens)
                *words++ = part->pen;
            if (m_planes)
                *words++ = part->plane;
        }
        first += uint32_t(wanted.size());
        count -= uint32_t(wanted.size());
    }
}

// Writes the corners of a range of segments, numbered across all parts. Point numbers are narrowed
// to Index without a check, so the 16-bit form is only for sources whose points fit into it.
template <typename Index>
void GsRecordedShapes::writeSegments(uint32_t first, uint32_t count, Index* points) const {
    const uint32_t end = first + count;
    for (auto part = partAt(&Part::firstSegment, first); part != m_parts.end() && part->firstSegment < end; ++part) {
        uint32_t segment = part->firstSegment;
        if (!part->look.isShown) {
            const uint32_t next = part + 1 == m_parts.end() ? m_segmentCount : part[1].firstSegment;
            // Hidden segments keep their room, filled with the highest index, so that the segments
            // behind them stay in place. Of a hidden part with segments 10 to 19, a request for 15
            // to 17 fills min(20, 18) - max(10, 15) = 3 segments.
            points = std::fill_n(points, Corners() * (std::min(next, end) - std::max(segment, first)), Index(~0u));
            continue;
        }
        const auto write = [&](auto... corners) {
            // Each segment of the part is counted, but only those within the range are written, so
            // a range may begin or end in the middle of a part.
            if (const uint32_t own = segment++; own >= first && own < end)
                ((*points++ = Index(part->firstPoint + uint32_t(corners))), ...);
        };
        if (m_kind == kFaces)
            forEachTriangle(part->points->connectivity(), write);
        else if (m_kind == kPoints)
            for (int point = 0; point < part->points->point_count(); ++point)
                write(point);
        else
            forEachLine(part->points->connectivity(), write);
    }
}

void GsRecordedShapes::Primitives(uint32_t first, uint32_t count, uint16_t* points) const {
    writeSegments(first, count, points);
}
void GsRecordedShapes::Primitives(uint32_t first, uint32_t count, uint32_t* points) const {
    writeSegments(first, count, points);
}
