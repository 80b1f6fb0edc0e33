/*
 * Turns lines and areas of a drawing into device calls, less what other things hide. WmfProjection
 * cuts geometry at its planes and places it on the page; WmfPage asks the covers what is seen of
 * it, picks a height with lay() and hands the rest to m_layers, which paints by height at the end.
 * Lines are joined in m_batch until flushBatch(), while areas and partly hidden heavy lines are
 * gathered as sides by addPolygon() until fillPolygons(). Both draw with the state and height of
 * that moment, so they have to be called before either changes. The covers must be finished first
 * and outlive the page.
 */
#include "metafile/WmfPage.h"

#include "metafile/joinStretches.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <map>
#include <numbers>

using VYR::Graphics::PenCorner;
using VYR::Objects::double3;
using VYR::Objects::double4;
using VYR::Objects::Matrix4;

namespace {

/// Many metafiles have coordinates of 16 bits. Where a page is larger its own reach as far as it does.
constexpr double kLargest = 32767;
// Towards zero: 2.9 becomes 2, and -0.9 becomes 0. The place has to fit an int.
windows::Point truncated(const ZxGePoint2d& p) { return {int(p.x), int(p.y)}; }
bool isSame(const windows::Point& a, const windows::Point& b) { return a.x == b.x && a.y == b.y; }

/// How far lines come before the faces along which they run.
constexpr double kBefore = 0.5; // pixels

/// The corners of areas lie between pixels: rounded to these, small letters would lose strokes.
constexpr int kCornerSteps = 16;
// To the nearest sixteenth of a pixel: 2.53 becomes 40. The floor rounds negative places in the
// same way as others, where a plain conversion would turn -0.05 into 0 instead of -1.
windows::Point toSteps(const ZxGePoint2d& p) {
    return {int(std::floor(p.x * kCornerSteps + 0.5)), int(std::floor(p.y * kCornerSteps + 0.5))};
}

/// What a round pen covers along a line, but for the ends that are cut (1, 2).
WmfFaces::Polygon coveredByPen(const WmfFaces::Place& from, const WmfFaces::Place& to, double width, int cutEnds) {
    constexpr double kInexact = 0.1; // pixels
    // Begins a quarter turn from the line's direction. The first half circle then runs around the
    // back of one end, the second around the front of the other, and together they make one convex
    // outline.
    const double radius = width / 2, start = std::atan2(to.y - from.y, to.x - from.x) + std::numbers::pi / 2;
    // As many steps for half a circle as keep the chords within kInexact of it: a radius of 5
    // takes 8.
    const int steps = int(std::ceil(std::numbers::pi / std::acos(1 - std::min(kInexact / radius, 1.0)) / 2));
    WmfFaces::Polygon corners;
    for (int end = 0; end < 2; ++end)
        for (int i = 0; i <= steps; ++i) {
            // The first and last corner of the half circle remain, which makes a flat end.
            if ((cutEnds >> end & 1) && i > 0 && i < steps)
                continue;
            const double angle = start + std::numbers::pi * (end + double(i) / steps);
            corners.push_back((end ? to : from) +
                              WmfFaces::Place(radius * std::cos(angle), radius * std::sin(angle), 0));
        }
    return corners;
}

/// What boundaries leave of a part of a heavy line with these ends.
std::vector<WmfFaces::Polygon> partsWithin(const WmfPage::Borders& borders, const WmfFaces::Polygon& part,
                                           const PenCorner& from, const PenCorner& to) {
    // Gives each corner the place in the world that lies beside it on the line's middle. Round
    // ends reach beyond the line and take its end: on a line from 0 to 10, a corner at -2 would be
    // at -0.2 and is put at 0.
    const double x = to.Seen.x - from.Seen.x, y = to.Seen.y - from.Seen.y, size = x * x + y * y;
    std::vector<PenCorner> corners;
    for (const WmfFaces::Place& corner : part) {
        const double along = size > 0 ? ((corner.x - from.Seen.x) * x + (corner.y - from.Seen.y) * y) / size : 0;
        corners.push_back({from.Middle + (to.Middle - from.Middle) * std::clamp(along, 0.0, 1.0), corner});
    }
    return PartsWithin(borders.borders, borders.worldToPage, corners);
}

bool isWhole(const WmfFaces::Seen& seen, const WmfFaces::Polygon& polygon) {
    // Compares the corners exactly: a polygon that nothing cut comes back as it was.
    return seen.polygons.size() == 1 && seen.polygons[0] == polygon;
}

WmfPage::Polygon onPage(const WmfFaces::Polygon& polygon) {
    WmfPage::Polygon corners;
    for (const WmfFaces::Place& corner : polygon)
        corners.emplace_back(corner.x, corner.y);
    return corners;
}

std::vector<WmfFaces::Place> placesOf(const WmfProjection& projection, std::span<const double3> corners) {
    std::vector<WmfFaces::Place> places;
    std::ranges::transform(corners, std::back_inserter(places), [&](const double3& p) { return projection.place(p); });
    return places;
}

// At least 0 on the side of the plane that is kept. It is a distance only where the normal has
// length 1.
double height(const double4& plane, const double3& p) {
    return plane.x * p.x + plane.y * p.y + plane.z * p.z + plane.w;
}

} // namespace

WmfProjection::WmfProjection(const Matrix4<double>& toWorld, const Matrix4<double>& toPage,
                             std::span<const double4> planes)
    : m_matrix(toWorld * toPage), m_worldToPage(toPage) {
    // A plane in the world, told for points before toWorld is applied, so that they can be tested
    // as they come.
    const auto inOwnSpace = [](const Matrix4<double>& matrix, const double4& plane) {
        double4 own;
        for (int row = 0; row < 4; ++row)
            own[row] = matrix.m[row][0] * plane.x + matrix.m[row][1] * plane.y + matrix.m[row][2] * plane.z +
                       matrix.m[row][3] * plane.w;
        return own;
    };
    for (const double4& plane : planes)
        m_planes.push_back(inOwnSpace(toWorld, plane));
    // In perspective the page starts where the window does. Nearer to the eye depths have no limit: beside them, no
    // face would lie before another.
    const auto& m = m_matrix.m;
    // The last column makes w depend on the point, which is what perspective means here. The plane
    // added is the third column: the depth before the division has to be at least 0.
    if (m[0][3] != 0 || m[1][3] != 0 || m[2][3] != 0)
        m_planes.emplace_back(m[0][2], m[1][2], m[2][2], m[3][2]);
}

WmfProjection WmfProjection::within(std::span<const double4> planes) const {
    WmfProjection part = *this;
    // These planes are taken as they are, in the space of the points, while the constructor takes
    // its planes in the world.
    part.m_planes.insert(part.m_planes.end(), planes.begin(), planes.end());
    return part;
}

WmfFaces::Place WmfProjection::place(const double3& point) const {
    // The division by w needs a point that isn't level with the eye, so addSegment() and seenOf()
    // cut at the planes before they come here.
    const double4 p = m_matrix.Transform({point.x, point.y, point.z, 1});
    return {p.x / p.w, p.y / p.w, p.z / p.w};
}
double WmfProjection::depthOfPixel(const double3& point) const {
    const double4 p = m_matrix.Transform({point.x, point.y, point.z, 1});
    // How the page's x and the depth change with steps along the world's axes. Both lack the same
    // division by w, which cancels in the quotient. Where a step of 1 moves 2 pixels across or
    // 0.01 in depth, a pixel is 0.005 deep.
    double3 across, away; // for steps in the world: the geometry may be stretched
    for (int axis = 0; axis < 3; ++axis) {
        const auto& row = m_worldToPage.m[axis];
        across[axis] = row[0] - row[3] * p.x / p.w;
        away[axis] = row[2] - row[3] * p.z / p.w;
    }
    const double size = Length(across);
    return size > 0 ? Length(away) / size : 0;
}
bool WmfProjection::isSeenFromFront(const WmfFaces::Place& a, const WmfFaces::Place& b,
                                    const WmfFaces::Place& c) const {
    const auto& m = m_matrix.m;
    const auto column = [&](int i) { return double3(m[0][i], m[1][i], m[2][i]); };
    const bool isParallel = column(3) == double3();
    // The sense in which the matrix turns things. A mirroring matrix changes its sign and that of
    // the triangle on the page, so the product below doesn't depend on it. A triangle without area
    // isn't seen from its front.
    const double turn = Dot(Cross(column(0), column(1)), column(isParallel ? 2 : 3));
    return ((b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)) * turn < 0;
}
ZxGePoint2d WmfProjection::projectPoint(const double3& point) const {
    const WmfFaces::Place p = place(point);
    return {p.x, p.y};
}

bool WmfProjection::shows(const double3& point) const {
    return std::ranges::all_of(m_planes, [&](const double4& plane) { return height(plane, point) >= 0; });
}
bool WmfProjection::showsAll(std::span<const double3> points) const {
    return m_planes.empty() || std::ranges::all_of(points, [&](const double3& point) { return shows(point); });
}

bool WmfProjection::cut(double3& a, double3& b) const {
    // Narrows the line plane by plane, in place. Heights of -1 and 3 put the crossing at -1 / -4,
    // a quarter of the way. When the line is outside altogether, its ends may already have been
    // moved by earlier planes.
    for (const double4& plane : m_planes) {
        const double from = height(plane, a), to = height(plane, b);
        if (from < 0 && to < 0)
            return false;
        if (from < 0)
            a = a + (b - a) * (from / (from - to));
        else if (to < 0)
            b = a + (b - a) * (from / (from - to));
    }
    return true;
}

std::vector<double3> WmfProjection::cut(std::vector<double3> polygon) const {
    // Each plane keeps the corners on its side and adds one where a border crosses it, in their
    // old order. Heights of 1, 1 and -1 make a triangle a quadrangle. What lies outside altogether
    // ends up empty.
    for (const double4& plane : m_planes) {
        std::vector<double3> left;
        for (size_t i = 0; i < polygon.size(); ++i) {
            const double3 &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
            const double from = height(plane, a), to = height(plane, b);
            if (from >= 0)
                left.push_back(a);
            if ((from < 0) != (to < 0))
                left.push_back(a + (b - a) * (from / (from - to)));
        }
        polygon = std::move(left);
    }
    return polygon;
}

WmfPage::WmfPage(windows::DeviceContext& context, double width, double height, const WmfCovers& covers)
    : m_covers(covers), m_layers(context, covers.heights), m_width(width), m_height(height),
      m_border({0, 0}, {m_width, m_height}) {}

bool WmfPage::fits(const ZxGePoint2d& p) const {
    // The limits leave room for truncation. A page 40000 wide takes places below 40001, a small
    // one those below 32767.
    const double largest = std::max({kLargest, m_width + 1, m_height + 1});
    return p.x > -kLargest - 1 && p.x < largest && p.y > -kLargest - 1 && p.y < largest;
}

void WmfPage::lay(const Layer& layer) {
    // Set even when the height stays, since things of one height may differ in this.
    m_isLevel = layer.isLevel;
    // The plain comparison is for infinite heights, which isSame() doesn't take for one.
    if (layer.height == m_layers.height || m_covers.heights.isSame(layer.height, m_layers.height))
        return;
    // The batch was gathered for the old height, and a call takes the height that is set when it
    // is made.
    flushBatch();
    m_layers.height = layer.height;
}

WmfPage::Layer WmfPage::layerOf(std::span<const WmfFaces::Place> places) const {
    // Expects at least one place. What isn't level goes on top, as it is cut at the level areas
    // instead of being ordered among them.
    const double first = m_covers.heights(places[0]);
    const bool isLevel = std::ranges::all_of(
        places, [&](const auto& place) { return m_covers.heights.isSame(first, m_covers.heights(place)); });
    return isLevel ? Layer{first, true} : Layer{WmfLayers::kHighest, false};
}

WmfPage::Layer WmfPage::layerIn(const WmfVeils::Room& room, const Layer& layer) const {
    const WmfVeils& veils = m_covers.veils;
    // Two kinds go by the veils alone: what isn't level, and level things over a veil where the
    // veils aren't in a plan.
    const bool isFree = !layer.isLevel || (!veils.areInPlan() && room.over > -HUGE_VAL);
    if (isFree)
        return {room.under < HUGE_VAL ? veils.below(room.under) : WmfLayers::kHighest, false};
    if (!veils.areInPlan())
        return layer;
    // In a plan a level thing is raised just above the veil that it lies over, but not lowered,
    // and not past the one above it. At height 2 over a veil at 5 and under one at 9 it goes right
    // above 5.
    const double over = m_covers.heights.above(room.over);
    return over > layer.height && over < room.under ? Layer{over, false} : layer;
}

void WmfPage::layOn(const WmfProjection& projection, std::span<const double3> corners) {
    const std::vector<WmfFaces::Place> places = placesOf(projection, corners);
    const Layer layer = layerOf(places);
    if (m_covers.veils.empty()) {
        lay(layer);
        return;
    }
    // What the parts on the way have in common, as the whole gets one height.
    const auto roomOf = [&](const WmfFaces::Place& from, const WmfFaces::Place& to) {
        WmfVeils::Room room;
        for (const WmfVeils::Part& part : m_covers.veils.along(from, to, layer.isLevel, 0))
            room = room.with(part.room);
        return room;
    };
    // The way to the corner farthest from the first stands for the thing's whole extent.
    const WmfFaces::Place farthest = *std::ranges::max_element(
        places, {}, [&](const auto& p) { return std::hypot(p.x - places[0].x, p.y - places[0].y); });
    WmfVeils::Room room = roomOf(places[0], farthest);
    if (room.over >= room.under) { // it passes through a side, and isn't cut there: its middle tells
        const WmfFaces::Place middle = (places[0] + farthest) * 0.5;
        room = roomOf(middle, middle);
    }
    lay(layerIn(room, layer));
}

void WmfPage::layArea(const WmfProjection& projection, std::span<const double3> corners) {
    // Unlike layOn(), this doesn't ask the veils.
    lay(layerOf(placesOf(projection, corners)));
}

void WmfPage::layVeil(double nearest) {
    // Without veils the height stays as it was.
    if (!m_covers.veils.empty())
        lay({m_covers.veils.heightOf(nearest), false});
}

int WmfPage::grain() const {
    constexpr double kMostPixels = 16e6;
    // The side of a grain in pixels, so that a page has at most about 16 million grains: 8000 by
    // 8000 pixels give 2, smaller pages down to 1.
    return std::max(int(std::ceil(std::sqrt(m_width * m_height / kMostPixels))), 1);
}

bool WmfPage::isBeside(std::span<const ZxGePoint2d> places) const {
    // Half the pen sticks out from the line, and a pixel is added for rounding. The places have to
    // lie beyond the same border, as a line between different ones may cross the page. An empty
    // list counts as beside.
    const double reach = m_layers.state.penWidth / 2.0 + 1;
    const auto areAll = [&](auto test) { return std::ranges::all_of(places, test); };
    return areAll([&](const ZxGePoint2d& p) { return p.x < -reach; }) ||
           areAll([&](const ZxGePoint2d& p) { return p.y < -reach; }) ||
           areAll([&](const ZxGePoint2d& p) { return p.x > m_width + reach; }) ||
           areAll([&](const ZxGePoint2d& p) { return p.y > m_height + reach; });
}

std::optional<std::pair<WmfPage::Point, WmfPage::Point>> WmfPage::clipSegmentToDevice(const ZxGePoint2d& a,
                                                                                      const ZxGePoint2d& b) const {
    // Places off the page are left alone as long as their numbers fit.
    if (fits(a) && fits(b))
        return std::pair(truncated(a), truncated(b));
    if (a.isEqualTo(b))
        return std::nullopt;
    // Cut at the page's border. A straight line leaves one stretch in a rectangle, so two places
    // are enough.
    ZxArray<ZxGePoint2d> line, rest;
    line.append(a);
    line.append(b);
    if (m_border.clipPolyline(line, rest) > ZxGeClipCondition::coversBoundary || rest.length() < 2)
        return std::nullopt;
    return std::pair(truncated(rest[0]), truncated(rest[1]));
}

void WmfPage::addSegmentToBatch(const ZxGePoint2d& from, const ZxGePoint2d& to) {
    constexpr size_t kMostPoints = 129;
    const auto segment = clipSegmentToDevice(from, to);
    if (!segment)
        return;
    const auto& [a, b] = *segment;
    // A line goes on with the batch where it begins at its last point: 0 to 10 and 10 to 20 become
    // three points. A full batch is drawn, and the next one begins with the shared point.
    if (!m_batch.empty() && (!isSame(m_batch.back(), a) || m_batch.size() >= kMostPoints))
        flushBatch();
    if (m_batch.empty())
        m_batch.push_back(a);
    // A line within one pixel adds no second point; alone in its batch, it is left to flushBatch()
    // as a dot.
    if (!isSame(a, b))
        m_batch.push_back(b);
}

void WmfPage::flushBatch() {
    if (m_batch.size() == 1 && m_layers.state.penWidth > 1)
        m_batch.push_back(m_batch[0]); // a dot as wide as the pen
    // A single point under a thin pen is dropped here.
    if (m_batch.size() >= 2)
        m_layers.Polyline(m_batch.data(), int(m_batch.size()));
    m_batch.clear();
}

void WmfPage::paintClippedPolyline(const WmfProjection& projection, std::span<const double3> points) {
    for (size_t i = 1; i < points.size(); ++i)
        addSegment(projection, points[i - 1], points[i]);
    flushBatch();
}

void WmfPage::addSegment(const WmfProjection& projection, double3 from, double3 to, int cutEnds, bool isOutline,
                         const Borders* borders) {
    // Boundaries cut a thin line before it is projected, and its parts come back here without
    // them. Those of a heavy line are applied later, to the area that the pen covers.
    if (borders && m_layers.state.penWidth <= 1) {
        for (const auto& [start, end, ends] : PartsOfThin(&borders->borders, from, to, cutEnds))
            addSegment(projection, start, end, ends, isOutline);
        return;
    }
    // Both ends are copies and are shortened here, so what follows works with the part in front of
    // the planes.
    if (!projection.cut(from, to))
        return;
    WmfFaces::Place a = projection.place(from), b = projection.place(to);
    if (const ZxGePoint2d ends[] = {{a.x, a.y}, {b.x, b.y}}; isBeside(ends))
        return;
    // An outline also covers the edge that it runs along. That of an area is seen beside what hides it.
    if (isOutline && m_order == 0 && m_covers.outlines.hide(a, b, m_layers.state.penWidth) &&
        m_covers.bodies.seenOf(a, b).empty())
        return;
    // Taken before the shift below, which would lift the outline off its plane.
    const WmfFaces::Place ends[] = {a, b}; // as high as the edge that an outline runs along, which it covers
    const Layer layer = layerOf(ends);
    if (const double length = std::hypot(b.x - a.x, b.y - a.y); isOutline && length > 0) {
        // Faces reach a little beyond their borders, and rounding may lay them before these.
        const WmfFaces::Place left = WmfFaces::Place(b.y - a.y, a.x - b.x, 0) * (wmfShapes::kClearance / length);
        a = a + left - WmfFaces::Place(0, 0, kBefore * projection.depthOfPixel(from));
        b = b + left - WmfFaces::Place(0, 0, kBefore * projection.depthOfPixel(to));
    }
    if (m_covers.veils.empty()) {
        lay(layer);
        addSegmentInLayer(projection, {from, a}, {to, b}, cutEnds, isOutline, borders);
        return;
    }
    // An end is cut where the line itself ends, not where two stretches meet: with both ends to be
    // cut, 0 to 0.4 gets 1 and 0.4 to 1 gets 2. The list belongs to the page, so nothing in this
    // loop may call layersAlong().
    for (const auto& [start, end, own] : layersAlong(a, b, layer)) {
        lay(own);
        addSegmentInLayer(projection, {from + (to - from) * start, a + (b - a) * start},
                          {from + (to - from) * end, a + (b - a) * end},
                          (start > 0 ? 0 : cutEnds & 1) | (end < 1 ? 0 : cutEnds & 2), isOutline, borders);
    }
}

const std::vector<WmfPage::LayerOfPart>& WmfPage::layersAlong(const WmfFaces::Place& from, const WmfFaces::Place& to,
                                                              const Layer& layer) {
    const WmfVeils& veils = m_covers.veils;
    // The height that the veils give to the line's depth at a part of the way.
    const auto heightAt = [&](double part) { return veils.heightOf(from.z + (to.z - from.z) * part); };
    std::vector<LayerOfPart>& layers = m_layersOfLine;
    layers.clear();
    WmfVeils::Room room;
    double start = 0;
    for (const auto& [end, next] : veils.along(from, to, layer.isLevel, m_layers.state.penWidth / 2.0)) {
        const WmfVeils::Room both = room.with(next);
        // Where the stretch would begin if this part joined the one before.
        const double first = layers.empty() ? start : layers.back().start;
        // What lies beside a veil may lie under it, too, as long as it isn't higher.
        const bool isOne = layer.isLevel
                               ? layerIn(room, layer) == layerIn(next, layer)
                               : both.over < both.under && std::max(heightAt(first), heightAt(end)) <= both.under;
        if (!layers.empty() && isOne) {
            room = both;
            layers.back() = {layers.back().start, end, layerIn(room, layer)};
        } else {
            room = next;
            layers.push_back({start, end, layerIn(room, layer)});
        }
        start = end;
    }
    if (layers.empty()) { // among so many sides its height has to do
        const bool isOwn = layer.isLevel && !veils.areInPlan();
        layers.push_back({0, 1, isOwn ? layer : Layer{std::max(heightAt(0), heightAt(1)), layer.isLevel}});
    }
    return layers;
}

void WmfPage::addSegmentInLayer(const WmfProjection& projection, PenCorner from, PenCorner to, int cutEnds,
                                bool isOutline, const Borders* borders) {
    WmfFaces::Place &a = from.Seen, &b = to.Seen;
    // The sides of a heavy line may be seen otherwise than its middle: then it is an area.
    if (const int width = m_layers.state.penWidth; width > 1) {
        // Moves the line towards the eye by the depth of half its width.
        if (m_order > 0 && !isLevel()) { // where it lies on a body, one of its sides is behind that
            a = a - WmfFaces::Place(0, 0, width / 2.0 * projection.depthOfPixel(from.Middle));
            b = b - WmfFaces::Place(0, 0, width / 2.0 * projection.depthOfPixel(to.Middle));
        }
        // Edges of bodies lie in no plane: in an inner corner faces rise towards the eye on both sides.
        constexpr double kMostSlope = 8;
        const bool isEdge = m_order == 0 && !isOutline;
        // Room for the faces beside an edge: a pen 4 wide is lifted by the depth of 16 pixels.
        const double rise = isEdge ? kMostSlope * width / 2 * projection.depthOfPixel(from.Middle) : 0;
        auto [polygons, isWhole] = seenOfHeavy(a, b, cutEnds, rise);
        // Boundaries cut the visible pieces further. The line remains whole only if its one piece
        // comes back unchanged.
        if (borders)
            for (const WmfFaces::Polygon& part : std::exchange(polygons, {})) {
                std::vector<WmfFaces::Polygon> left = partsWithin(*borders, part, from, to);
                isWhole = isWhole && left.size() == 1 && left[0] == part;
                std::ranges::move(left, std::back_inserter(polygons));
            }
        if (!isWhole) {
            // The lines in the batch need the pen as it was, so they are drawn before it changes.
            flushBatch();
            const windows::SavedState saved(m_layers);
            m_layers.state.penWidth = 0;
            m_layers.state.brushColor = m_layers.state.penColor;
            m_layers.state.areStrokes = true;
            // As pieces, since neighbours may touch each other's sides with their corners and
            // would part when rounded.
            for (const WmfFaces::Polygon& part : polygons)
                addPolygon(onPage(part), true);
            fillPolygons(HUGE_VAL); // slivers between the faces that hide it are no lines
            return;
        }
    }
    if (const double length = std::hypot(b.x - a.x, b.y - a.y); cutEnds && length > 0) {
        // A round pen reaches beyond its ends by half its width, so cut ends step back by that: 4
        // wide and 20 long gives 0.1 of the way, 2 pixels. At most half the line is taken at each
        // end, so that they don't pass each other.
        const WmfFaces::Place back = (b - a) * std::min(m_layers.state.penWidth / (2 * length), 0.5);
        a = cutEnds & 1 ? a + back : a;
        b = cutEnds & 2 ? b - back : b;
    }
    // Loose lines on bodies still show where they lie up to half a pixel behind a face. The
    // smaller depth of both ends is taken.
    const double behind = m_isLoose && m_order > 0 ? kBefore * std::min(projection.depthOfPixel(from.Middle),
                                                                        projection.depthOfPixel(to.Middle))
                                                   : 0;
    for (const auto& [start, end] : seenOf(a, b, behind)) {
        const WmfFaces::Place first = a + (b - a) * start, last = a + (b - a) * end;
        addSegmentToBatch({first.x, first.y}, {last.x, last.y});
    }
}

std::vector<std::pair<double, double>> WmfPage::seenOf(const WmfFaces::Place& from, const WmfFaces::Place& to,
                                                       double behind) const {
    std::vector<std::pair<double, double>> seen = m_covers.bodies.seenOf(from, to, m_order, behind);
    if (isLevel() || m_covers.areas.empty())
        return seen;
    // What the bodies leave is cut again at the level areas, and the results are told as parts of
    // the whole line: 0.2 to 1 of the stretch from 0.5 to 1 becomes 0.6 to 1.
    for (const auto& [start, end] : std::exchange(seen, {}))
        for (const auto& [first, last] :
             m_covers.areas.seenOf(from + (to - from) * start, from + (to - from) * end, m_order, behind))
            seen.emplace_back(start + (end - start) * first, start + (end - start) * last);
    return seen;
}

WmfPage::SeenPieces WmfPage::seenOfHeavy(const WmfFaces::Place& from, const WmfFaces::Place& to, int cutEnds,
                                         double rise) const {
    const int width = m_layers.state.penWidth;
    if (rise == 0) {
        WmfFaces::Polygon whole = coveredByPen(from, to, width, cutEnds);
        // The corners have the depth of the line's ends. In a plane that is tilted on the page
        // they would leave it at the sides, so they are put back to its height.
        if (isLevel() && m_order > 0)
            std::ranges::transform(whole, whole.begin(),
                                   [&](const auto& p) { return m_covers.heights.levelWith(from, p.x, p.y); });
        WmfFaces::Seen seen = seenOf(whole, WmfFaces::kUnpainted);
        const bool isAll = isWhole(seen, whole);
        return {std::move(seen.polygons), isAll};
    }
    const WmfFaces::Place nearer(0, 0, rise);
    // The middle tells which parts are seen, and these grow by half the pen's width at both ends.
    // Parts that then meet become one: 4 wide and 40 long, 0.2 to 0.4 and 0.45 to 1 grow by 0.05
    // into 0.15 to 1.
    const double length = std::hypot(to.x - from.x, to.y - from.y), beyond = length > 0 ? width / (2 * length) : 0;
    std::vector<std::pair<double, double>> parts;
    for (const auto& [first, last] : seenOf(from, to)) {
        const double start = std::max(first - beyond, 0.0), end = std::min(last + beyond, 1.0);
        if (!parts.empty() && start <= parts.back().second)
            parts.back().second = end;
        else
            parts.emplace_back(start, end);
    }
    SeenPieces found{{}, false};
    for (const auto& [start, end] : parts) {
        // Flat where a piece ends within the line; at the line's own ends as the caller wants it.
        const int ends = (start > 0 ? 1 : cutEnds & 1) | (end < 1 ? 2 : cutEnds & 2);
        const WmfFaces::Polygon piece =
            coveredByPen(from + (to - from) * start - nearer, from + (to - from) * end - nearer, width, ends);
        WmfFaces::Seen seen = seenOf(piece, WmfFaces::kUnpainted);
        // True only for a single piece that spans the line, because parts that touch were joined
        // above.
        found.isWhole = start == 0 && end == 1 && isWhole(seen, piece);
        std::ranges::move(seen.polygons, std::back_inserter(found.polygons));
    }
    return found;
}

void WmfPage::addHiddenSegment(const WmfProjection& projection, double3 from, double3 to) {
    if (!projection.cut(from, to))
        return;
    const WmfFaces::Place a = projection.place(from), b = projection.place(to);
    if (const ZxGePoint2d ends[] = {{a.x, a.y}, {b.x, b.y}}; isBeside(ends))
        return;
    constexpr double kAside = 1; // pixels
    // Stretches of less than a pixel are left out. The lower limit keeps a line without length
    // from dividing by 0.
    const double length = std::max(std::hypot(b.x - a.x, b.y - a.y), 1e-6), least = std::min(1 / length, 1.0);
    const WmfFaces::Place aside = WmfFaces::Place(a.y - b.y, b.x - a.x, 0) * (kAside / length);
    // Over what hides it: level areas are painted later than bodies.
    for (const auto& [faces, height] :
         {std::pair(&m_covers.bodies, WmfLayers::kHidden), {&m_covers.areas, m_covers.heightOfHidden}}) {
        // Without faces nothing is hidden by them.
        if (faces->empty())
            continue;
        // Asked a pixel to both sides. Where either is seen the line counts as seen, so an edge
        // isn't taken for hidden by a face that it borders.
        auto seen = faces->seenOf(a + aside, b + aside, m_order);
        std::ranges::copy(faces->seenOf(a - aside, b - aside, m_order), std::back_inserter(seen));
        joinStretches(seen);
        seen.emplace_back(1, 1);
        // The gaps between the seen stretches are the hidden ones: 0.3 to 0.6 seen gives 0 to 0.3
        // and 0.6 to 1. The last of them stays in the batch until it is flushed.
        for (double done = 0; const auto& [start, end] : seen) {
            const WmfFaces::Place first = a + (b - a) * done, last = a + (b - a) * start;
            if (start - done >= least) {
                lay({height, true});
                addSegmentToBatch({first.x, first.y}, {last.x, last.y});
            }
            done = end;
        }
    }
}

bool WmfPage::shows(const WmfProjection& projection, const double3& point) const {
    if (!projection.shows(point))
        return false;
    const WmfFaces::Place place = projection.place(point);
    const ZxGePoint2d onPage(place.x, place.y);
    // The bodies decide here; level areas aren't asked.
    return !isBeside({&onPage, 1}) && !m_covers.bodies.hides(place, m_order);
}

WmfFaces::Seen WmfPage::seenOf(const WmfFaces::Polygon& polygon, uint32_t colour) const {
    // The second value tells whether it is painted below all heights.
    WmfFaces::Seen seen = m_covers.bodies.seenOf(polygon, colour, {m_order, m_layers.height == WmfLayers::kLowest});
    if (isLevel() || m_covers.areas.empty())
        return seen;
    // Pieces that the bodies leave are cut once more at the level areas. It counts as covered if
    // either of them says so.
    for (const WmfFaces::Polygon& part : std::exchange(seen.polygons, {})) {
        WmfFaces::Seen left = m_covers.areas.seenOf(part, colour, m_order);
        std::ranges::move(left.polygons, std::back_inserter(seen.polygons));
        seen.isCovered |= left.isCovered;
    }
    return seen;
}

WmfPage::Seen WmfPage::seenOf(const WmfProjection& projection, std::vector<double3> corners, uint32_t colour) const {
    // Cut before it is placed, as the division in place() needs. Nothing may be left of it, and
    // then it isn't whole either.
    WmfFaces::Polygon polygon = projection.cut(std::move(corners));
    std::ranges::transform(polygon, polygon.begin(), [&](const double3& corner) { return projection.place(corner); });
    const WmfFaces::Seen found = seenOf(polygon, colour);
    Seen seen{{}, found.isCovered, isWhole(found, polygon)};
    std::ranges::transform(found.polygons, std::back_inserter(seen.polygons), onPage);
    return seen;
}

bool WmfPage::showsAll(const WmfProjection& projection, const std::vector<double3>& corners) const {
    // Both are asked because seenOf() compares with what the planes left, not with the corners
    // that were given.
    return projection.showsAll(corners) && seenOf(projection, corners).isWhole;
}

WmfPage::Polygon WmfPage::clipPolygonToDevice(const Polygon& polygon) const {
    // An empty polygon counts as beside, too.
    if (isBeside(polygon))
        return {};
    // Only numbers that don't fit make it worth cutting; the rest may reach beyond the page.
    if (std::ranges::all_of(polygon, [&](const ZxGePoint2d& p) { return fits(p); }))
        return polygon;
    ZxArray<ZxGePoint2d> whole, rest;
    for (const ZxGePoint2d& p : polygon)
        whole.append(p);
    if (m_border.clipPolygon(whole, rest) > ZxGeClipCondition::coversBoundary)
        return {};
    return Polygon(rest.begin(), rest.end());
}

void WmfPage::addPolygon(const Polygon& polygon, bool isPiece) {
    Polygon left = clipPolygonToDevice(polygon);
    // Twice the area, with a sign for the sense in which it winds. Polygons without area are
    // dropped and negative ones turned round: fillPolygons() needs one sense, so that shared sides
    // run against each other and holes can be told from outlines.
    double area = 0;
    for (size_t i = 0; i < left.size(); ++i) {
        const ZxGePoint2d &a = left[i], &b = left[(i + 1) % left.size()];
        area += a.x * b.y - b.x * a.y;
    }
    if (area == 0)
        return;
    if (area < 0)
        std::ranges::reverse(left);
    for (size_t i = 0; i < left.size(); ++i)
        m_sides.emplace_back(left[i], left[(i + 1) % left.size()]);
    // Remembered so that the sides of neighbouring pieces can be led through them.
    if (isPiece)
        m_pieceCorners.insert(m_pieceCorners.end(), left.begin(), left.end());
}

namespace {

/// Pieces of an area touch each other's sides with their corners. Rounded, a side would miss them and leave a slit, so
/// it goes by way of each.
class PieceCorners {
public:
    explicit PieceCorners(WmfPage::Polygon corners) : m_corners(std::move(corners)) {
        // By rows of pixels and then from left to right, which the binary search in
        // forEachInRowsOf() relies on.
        std::ranges::sort(m_corners, {}, key);
    }

    /// The side's places from one end to the other, in steps.
    void placesOf(const ZxGePoint2d& from, const ZxGePoint2d& to, std::vector<windows::Point>& places) const {
        std::vector<std::pair<double, ZxGePoint2d>> between;
        const ZxGeVector2d way = to - from;
        const double length = way.length();
        if (!m_corners.empty() && length > 2 * kNear)
            forEachInRowsOf(from, to, [&](const ZxGePoint2d& corner) {
                const ZxGeVector2d step = corner - from;
                const double along = (step.x * way.x + step.y * way.y) / length;
                // Strictly between the ends and within kNear of the side. From (0, 0) to (10, 0),
                // the corner (4, 0.0005) gives 0.005 against a limit of 0.01 and is passed.
                if (along > kNear && along < length - kNear &&
                    std::abs(step.x * way.y - step.y * way.x) < kNear * length)
                    between.emplace_back(along, corner);
            });
        std::ranges::sort(between, {}, &std::pair<double, ZxGePoint2d>::first);
        places.assign(1, placeOf(from));
        for (const auto& [along, corner] : between)
            places.push_back(placeOf(corner));
        places.push_back(placeOf(to));
    }

private:
    static constexpr double kNear = 1e-3;
    using Key = std::pair<double, double>;
    static Key key(const ZxGePoint2d& p) { return {std::floor(p.y), p.x}; }

    /// Corners that are one but for rounding errors have one place.
    windows::Point placeOf(const ZxGePoint2d& place) const {
        // The first corner found nearby stands for all of them. Rounded on their own, 2.0312 and
        // 2.0313 would become steps 32 and 33 and leave a slit.
        const ZxGePoint2d* first = nullptr;
        if (!m_corners.empty())
            forEachInRowsOf(place, place, [&](const ZxGePoint2d& corner) {
                if (!first && (corner - place).length() < kNear)
                    first = &corner;
            });
        return toSteps(first ? *first : place);
    }

    template <typename F>
    void forEachInRowsOf(const ZxGePoint2d& from, const ZxGePoint2d& to, F f) const {
        // Visits the corners near the line, row by row, with the stretch of x that the line has in
        // that row. From (0, 0) to (40, 4), row 1 is searched from 10 to 20. It may offer corners
        // that aren't close, so the callers measure.
        const double top = std::min(from.y, to.y), bottom = std::max(from.y, to.y);
        const double step = bottom - top < kNear ? 0 : (to.x - from.x) / (to.y - from.y);
        for (double row = std::floor(top - kNear); row <= bottom + kNear; ++row) {
            // Kept within the line's own height, as the first and last row may reach beyond its
            // ends.
            const auto at = [&](double y) { return from.x + step * (std::clamp(y, top, bottom) - from.y); };
            const double first = step == 0 ? from.x : at(row), last = step == 0 ? to.x : at(row + 1);
            const Key end(row, std::max(first, last) + 2 * kNear);
            for (auto corner =
                     std::ranges::lower_bound(m_corners, Key(row, std::min(first, last) - 2 * kNear), {}, key);
                 corner != m_corners.end() && key(*corner) <= end; ++corner)
                f(*corner);
        }
    }

    WmfPage::Polygon m_corners;
};

} // namespace

/// An area that is thinner than a pixel shows as one of its sides, in pixels. Empty for others, and for holes.
static std::vector<windows::Point> thinSideOf(std::span<const windows::Point> outline, double shortest) {
    const auto distance = [](const windows::Point& a, const windows::Point& b) {
        return std::hypot(double(b.x) - a.x, double(b.y) - a.y);
    };
    double twiceArea = 0, around = 0;
    for (size_t i = 0; i < outline.size(); ++i) {
        const windows::Point &a = outline[i], &b = outline[(i + 1) % outline.size()];
        twiceArea += double(a.x) * b.y - double(b.x) * a.y;
        around += distance(a, b);
    }
    // For a long strip twice the area divided by the way around is about its width, so this
    // compares it with one pixel. In steps, 160 by 8 gives 2560 against 5376 and is thin; 160 by
    // 32 gives 10240 against 6144 and isn't. Holes wind the other way and have no positive area.
    if (twiceArea <= 0 || twiceArea >= kCornerSteps * around)
        return {};
    const auto farthestFrom = [&](const windows::Point& place) {
        return size_t(std::ranges::max_element(outline, {}, [&](const auto& p) { return distance(place, p); }) -
                      outline.begin());
    };
    // The corner farthest from any one is an end of a thin shape, and the farthest from that is
    // the other end.
    const size_t start = farthestFrom(outline[0]), end = farthestFrom(outline[start]);
    // With an infinite shortest length no outline passes, and all stay areas.
    if (distance(outline[start], outline[end]) < kCornerSteps * shortest)
        return {};
    std::vector<windows::Point> side;
    // One way around is enough, as the other side lies less than a pixel away.
    for (size_t i = start;; i = (i + 1) % outline.size()) {
        side.push_back(truncated({double(outline[i].x) / kCornerSteps, double(outline[i].y) / kCornerSteps}));
        if (i == end)
            return side;
    }
}

/// Makes an outline larger by an eighth of a pixel, and a hole smaller.
static void widen(std::span<windows::Point> outline) {
    constexpr double kReach = kCornerSteps / 8;
    const auto aside = [](const windows::Point& from, const windows::Point& to) {
        const double x = double(to.x) - from.x, y = double(to.y) - from.y, length = std::hypot(x, y);
        return ZxGeVector2d(y / length, -x / length);
    };
    // Kept because it is moved first, while the last side still needs its old place.
    const windows::Point first = outline.front();
    ZxGeVector2d before = aside(outline.back(), first);
    for (size_t i = 0; i < outline.size(); ++i) {
        const ZxGeVector2d after = aside(outline[i], i + 1 < outline.size() ? outline[i + 1] : first);
        // Moves both sides that meet here outwards by 2 steps: a right angle shifts the corner by
        // 2 in x and in y. The lower limit keeps sharp corners from shooting out. Neighbouring
        // corners have to differ, or the side has no direction.
        const double reach = kReach / std::max(1 + before.x * after.x + before.y * after.y, 0.5);
        outline[i].x += int(std::lround((before.x + after.x) * reach));
        outline[i].y += int(std::lround((before.y + after.y) * reach));
        before = after;
    }
}

void WmfPage::fillPolygons(double shortestLine, bool areCut) {
    // Where two areas meet, each has the line between them in its own direction. What is left are closed outlines,
    // which wind around a place as often as it is covered.
    using Place = std::pair<int, int>;
    const auto place = [](const Point& p) { return Place(p.x, p.y); };
    std::map<std::pair<Place, Place>, int> often;
    // Corners and sides are taken out of the page, so the next area begins with none.
    const PieceCorners pieces(std::exchange(m_pieceCorners, {}));
    std::vector<Point> places;
    for (const auto& [from, to] : std::exchange(m_sides, {})) {
        pieces.placesOf(from, to, places);
        for (size_t i = 1; i < places.size(); ++i) {
            const Point &a = places[i - 1], &b = places[i];
            if (isSame(a, b))
                continue;
            // A side and its reverse cancel, so the map doesn't hold both. Two squares side by
            // side lose the border between them and leave one outline around both.
            if (const auto back = often.find({place(b), place(a)}); back == often.end())
                ++often[{place(a), place(b)}];
            else if (--back->second == 0)
                often.erase(back);
        }
    }
    std::vector<Point> corners;
    std::vector<int> counts;
    std::vector<std::vector<Point>> lines;
    // The polygons are closed and equal corners round to equal places, so as many sides leave a
    // place as arrive. The walk therefore finds a next side until it is back at its start.
    while (!often.empty()) {
        const Place start = often.begin()->first.first;
        const size_t first = corners.size();
        Place at = start;
        do {
            corners.push_back({at.first, at.second});
            // The first side that leaves this place; where several do, the others remain for later
            // outlines.
            const auto side = often.lower_bound({at, Place(INT_MIN, INT_MIN)});
            at = side->first.second;
            if (--side->second == 0)
                often.erase(side);
        } while (at != start);
        // Measured before it is widened. A thin outline gives its corners back, as it is drawn as
        // a line.
        if (std::vector<Point> line = thinSideOf(std::span(corners).subspan(first), shortestLine); !line.empty()) {
            lines.push_back(std::move(line));
            corners.resize(first);
        } else {
            counts.push_back(int(corners.size() - first));
            if (areCut)
                widen(std::span(corners).subspan(first));
        }
    }
    const windows::SavedState saved(m_layers);
    if (!counts.empty()) {
        // Outlines may overlap, and places that are covered more than once have to be filled as
        // well.
        m_layers.state.fillsOverlaps = true;
        m_layers.state.cornerSteps = kCornerSteps;
        m_layers.state.penWidth = windows::DeviceContext::State::kNoPen; // around them it would make them larger
        m_layers.PolyPolygon(corners.data(), counts.data(), int(counts.size()));
    }
    // Thin areas are drawn in the colour of the area, with places in whole pixels.
    m_layers.state.penWidth = 0;
    m_layers.state.penColor = m_layers.state.brushColor;
    for (const std::vector<Point>& line : lines)
        m_layers.Polyline(line.data(), int(line.size()));
}
