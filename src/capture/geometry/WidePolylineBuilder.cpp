/*
 * Turns line and arc segments with widths into four-cornered faces and draws them as one shell, or
 * as closed outlines when areas aren't filled. Segments are gathered as straight pieces in the
 * order of travel. Only drawing computes their corners, first square to each piece, then moved to
 * where the edges of neighbours meet. Where the width jumps at a bend, the pieces overlap and a
 * wedge fills the outer gap. Flat filled bands also hand the true arcs to the figure state while
 * the shell is drawn. Drawing empties the lists.
 */
#include "capture/geometry/WidePolylineBuilder.h"

#include "capture/geometry/GsCurveSampler.h"
#include "capture/geometry/GsFigureState.h"
#include "capture/geometry/PlineSegment.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGeContext.h"
#include "host/ZxGeLineSeg3d.h"
#include "host/ZxGiCommonDraw.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiGeometry.h"
#include "host/ZxGiSubEntityTraits.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

/// Segments that turn back further than this (a cosine) would have an endless spike.
constexpr double kSharpest = 0.8746;

/// One side of a segment, from its start to its end.
struct Edge {
    ZxGePoint3d from, to;
};

/// How far along the first edge it meets the other's line, in its own lengths; nothing for parallel ones.
std::optional<double> meetingPlace(const Edge& edge, const Edge& other, const ZxGeVector3d& normal) {
    // Across is square to the other line, so the place is where the distance to that line,
    // measured along it, becomes 0. An edge from (0,0) to (10,0) meets a line through x = 4 at
    // 0.4; below 0 or above 1 is outside the edge.
    const ZxGeVector3d way = edge.to - edge.from, across = normal.crossProduct(other.to - other.from);
    const double slope = way.dotProduct(across), size = way.length() * across.length();
    // The limit is relative to both lengths, and the negated test also turns away edges without
    // length and NaN.
    if (!(std::abs(slope) > size * 1e-12))
        return {};
    return (other.from - edge.from).dotProduct(across) / slope;
}

// Below the tolerance it counts as exactly 0, which later tests rely on to tell flat bands from
// bodies. A negative thickness keeps its sign.
double thicknessOf(const ZxDbPolyline& polyline) {
    return std::abs(polyline.thickness()) < ZxGeContext::gTol.equalPoint ? 0 : polyline.thickness();
}

bool fillsAreas(const ZxDbPolyline& polyline) {
    const ZxDbDatabase* database = polyline.objectId().database();
    return !database || database->fillmode();
}

} // namespace

// The filled flag reads the thickness, so that member must stay declared before it. A polyline
// with thickness is filled whatever the fill mode of its drawing.
WidePolylineBuilder::WidePolylineBuilder(ZxGiCommonDraw& draw, const ZxDbPolyline& polyline, const ZxGeVector3d& normal,
                                         bool isWhole)
    : m_draw(draw), m_normal(normal), m_isClosed(polyline.isClosed() && isWhole), m_thickness(thicknessOf(polyline)),
      m_isFilled(m_thickness != 0 || fillsAreas(polyline)) {}

void WidePolylineBuilder::addPiece(const ZxGePoint3d& start, const ZxGePoint3d& end, double startWidth, double endWidth,
                                   int64_t marker) {
    const ZxGeVector3d way = end - start;
    // Without length there is no direction to normalize; the negated test drops NaN as well.
    if (!(way.length() > 0))
        return;
    const ZxGeVector3d direction = way.normal();
    // Both tangents begin as the direction of the piece; addArc replaces those at the two ends of
    // an arc. The corners stay empty until computeWideCorners.
    m_segments.push_back({start,
                          end,
                          startWidth,
                          endWidth,
                          marker,
                          direction,
                          m_normal.crossProduct(direction),
                          direction,
                          direction,
                          {},
                          {},
                          {}});
}

void WidePolylineBuilder::add(const PlineSegment& segment, int64_t marker) {
    if (segment.kind == PlineSegment::kArc)
        addArc(segment, marker);
    else
        addPiece(segment.line.startPoint(), segment.line.endPoint(), segment.startWidth, segment.endWidth, marker);
}

/// So many pieces as long as the first one make the whole.
GsBandArcs::Arc WidePolylineBuilder::arcOf(const ZxGeCircArc3d& arc, const WideSegment& first, double count,
                                           double startWidth, double endWidth) {
    const auto point = [](const ZxGePoint3d& p) { return KV_Point_D{p.x, p.y, p.z}; };
    // The radius to the start, turned a quarter around the arc's normal. It may point against the
    // way of travel, which the sign in forward puts right.
    const ZxGeVector3d out = first.start - arc.center(), quarter = arc.normal().crossProduct(out);
    // A chord as long as the radius spans 60 degrees. The limit of 1 keeps rounding at a half
    // circle from giving asin a value outside its range.
    const double turn = 2 * std::asin(std::min(1.0, first.start.distanceTo(first.end) / (2 * arc.radius())));
    const double forward = quarter.dotProduct(first.startTangent) > 0 ? 1 : -1;
    // Widths become signed shares of the radius: width 2 at radius 10 gives 0.1 when the left side
    // faces away from the center, otherwise -0.1.
    const double outward = (first.side.dotProduct(out) > 0 ? 0.5 : -0.5) / arc.radius(); // half of the left side
    return {point(arc.center()), point(first.start),   point(arc.center() + quarter * forward),
            turn * count,        outward * startWidth, outward * endWidth};
}

void WidePolylineBuilder::addArc(const PlineSegment& segment, int64_t marker) {
    const ZxGeCircArc3d& arc = segment.arc;
    const double startWidth = segment.startWidth, endWidth = segment.endWidth;
    ZxArray<ZxGePoint3d> points;
    const bool isFlatBand = m_isFilled && m_thickness == 0;
    // Only flat filled bands pass their true arcs on in drawBands; outlines and bodies consist of
    // the chords themselves.
    sampleLastingArc(m_draw, arc, points, isFlatBand ? ChordsFate::kReplaced : ChordsFate::kLasting);
    const int pieces = int(points.length()) - 1;
    // The width changes evenly by piece: from 1 to 3 over 4 pieces the step is 0.5, so the second
    // goes from 1.5 to 2.
    const double step = pieces > 0 ? (endWidth - startWidth) / pieces : 0;
    const size_t first = m_segments.size();
    for (int i = 0; i < pieces; ++i)
        addPiece(points[i], points[i + 1], startWidth + i * step, startWidth + (i + 1) * step, marker);
    // Either there were no chords or none had a length. What follows needs at least one new
    // segment.
    if (first == m_segments.size())
        return;
    const auto tangentAt = [&arc](const ZxGePoint3d& place, const ZxGeVector3d& chord) {
        const ZxGeVector3d tangent = arc.normal().crossProduct(place - arc.center()).normal();
        return tangent.dotProduct(chord) < 0 ? tangent * -1 : tangent;
    };
    // These references hold only as long as nothing more is added to m_segments.
    WideSegment &start = m_segments[first], &end = m_segments.back();
    // With the true tangents at its ends, an arc that continues a line smoothly counts as straight
    // on, although its first chord leaves the line at an angle.
    start.startTangent = tangentAt(start.start, start.direction);
    end.endTangent = tangentAt(end.end, end.direction);

    const double count = double(m_segments.size() - first);
    m_arcs.push_back(arcOf(arc, start, count, startWidth, endWidth));
    // Each piece notes its arc and its share of it: the second of 4 covers 0.25 to 0.5.
    for (size_t i = first; i < m_segments.size(); ++i)
        m_segments[i].piece = {int32_t(m_arcs.size() - 1), double(i - first) / count, double(i + 1 - first) / count};
}

void WidePolylineBuilder::joinWideSegments(WideSegment& before, WideSegment& after) {
    // Far from the origin a vertex is only nearly the same for an arc and a line.
    const double tolerance = std::max(ZxGeContext::gTol.equalPoint, before.endWidth * 5e-4);
    // Without a common vertex, or with less than about 29 degrees between the two segments there,
    // both keep their square ends. A turn of 160 degrees gives 0.94 and is left alone.
    if ((after.start - before.end).length() > tolerance ||
        -before.endTangent.dotProduct(after.startTangent) >= kSharpest)
        return;
    const ZxGeVector3d normal = before.direction.crossProduct(before.side);
    const ZxGeVector3d sideBefore = normal.crossProduct(before.endTangent),
                       sideAfter = normal.crossProduct(after.startTangent);
    // Edges that are nearly parallel have no dependable meeting place, so each segment ends square
    // to its tangent with its own width.
    if (1 - before.endTangent.dotProduct(after.startTangent) <= ZxGeContext::gTol.equalPoint) { // straight on
        before.endCorners = {before.end - sideBefore * (before.endWidth / 2),
                             before.end + sideBefore * (before.endWidth / 2)};
        after.startCorners = {after.start - sideAfter * (after.startWidth / 2),
                              after.start + sideAfter * (after.startWidth / 2)};
        return;
    }
    const bool turnsLeft = sideBefore.dotProduct(after.startTangent) > 0;
    const bool isStepped = std::abs(before.endWidth - after.startWidth) > 1e-6 * before.endWidth;
    // The run of one edge from start to end, including the taper: over length 10 with widths 2 to
    // 4, the left edge goes 10 forward and 1 outward.
    const auto edgeOf = [](const WideSegment& segment, const ZxGeVector3d& tangent, const ZxGeVector3d& side,
                           double sign) {
        return tangent * segment.start.distanceTo(segment.end) +
               side * ((segment.endWidth - segment.startWidth) * sign);
    };
    for (const double sign : {-0.5, 0.5}) {
        const ZxGePoint3d end = before.end + sideBefore * (before.endWidth * sign),
                          start = after.start + sideAfter * (after.startWidth * sign);
        // Both edges touch the vertex's end of their segment, so a meeting place of 1 on the first
        // and 0 on the second is right there. For a left turn of 90 degrees with width 2 and
        // lengths of 10, the inner edges meet at 0.9 and 0.1, the outer ones at 1.1 and -0.1.
        const Edge first{end - edgeOf(before, before.endTangent, sideBefore, sign), end};
        const Edge second{start, start + edgeOf(after, after.startTangent, sideAfter, sign)};
        const auto onFirst = meetingPlace(first, second, normal), onSecond = meetingPlace(second, first, normal);
        // The inner corner lies back along both segments, or little beyond their ends where the width changes. Where
        // one is too short for that, they overlap there instead.
        const bool isInner = (sign > 0) == turnsLeft;
        if (isStepped) {
            // No common corner leaves both as wide as they are: they overlap, and a wedge fills the gap outside.
            if (isInner)
                continue;
            const ZxGePoint3d meeting = first.from + (first.to - first.from) * onFirst.value_or(0);
            const bool isNear = meeting.distanceTo(before.end) <= 2 * std::max(before.endWidth, after.startWidth);
            // The tip is used only if it lies ahead of the first edge, behind the second and near
            // the vertex. Otherwise the middle between the two outer corners serves, which leaves
            // a plain triangle.
            const bool hasTip = onFirst && onSecond && *onFirst >= 1 && *onSecond <= 0 && isNear;
            const ZxGePoint3d tip = hasTip ? meeting : end + (start - end) * 0.5;
            // The copy brings along the marker for picking; its arc piece is cleared, as the wedge
            // belongs to no arc. Swapping the outer corners by the turn keeps the wedge wound like
            // the bands.
            WideSegment& wedge = m_wedges.emplace_back(before);
            wedge.piece = {};
            wedge.startCorners = {before.end, turnsLeft ? start : end};
            wedge.endCorners = {turnsLeft ? end : start, tip};
            continue;
        }
        // The outer corner needs no limit of its own, since sharp turns have already returned.
        const double beyond = isInner ? before.endWidth / 4 : INFINITY;
        if (!onFirst || !onSecond || *onFirst < 0 || *onSecond > 1 ||
            (*onFirst - 1) * first.from.distanceTo(first.to) > beyond ||
            -*onSecond * second.from.distanceTo(second.to) > beyond)
            continue;
        // Both segments get the very same point; areJoined later finds the shared end by it.
        const ZxGePoint3d corner = first.from + (first.to - first.from) * *onFirst;
        (sign < 0 ? before.endCorners.a : before.endCorners.b) = corner;
        (sign < 0 ? after.startCorners.a : after.startCorners.b) = corner;
    }
}

// All square corners must be there before the first join, because a join writes to both of its
// segments and leaves alone the corners it can't improve.
void WidePolylineBuilder::computeWideCorners() {
    for (WideSegment& segment : m_segments) {
        const ZxGeVector3d start = segment.side * (segment.startWidth / 2), end = segment.side * (segment.endWidth / 2);
        segment.startCorners = {segment.start - start, segment.start + start};
        segment.endCorners = {segment.end - end, segment.end + end};
    }
    for (size_t i = 1; i < m_segments.size(); ++i)
        joinWideSegments(m_segments[i - 1], m_segments[i]);
    // A single segment would be joined to itself.
    if (m_isClosed && m_segments.size() > 1)
        joinWideSegments(m_segments.back(), m_segments.front());
}

/// Corners and faces of one call.
struct WidePolylineBuilder::Faces {
    std::vector<ZxGePoint3d> points;
    // For each face the number of its corners, then their indices into points.
    std::vector<int32_t> list;
    std::vector<int64_t> markers;
    int64_t marker = 0; ///< of the faces that come next
    void add(const ZxGePoint3d& a, const ZxGePoint3d& b, const ZxGePoint3d& c, const ZxGePoint3d& d) {
        const auto base = int32_t(points.size());
        points.insert(points.end(), {a, b, c, d});
        list.insert(list.end(), {4, base, base + 1, base + 2, base + 3});
        markers.push_back(marker);
    }
    /// Inside a sharp corner one side of a short piece runs back, and its ends cross. As one face that wouldn't count
    /// as a band; the two triangles that it covers do.
    void addBand(const ZxGePoint3d& a, const ZxGePoint3d& b, const ZxGePoint3d& c, const ZxGePoint3d& d,
                 const ZxGeVector3d& normal) {
        const Edge start{a, d}, end{b, c};
        const double onStart = meetingPlace(start, end, normal).value_or(0),
                     onEnd = meetingPlace(end, start, normal).value_or(0);
        if (onStart <= 0 || onStart >= 1 || onEnd <= 0 || onEnd >= 1)
            return add(a, b, c, d);
        // The second triangle takes d before c, so that both turn the same way round. The doubled
        // crossing keeps four corners to a face.
        const ZxGePoint3d crossing = a + (d - a) * onStart;
        add(a, b, crossing, crossing);
        add(crossing, crossing, d, c);
    }
};

bool WidePolylineBuilder::areJoined(size_t before, size_t after) const {
    return m_segments[before].endCorners.isEqualTo(m_segments[after].startCorners);
}

void WidePolylineBuilder::drawBands(GsFigureState& figure) {
    Faces faces;
    const size_t count = m_segments.size();
    const ZxGeVector3d up = m_normal * m_thickness;
    const auto wall = [&](const ZxGePoint3d& a, const ZxGePoint3d& b) { faces.add(a, b, b + up, a + up); };
    for (size_t i = 0; i < count; ++i) {
        faces.marker = m_segments[i].marker;
        const Corners &from = m_segments[i].startCorners, &to = m_segments[i].endCorners;
        if (m_thickness == 0) {
            // Each with corners of its own, so that the renderer can keep it as wide as a pixel.
            faces.addBand(from.a, to.a, to.b, from.b, m_normal);
            continue;
        }
        // The bottom is wound against the top.
        faces.add(from.b, to.b, to.a, from.a);
        faces.add(from.a + up, to.a + up, to.b + up, from.b + up);
        wall(from.a, to.a);
        wall(to.b, from.b);
        // An end gets a wall only where it doesn't share both corners with its neighbour, or the
        // wall would stand inside the body. Adding count first keeps the unsigned index from going
        // below 0.
        if (!areJoined((i + count - 1) % count, i))
            wall(from.b, from.a);
        if (!areJoined(i, (i + 1) % count))
            wall(to.a, to.b);
    }
    if (m_thickness == 0 && !m_arcs.empty()) {
        const auto arcs = std::make_shared<GsBandArcs>();
        arcs->arcs = std::move(m_arcs);
        for (const WideSegment& segment : m_segments)
            arcs->pieces.push_back(segment.piece);
        figure.bandArcs = arcs;
    }
    // In one piece, so that a see-through polyline that meets itself is nowhere covered twice.
    ZxGiFaceData data;
    // The markers are handed over by pointer, one for each face, so faces has to outlive the shell
    // call.
    data.setSelectionMarkers(faces.markers.data());
    m_draw.rawGeometry()->shell(uint32_t(faces.points.size()), faces.points.data(), uint32_t(faces.list.size()),
                                faces.list.data(), nullptr, &data, nullptr, nullptr, false);
    // The arcs belong to this shell alone; whatever the figure draws next mustn't find them.
    figure.bandArcs = nullptr;
}

// Goes forward along the right-hand corners and back along the left ones as far as segments are
// joined. Two joined segments make a closed outline of 7 points, a single one 5.
void WidePolylineBuilder::drawOutlines(size_t first, size_t end) const {
    for (size_t i = first; i < end;) {
        const size_t start = i;
        std::vector<ZxGePoint3d> outline{m_segments[i].startCorners.a};
        do
            outline.push_back(m_segments[i++].endCorners.a);
        while (i < end && areJoined(i - 1, i)); // an arc has one outline
        for (size_t back = i; back > start; --back)
            outline.push_back(m_segments[back - 1].endCorners.b);
        outline.push_back(m_segments[start].startCorners.b);
        outline.push_back(outline.front());
        m_draw.rawGeometry()->polylineWithNormal(uint32_t(outline.size()), outline.data(), &m_normal, -1);
    }
}

void WidePolylineBuilder::drawWidePolyline(GsFigureState& figure) {
    computeWideCorners();
    if (m_isFilled && !isEmpty()) {
        // The wedges exist only after the corners are computed. At the end of the list they leave
        // the neighbours among the segments in order; outlines do without them.
        m_segments.insert(m_segments.end(), m_wedges.begin(), m_wedges.end());
        drawBands(figure);
    }
    for (size_t first = 0, end; !m_isFilled && first < m_segments.size(); first = end) {
        const int64_t marker = m_segments[first].marker;
        // Neighbours with one marker form a run, so the chords of an arc can share an outline
        // while segments with other markers get their own. The marker is set beforehand because
        // the outlines are drawn with -1.
        for (end = first; end < m_segments.size() && m_segments[end].marker == marker; ++end) {
        }
        m_draw.subEntityTraits().setSelectionMarker(marker);
        drawOutlines(first, end);
    }
    m_segments.clear();
    m_wedges.clear();
    m_arcs.clear();
}
