/*
 * Cuts meshes, and what pens cover, along a polygon, and keeps either its inside or its outside.
 * The polygon is laid into a plane of its own, thinned, and stored twice: as sides, which answer
 * for points and lines, and as convex cells, which cut triangles and areas. A mesh is first
 * compared by its box, so that one wholly kept or wholly gone costs no cutting. Otherwise its
 * primitives are cut one by one, with a tolerance for rounding, and the pieces remember their
 * sources. Heavy lines are cut only roughly here and carry the boundary along to where they are
 * drawn.
 */
#include "render/meshes/PolygonClip.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <iterator>
#include <limits>
#include <mutex>
#include <numbers>
#include <numeric>

#include "older/KV_Contour_Set.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/BufferBuilders.h"
#include "render/lines/WideLines.h"
#include "render/meshes/MeshEdges.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/PenBorder.h"

namespace VYR::Graphics {

namespace {

constexpr double kRounded = 1.0 / (1 << 22); ///< what single precision leaves open

// Twice the signed area of the triangle, positive when c lies to the left of the way from a to b:
// (0,0), (1,0), (0,1) give 1. It is also the distance of c from that way times its length, which
// is why tolerances are multiplied by a length before they are compared with it.
double Turn(const double2& a, const double2& b, const double2& c) {
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

/// Where the polygon's first corner is the origin, and its normal the third axis.
Matrix4<double> ToPlane(const std::vector<double3>& polygon) {
    double3 normal;
    const double3& origin = polygon[0];
    // Takes the largest triangle of the fan around the first corner. The first three corners alone
    // may lie in a row and would then give no normal.
    for (std::size_t i = 2; i < polygon.size(); ++i)
        if (const double3 part = Cross(polygon[i - 1] - origin, polygon[i] - origin);
            Dot(part, part) > Dot(normal, normal))
            normal = part;
    // One that lies flat isn't turned: its edges stay upright and level to the last bit.
    double3 x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    const double size = Length(normal);
    if (size > 0 && std::hypot(normal.x, normal.y) > 1e-12 * size) {
        z = normal * (1 / size);
        // The helper axis is the one that is surely not close to z, so the cross product can't
        // come near zero before it is divided by its length.
        x = Cross(std::abs(z.x) < 0.5 ? x : y, z);
        x = x * (1 / Length(x));
        y = Cross(z, x);
    }
    Matrix4<double> matrix;
    for (int i = 0; i < 3; ++i) {
        matrix.m[i][0] = x[i];
        matrix.m[i][1] = y[i];
        matrix.m[i][2] = z[i];
    }
    // Points are rows that are multiplied from the left, so the shift stands in the last row. It
    // brings the first corner to 0, which keeps numbers in the plane small for polygons far from
    // the world's origin.
    matrix.m[3][0] = -Dot(origin, x);
    matrix.m[3][1] = -Dot(origin, y);
    matrix.m[3][2] = -Dot(origin, z);
    return matrix;
}

/// Leaves out corners that lie on the way of their neighbours: round boundaries have thousands of them.
std::vector<KV_Point_D> WithoutFlat(const std::vector<KV_Point_D>& corners, double tolerance) {
    // Keeps a fan of directions, seen from the last kept corner, that pass all corners since then
    // within the tolerance. With a tolerance of 0.01, a corner at (1,0) allows about -0.01 to
    // 0.01. The next at (2,0.01) lies at 0.005 and narrows this to 0 to 0.01, so (1,0) is left
    // out. Neighbouring corners must differ, else a length would be 0.
    std::vector<KV_Point_D> kept{corners[0]};
    double left = 0, right = 0, reach = 0; // the ways that pass all corners since the last one kept
    for (std::size_t i = 1; i < corners.size(); ++i) {
        // Runs at most twice for a corner. When it falls outside the fan, the corner before it is
        // kept, and this one opens a new fan from there.
        for (bool isNext = reach == 0;; isNext = true) {
            const KV_Point_D &from = kept.back(), &to = corners[i];
            const double length = std::hypot(to.x - from.x, to.y - from.y);
            const double spread = std::asin(std::min(tolerance / length, 1.0));
            double way = std::atan2(to.y - from.y, to.x - from.x);
            if (isNext) {
                left = way - spread, right = way + spread, reach = length;
                break;
            }
            // Angles jump by a full turn at the negative x axis. This moves the new one to within
            // half a turn of the fan's middle: beside a fan around 3.14, an angle of -3.14 becomes
            // about 3.14 as well.
            way += 2 * std::numbers::pi * std::round(((left + right) / 2 - way) / (2 * std::numbers::pi));
            // The length must not shrink either: a boundary that turns back on its own way would
            // otherwise lose the corner at its far end.
            if (way >= left && way <= right && length >= reach) {
                left = std::max(left, way - spread), right = std::min(right, way + spread), reach = length;
                break;
            }
            kept.push_back(corners[i - 1]);
        }
    }
    kept.push_back(corners.back());
    return kept;
}

} // namespace

PolygonClip::PolygonClip(const std::vector<double3>& polygon, bool invert) : mInvert(invert) {
    // Without three different corners there are no sides, and an object without sides leaves
    // meshes and areas as they are, whether it is inverted or not.
    if (polygon.size() < 3)
        return;
    mToPlane = ToPlane(polygon);
    mFromPlane = mToPlane.Inverse();
    std::vector<KV_Point_D> corners;
    const auto isLast = [&](const KV_Point_D& p) { return p.x == corners.back().x && p.y == corners.back().y; };
    for (const double3& point : polygon) {
        constexpr double kExact = 1.0 / (1ull << 48);
        // Grows with the distance of the polygon from the world's origin, since that is where its
        // digits are lost: a corner 1048576 units away, which is 2 to the 20th, gives 2 to the
        // -28th.
        mBlur = std::max(mBlur, kExact * Length(point));
        const double3 place = mToPlane.TransformPoint(point);
        if (const KV_Point_D p{place.x, place.y, 0}; corners.empty() || !isLast(p))
            corners.push_back(p);
    }
    // A polygon may repeat its first corner at the end. Loops are closed below in any case, so the
    // repeated one would only add a side without length.
    if (isLast(corners.front()))
        corners.pop_back();
    if (corners.size() < 3)
        return;
    double size = 0;
    for (const KV_Point_D& corner : corners)
        size = std::max(size, std::hypot(corner.x, corner.y));
    // Thinning counts only when an area can still be left. The tolerance then rises to what the
    // thinning may have moved, so that places on the old boundary still pass as lying on the new
    // one.
    if (std::vector<KV_Point_D> fewer = WithoutFlat(corners, kRounded * size);
        fewer.size() >= 3 && fewer.size() < corners.size()) {
        corners = std::move(fewer);
        mBlur = std::max(mBlur, kRounded * size);
    }
    const auto count = static_cast<std::uint32_t>(corners.size());
    KV_Contour_Set area(1, &count, corners.data(), false);
    if (const KV_Contour_Set simple = area->simplified())
        area = simple;
    const KV_Point_D* loop = area->points();
    for (int i = 0; i < area->loop_count(); loop += area->counts()[i++])
        for (std::uint32_t k = 0, before = area->counts()[i] - 1; k < area->counts()[i]; before = k++) {
            mSides.emplace_back(loop[before].x, loop[before].y);
            mSides.emplace_back(loop[k].x, loop[k].y);
        }
    AddTriangles(*area.get());
    // Heavy lines are cut right as long as the boundary is seen twelve times as large as half their width.
    const auto [left, right] = std::ranges::minmax(mSides, {}, &double2::x);
    const auto [low, high] = std::ranges::minmax(mSides, {}, &double2::y);
    // Half the pen width, in units of the plane, up to which heavy lines are cut right: a boundary
    // of 240 by 60 gives 20.
    mReach = std::max(right.x - left.x, high.y - low.y) / 12;
}

AutoPtr<PolygonClip> PolygonClip::Of(ClipPolyline<double>* boundary, bool invert) {
    struct Made {
        // Held along with the clip because entries are found by address: as long as it is here, no
        // new boundary can get the same address and be taken for this one.
        AutoPtr<ClipPolyline<double>> Boundary;
        AutoPtr<PolygonClip> Clip;
    };
    static std::mutex lock;
    static std::vector<Made> latest; // things with the same boundaries come in a row
    const std::lock_guard guard(lock);
    const auto known = std::ranges::find_if(
        latest, [&](const Made& made) { return made.Boundary.Get() == boundary && made.Clip->mInvert == invert; });
    if (known != latest.end())
        return known->Clip;
    constexpr std::size_t kMost = 16;
    // The one made first goes, even if it was used a moment ago. Clips that are still in use
    // elsewhere live on through their own references.
    if (latest.size() == kMost)
        latest.erase(latest.begin());
    latest.push_back({boundary, new PolygonClip(boundary->Points(), invert)});
    return latest.back().Clip;
}

/// The inside as triangles; for the outside, those between the polygon and the box around it, and what lies beyond.
void PolygonClip::AddTriangles(const KV_Contour_Set_Data& area) {
    std::vector<KV_Point_D> corners;
    std::vector<std::uint32_t> loops;
    if (mInvert) {
        double2 low = mSides[0], high = low;
        for (const double2& p : mSides) {
            low = {std::min(low.x, p.x), std::min(low.y, p.y)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y)};
        }
        // The margin keeps the box clear of the polygon, so the ring between them has some width
        // everywhere. A polygon of 100 by 50 gets 1 on each side.
        const double margin = 0.01 * std::max(high.x - low.x, high.y - low.y);
        low = {low.x - margin, low.y - margin};
        high = {high.x + margin, high.y + margin};
        loops.push_back(4);
        corners = {{low.x, low.y, 0}, {high.x, low.y, 0}, {high.x, high.y, 0}, {low.x, high.y, 0}};
        constexpr double far = std::numeric_limits<double>::infinity();
        const double2 ll = low, lr(high.x, low.y), ur = high, ul(low.x, high.y);
        // Four cells without an outer end: left and right of the box at full height, then below
        // and above it between these two. Each side is directed so that the cell lies to its left,
        // as with the triangles, and the bounds reach to infinity where a cell is open.
        mCells = {{{ll, ul}, {-far, -far}, {low.x, far}},
                  {{ur, lr}, {high.x, -far}, {far, far}},
                  {{lr, ll, ul, ll, lr, ur}, {low.x, -far}, {high.x, low.y}},
                  {{ul, ur, ul, ll, lr, ur}, {low.x, high.y}, {high.x, far}}};
    }
    loops.insert(loops.end(), area.counts(), area.counts() + area.loop_count());
    corners.insert(corners.end(), area.points(), area.points() + area.point_count());
    const KV_Contour_Set kept(static_cast<int>(loops.size()), loops.data(), corners.data(), false);
    kept->triangulate(
        [](const int*, const KV_Point_D* points, void* self) {
            double2 a(points[0].x, points[0].y), b(points[1].x, points[1].y), c(points[2].x, points[2].y);
            const double turn = Turn(a, b, c);
            if (turn == 0)
                return;
            // All cells must run counter-clockwise, because the tests take a place as inside when
            // it lies to the left of each side. Triangles without area are dropped above: they
            // would hold nothing but places on a line.
            if (turn < 0)
                std::swap(b, c);
            static_cast<PolygonClip*>(self)->mCells.push_back({{a, b, b, c, c, a},
                                                               {std::min({a.x, b.x, c.x}), std::min({a.y, b.y, c.y})},
                                                               {std::max({a.x, b.x, c.x}), std::max({a.y, b.y, c.y})}});
        },
        this);
    // Sorted by their lower ends, while Reach becomes the highest upper end so far. Upper ends of
    // 5, 3 and 8 give 5, 5 and 8. As it never falls, a binary search may skip the cells that end
    // below a triangle.
    std::sort(mCells.begin(), mCells.end(), [](const Cell& a, const Cell& b) { return a.Low.y < b.Low.y; });
    using Side = std::array<double, 4>;
    const auto side = [](const double2& a, const double2& b) {
        const Side way{a.x, a.y, b.x, b.y}, back{b.x, b.y, a.x, a.y};
        // Both directions of a side give the same key, so a cell's side finds the polygon's
        // whichever way it runs. The match is exact: only a side whose numbers come unchanged out
        // of the triangulation counts as border, others are seams between cells.
        return std::min(way, back);
    };
    std::vector<Side> border;
    for (std::size_t i = 0; i < mSides.size(); i += 2)
        border.push_back(side(mSides[i], mSides[i + 1]));
    std::ranges::sort(border);
    double reach = -std::numeric_limits<double>::infinity();
    for (Cell& cell : mCells) {
        cell.Reach = reach = std::max(reach, cell.High.y);
        for (std::size_t i = 0; i < cell.Sides.size(); i += 2)
            cell.IsBorder.push_back(std::ranges::binary_search(border, side(cell.Sides[i], cell.Sides[i + 1])));
    }
}

// It is enough to test the corners because a cell is convex. The tolerance is scaled by the length
// of the side, as the turn is.
bool PolygonClip::Cell::Holds(const std::array<double2, 3>& corners, double blur) const {
    for (std::size_t side = 0; side < Sides.size(); side += 2) {
        const double near = -blur * Length(Sides[side + 1] - Sides[side]);
        for (const double2& corner : corners)
            if (Turn(Sides[side], Sides[side + 1], corner) < near)
                return false;
    }
    return true;
}

bool PolygonClip::Inside(const double2& p) const {
    bool inside = false;
    for (std::size_t i = 0; i < mSides.size(); i += 2) {
        const double2 &a = mSides[i + 1], &b = mSides[i];
        // Counts the sides to the right of the place; an odd number means inside the polygon. A
        // side owns its lower end but not its upper one, so a corner shared by two sides isn't
        // counted twice on a way through. Level sides never pass the first test, which also keeps
        // the division away from 0.
        if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x)
            inside = !inside;
    }
    return inside != mInvert;
}

/// Where the straight way between two places enters and leaves the kept area, as shares of it in turn. They may lie
/// beyond its ends.
std::vector<double> PolygonClip::Crossings(const double2& from, const double2& to) const {
    std::vector<double> shares;
    const double2 way = to - from;
    const double length = way.x * way.x + way.y * way.y;
    if (length == 0)
        return Inside(from) ? std::vector<double>{0, 1} : shares;
    if (!std::isfinite(length))
        return shares;
    // With an end added at both infinities, the same crossings pair up to the outside. For a
    // square from 0 to 10, the way from (-5,5) to (15,5) crosses at 0.25 and 0.75: the inside is
    // 0.25 to 0.75, the outside is what lies before and after.
    if (mInvert)
        shares = {-std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
    // A corner on the way lies to the left of one that climbs: what Inside says of places on the border.
    const bool climbs = way.y > 0 || (way.y == 0 && way.x < 0);
    const double2 &low = climbs ? from : to, &high = climbs ? to : from;
    for (std::size_t i = 0; i < mSides.size(); i += 2) {
        const double2 &a = mSides[i], &b = mSides[i + 1];
        const double before = Turn(low, high, a), turn = Turn(low, high, b);
        // Zero counts as the left side for both ends, so a corner that lies exactly on the way
        // belongs to one side of it. Each closed loop is thus crossed an even number of times, and
        // the shares always form pairs.
        if ((turn >= 0) != (before >= 0)) {
            const double2 cut = a + (b - a) * (before / (before - turn)) - from;
            shares.push_back((cut.x * way.x + cut.y * way.y) / length);
        }
    }
    std::sort(shares.begin(), shares.end());
    return shares;
}

bool PolygonClip::IsInsideOrNear(const double2& p, double blur) const {
    const double2 aside[] = {{0, 0}, {blur, 0}, {-blur, 0}, {0, blur}, {0, -blur}};
    // Tries the place itself and four others around it, so one that rounding has pushed just
    // across the border is still kept.
    return std::ranges::any_of(aside, [&](const double2& way) { return Inside(p + way); });
}

/// The parts of a line that are kept, from 0 to 1. What lies on the border is, and lines that begin or end there aren't
/// cut, whatever rounding makes of them: `blur` tells how far it may move a place.
std::vector<double> PolygonClip::Kept(const double2& from, const double2& to, double blur) const {
    std::vector<double> shares = Crossings(from, to);
    const double2 way = to - from;
    const double length = std::hypot(way.x, way.y), near = blur / length;
    if (!(length > 0) || !std::isfinite(length))
        return shares;
    const auto isPassed = [&](const double2& corner) { return std::abs(Turn(from, to, corner)) <= blur * length; };
    // A corner this near means that the line may run along the border, where rounding decides what
    // is inside. The line is then also tried twice the blur to its left and right, and what either
    // of these keeps is added. Each trial returns whole pairs, so the list can still be read in
    // twos.
    if (std::ranges::any_of(mSides, isPassed))
        for (const double side : {-2 * near, 2 * near}) {
            const double2 aside(-way.y * side, way.x * side);
            std::ranges::copy(Crossings(from + aside, to + aside), std::back_inserter(shares));
        }
    std::vector<std::pair<double, double>> parts;
    // Each part grows by the blur at both ends. Parts that should touch then overlap and are
    // joined below, and ends on the border reach 0 or 1 and don't count as cut.
    for (std::size_t i = 0; i + 1 < shares.size(); i += 2)
        parts.emplace_back(shares[i] - near, shares[i + 1] + near);
    std::ranges::sort(parts);
    shares.clear();
    for (auto [first, last] : parts) {
        first = std::max(first, 0.0), last = std::min(last, 1.0);
        // For a length of 10 and a blur of 0.01, near is 0.001. A line that dips into the area for
        // 0.001 has grown to 0.003 here, which is not more than 0.004, so it is dropped. The limit
        // of a half lets very short lines survive.
        const double least = std::min(4 * near, 0.5); // else it only touches the border
        if (last - first <= least)
            continue;
        if (!shares.empty() && first <= shares.back())
            shares.back() = std::max(shares.back(), last);
        else
            shares.insert(shares.end(), {first, last});
    }
    return shares;
}

std::vector<double> PolygonClip::KeptOfThin(const double3& from, const double3& to) const {
    const double2 a(from.x, from.y), b(to.x, to.y);
    const double blur = mBlur + kRounded * std::max(Length(a), Length(b));
    // A line square to the plane falls on one place there and has no direction to cut along. It is
    // kept or dropped as a whole.
    if (a == b)
        return IsInsideOrNear(a, blur) ? std::vector<double>{0, 1} : std::vector<double>();
    return Kept(a, b, blur);
}

/// The parts of a heavy line from which its pen may reach the kept area, from 0 to 1.
std::vector<double> PolygonClip::KeptOfHeavy(const double2& from, const double2& to) const {
    const double2 way = to - from;
    const double length = std::hypot(way.x, way.y);
    if (!std::isfinite(length))
        return Crossings(from, to);
    // A dot: it is kept when it lies inside, or when the nearest place on some side is no farther
    // away than the reach of a pen.
    if (length == 0) {
        bool isKept = Inside(from);
        for (std::size_t i = 0; i < mSides.size() && !isKept; i += 2) {
            const double2 &a = mSides[i], side = mSides[i + 1] - a, away = from - a;
            const double size = side.x * side.x + side.y * side.y;
            const double at = size > 0 ? std::clamp((away.x * side.x + away.y * side.y) / size, 0.0, 1.0) : 0;
            isKept = Length(away - side * at) <= mReach;
        }
        return isKept ? std::vector<double>{0, 1} : std::vector<double>();
    }
    std::vector<std::pair<double, double>> parts;
    const std::vector<double> inside = Crossings(from, to);
    for (std::size_t i = 0; i + 1 < inside.size(); i += 2)
        parts.emplace_back(inside[i], inside[i + 1]);
    // The first is compared with turns, which are distances times the length; the second is a
    // share of the line. Both stand for the same distance.
    const double reach = mReach * length, beyond = mReach / length;
    for (std::size_t i = 0; i < mSides.size(); i += 2) {
        const double2 &a = mSides[i], &b = mSides[i + 1];
        const double first = Turn(from, to, a), last = Turn(from, to, b);
        if (std::min(first, last) > reach || std::max(first, last) < -reach)
            continue;
        // What of this side lies so near.
        const auto along = [&](double away) {
            const double share = first == last ? 0 : std::clamp((away - first) / (last - first), 0.0, 1.0);
            const double2 place = a + (b - a) * share - from;
            return (place.x * way.x + place.y * way.y) / (length * length);
        };
        // Takes the stretch of the side within reach of the line and adds the reach at both ends.
        // For a line from (0,0) to (100,0), a reach of 5 and an upright side through x = 50, this
        // gives 0.45 to 0.55.
        double start = along(-reach), end = along(reach);
        if (first == last)
            start = along(0), end = ((b - from).x * way.x + (b - from).y * way.y) / (length * length);
        parts.emplace_back(std::min(start, end) - beyond, std::max(start, end) + beyond);
    }
    std::ranges::sort(parts);
    std::vector<double> shares;
    double kept = 0;
    for (auto [first, last] : parts) {
        first = std::max(first, 0.0), last = std::min(last, 1.0);
        // Starts each part where the one before ended. Overlaps are so neither returned nor
        // counted twice, and parts that meet become one.
        first = std::max(first, shares.empty() ? 0 : shares.back());
        if (last <= first)
            continue;
        kept += last - first;
        if (!shares.empty() && first == shares.back())
            shares.back() = last;
        else
            shares.insert(shares.end(), {first, last});
    }
    // When at least half would be kept, the line stays whole. That is harmless, as the border that
    // goes with the mesh cuts the rest where it is seen.
    return kept < 0.5 ? shares : std::vector<double>{0, 1}; // rounding moves cut lines a little
}

std::vector<std::vector<PolygonClip::Corner>> PolygonClip::Parts(std::vector<Corner> area, std::size_t number) const {
    // To the left of the way between two places in the plane.
    const auto left = [&](const double2& from, const double2& to, const Corner& corner) {
        const double3& p = corner.Places[number];
        // The turn for a place that is divided by w, with its third part multiplied in. This part
        // must be above 0, so that the sign is that of the real turn, and the value changes evenly
        // along an edge, so that cuts can be found by shares.
        return (to.x - from.x) * (p.y - from.y * p.z) - (to.y - from.y) * (p.x - from.x * p.z);
    };
    const auto place = [&](const Corner& corner) {
        const double3& p = corner.Places[number];
        return double2(p.x / p.z, p.y / p.z);
    };
    if (area.empty() || mSides.empty())
        return {std::move(area)};
    SBox3 box;
    for (const Corner& corner : area)
        box.IncludePoint({place(corner).x, place(corner).y, 0});
    // The box of the real places in the plane decides first: an area away from the border is
    // returned whole or not at all, without a walk through the cells.
    if (const int whole = Compare(box, 0))
        return whole > 0 ? std::vector<std::vector<Corner>>{std::move(area)} : std::vector<std::vector<Corner>>();
    std::vector<std::vector<Corner>> parts;
    for (const Cell& cell : mCells) {
        if (box.mMin.x > cell.High.x || box.mMin.y > cell.High.y || box.mMax.x < cell.Low.x || box.mMax.y < cell.Low.y)
            continue;
        // Each cell starts from the whole area and cuts it by one side after the other. What is
        // left stays convex, and as the cells don't overlap, neither do the parts.
        std::vector<Corner> rest = area;
        for (std::size_t side = 0; side < cell.Sides.size() && !rest.empty(); side += 2) {
            std::vector<Corner> kept;
            for (std::size_t k = 0; k < rest.size(); ++k) {
                const Corner &a = rest[k], &b = rest[(k + 1) % rest.size()];
                const double ta = left(cell.Sides[side], cell.Sides[side + 1], a);
                const double tb = left(cell.Sides[side], cell.Sides[side + 1], b);
                if (ta >= 0)
                    kept.push_back(a);
                if ((ta > 0 && tb < 0) || (ta < 0 && tb > 0)) {
                    // With 3 on the left at one end and -1 at the other, the cut lies at 0.75.
                    // Places of all borders are mixed by the same share, so that the next border
                    // can cut these new corners too.
                    const double share = ta / (ta - tb);
                    Corner& cut = kept.emplace_back(a);
                    cut.Seen = a.Seen + (b.Seen - a.Seen) * share;
                    for (std::size_t i = 0; i < kMostBorders; ++i)
                        cut.Places[i] = a.Places[i] + (b.Places[i] - a.Places[i]) * share;
                }
            }
            rest = std::move(kept);
        }
        // An area of one or two corners may stay as small as it was, but larger ones need three
        // corners to cover anything.
        if (rest.size() >= std::min<std::size_t>(area.size(), 3))
            parts.push_back(std::move(rest));
    }
    return parts;
}

/// In single precision, of what lies in that box.
double PolygonClip::BlurOf(const float box[6], const Matrix4<double>& toPlane) const {
    double blur = 0;
    for (int axis = 0; box && axis < 3; ++axis)
        blur += std::max(std::abs(box[axis]), std::abs(box[axis + 3])) *
                std::max(std::abs(toPlane.m[axis][0]), std::abs(toPlane.m[axis][1]));
    return mBlur + kRounded * blur;
}

/// 1: the whole box is kept, -1: nothing of it, 0: the border runs through it.
int PolygonClip::Compare(const SBox3& box, double blur) const {
    if (!box.IsBounded())
        return 0;
    for (std::size_t i = 0; i < mSides.size(); i += 2) {
        // Does this side of the polygon touch the box?
        double from = 0, to = 1;
        const double2 &a = mSides[i], d = mSides[i + 1] - a;
        const double low[2] = {box.mMin.x - blur, box.mMin.y - blur}, high[2] = {box.mMax.x + blur, box.mMax.y + blur};
        // Narrows the stretch of the side that lies between the box's limits, first in x, then in
        // y. If some of it is left, the side touches the box. A side that runs level or upright
        // can't be divided by its way: it is either between the limits or ruled out by a start of
        // 2, beyond the end at 1.
        for (int axis = 0; axis < 2 && from <= to; ++axis) {
            if (d[axis] == 0) {
                if (a[axis] < low[axis] || a[axis] > high[axis])
                    from = 2;
                continue;
            }
            double t0 = (low[axis] - a[axis]) / d[axis], t1 = (high[axis] - a[axis]) / d[axis];
            if (t0 > t1)
                std::swap(t0, t1);
            from = std::max(from, t0);
            to = std::min(to, t1);
        }
        if (from <= to)
            return 0;
    }
    // No side comes near the box, so all of it lies on the same side of the border and one corner
    // can answer for it.
    return Inside({box.mMin.x, box.mMin.y}) ? 1 : -1;
}

/// Builds the vertices of the cut mesh: those at cuts lie between old ones.
struct PolygonClip::Cutter {
    struct Vertex {
        double2 Place;
        std::vector<std::uint32_t> Words;
    };
    const AVertexFormat& Format;
    const std::uint32_t* Data;
    const Matrix4<double>& ToPlane;
    std::vector<float> Out;

    // The index must be below the vertex count, as the words are copied without a test. The place
    // in the plane is worked out once here and kept beside the raw words.
    Vertex Read(std::uint32_t index) const {
        const std::uint32_t size = Format.VertexSize();
        Vertex vertex{
            {}, std::vector<std::uint32_t>(Data + std::size_t(index) * size, Data + std::size_t(index + 1) * size)};
        float xyz[3];
        std::memcpy(xyz, &vertex.Words[Format.Field(0)->Offset], sizeof xyz);
        const double3 place = ToPlane.TransformPoint({xyz[0], xyz[1], xyz[2]});
        vertex.Place = {place.x, place.y};
        return vertex;
    }
    Vertex Between(const Vertex& a, const Vertex& b, double t) const {
        // Starts as a copy of the nearer end, so fields that can't be mixed keep a value that
        // really occurred.
        Vertex vertex = t < 0.5 ? a : b;
        vertex.Place = a.Place + (b.Place - a.Place) * t;
        for (const VertexField& field : Format.Fields()) {
            if (field.Type == 4) {
                const std::uint32_t from = a.Words[field.Offset], to = b.Words[field.Offset];
                std::uint32_t& mixed = vertex.Words[field.Offset] = 0;
                // Mixes the four bytes one by one, since mixing the whole word would carry from
                // one into the next. Between 0 and 255, a share of 0.25 gives 63.75, rounded to
                // 64.
                for (int shift = 0; shift < 32; shift += 8)
                    mixed |=
                        static_cast<std::uint32_t>(std::lround(std::lerp(from >> shift & 255, to >> shift & 255, t)))
                        << shift;
            }
            for (std::uint32_t w = 0; field.Type <= 3 && field.Usage != 0x202 && w <= field.Type; ++w) {
                float from, to;
                std::memcpy(&from, &a.Words[field.Offset + w], 4);
                std::memcpy(&to, &b.Words[field.Offset + w], 4);
                const auto value = static_cast<float>(from + (to - from) * t);
                std::memcpy(&vertex.Words[field.Offset + w], &value, 4);
            }
        }
        return vertex;
    }
    /// Some OpenGL draws nothing of a mesh that has faces without area.
    bool HasArea(const Vertex& a, const Vertex& b, const Vertex& c) const {
        if (Format.Field(kStrokeUsage))
            return true; // the device spreads wide lines
        const auto place = [&](const Vertex& vertex) {
            float xyz[3];
            std::memcpy(xyz, &vertex.Words[Format.Field(0)->Offset], sizeof xyz);
            return double3(xyz[0], xyz[1], xyz[2]);
        };
        const double3 u = place(b) - place(a), v = place(c) - place(a), w = v - u;
        // Compares the area with the square of the longest side, so the answer doesn't depend on
        // the size of the model: with sides near 1, a height of 1e-8 counts as none.
        return Length(Cross(u, v)) > 1e-7 * std::max({Dot(u, u), Dot(v, v), Dot(w, w)});
    }
    void Write(const Vertex& vertex) {
        const std::size_t at = Out.size();
        Out.resize(at + vertex.Words.size());
        std::memcpy(&Out[at], vertex.Words.data(), vertex.Words.size() * 4);
    }
};

const UString* CutFrom::Key() {
    static const UString* const key = Intern(L"CutFrom");
    return key;
}
CutFrom* CutFrom::Of(IRenderGeom* geometry) {
    auto* mesh = dynamic_cast<SimpleMesh*>(geometry);
    return mesh ? static_cast<CutFrom*>(mesh->RefCountedAttachment(Key())) : nullptr;
}

/// What is left of each, for pieces of some of their primitives.
static std::vector<SimpleMesh::Item> ItemsOfPieces(const std::vector<SimpleMesh::Item>& whole,
                                                   const std::vector<std::uint32_t>& sources) {
    std::vector<SimpleMesh::Item> items;
    for (std::size_t i = 0; i < whole.size(); ++i) {
        // Needs the sources in rising order. For items that begin at 0, 10 and 20 and pieces of 3,
        // 4 and 22, the first item begins at piece 0, the second is left out and the third begins
        // at piece 2.
        const auto first = std::ranges::lower_bound(sources, whole[i].first);
        if (first == sources.end() || (i + 1 < whole.size() && *first >= whole[i + 1].first))
            continue;
        items.push_back(whole[i]);
        items.back().first = static_cast<std::uint32_t>(first - sources.begin());
    }
    return items;
}

/// The lines as they are, with this boundary to cut them where they are seen.
AutoPtr<SimpleMesh> PolygonClip::Bordered(SimpleMesh& mesh, const Matrix4<double>& world, AVirtualDevice* device,
                                          const LineStroke& pen) {
    AutoPtr<SimpleMesh> lines = CopyOfLines(mesh);
    AddBorder(mesh, world, *lines);
    if (mesh.PickedAs())
        lines->PickedAs(Cut(mesh.PickedAs(), world, device, &pen).Get());
    return lines;
}

void PolygonClip::AddBorder(const SimpleMesh& mesh, const Matrix4<double>& world, SimpleMesh& left) {
    std::vector<PenBorder> borders = mesh.Borders() ? *mesh.Borders() : std::vector<PenBorder>();
    // What is highlighted has been cut before, as a part of its node.
    const PenBorder border{this, world * mToPlane};
    if (std::ranges::none_of(borders, [&](const PenBorder& other) {
            return other.Clip.Get() == this && other.ToPlane == border.ToPlane;
        }))
        borders.push_back(border);
    // Sets a new list instead of adding to the old one, which the uncut mesh goes on using.
    left.Borders(std::make_shared<const std::vector<PenBorder>>(std::move(borders)));
}

AutoPtr<IRenderGeom> PolygonClip::Cut(IRenderGeom* geometry, const Matrix4<double>& world, AVirtualDevice* device,
                                      const LineStroke* pen) {
    const Matrix4<double> toPlane = world * mToPlane;
    auto* mesh = dynamic_cast<SimpleMesh*>(geometry);
    if (!mesh || mSides.empty())
        return geometry;
    auto* const wide = InterfaceOf<WideLines>(mesh);
    if (wide)
        pen = &wide->Pen();
    // Triangles have no pen. Lines that already carry as many borders as there is room for are cut
    // here as thin ones, since no further border can go with them.
    if (mesh->PrimitiveType() > int(kLineStrip) || (mesh->Borders() && mesh->Borders()->size() == kMostBorders))
        pen = nullptr;
    const double blur = BlurOf(mesh->ModelBox(), toPlane);
    if (mesh->ModelBox()) {
        SBox3 box(mesh->ModelBox());
        box.TransformAndRebox(toPlane);
        // For heavy lines the box grows by the reach of the pen. They pass as a whole, or vanish,
        // only when even their edges stay clear of the border.
        if (const int whole = Compare(box, pen ? std::max(blur, mReach) : blur))
            return whole > 0 ? geometry : nullptr;
        // The middles of all lines are kept and only their width may cross the border, so no
        // vertex has to change.
        if (pen && Compare(box, blur) > 0)
            return Bordered(*mesh, world, device, *pen).Get();
    }
    AVertexBuffer* vertices = mesh->VertexBuffer();
    AIndexBuffer* indices = mesh->IndexBuffer();
    const AVertexFormat* format = vertices ? vertices->VertexFormat() : nullptr;
    const VertexField* position = format ? format->Field(0) : nullptr;
    const MeshReader reader(vertices, indices);
    // Further streams hold what a device had to compute for its effects, and will for the cut mesh.
    if (!reader || !position || position->Type != 2)
        return geometry;
    Cutter cutter{*format, reader.Words(0), toPlane, {}};
    using Vertex = Cutter::Vertex;
    const std::uint32_t count = indices ? indices->IndexCount() : vertices->VertexCount();
    // An index beyond the vertices reads the last one instead of foreign memory. The loops for
    // points and lines leave such primitives out by the index itself.
    const auto vertex = [&](std::uint32_t element) {
        return cutter.Read(std::min(reader.Vertex(element), vertices->VertexCount() - 1));
    };

    std::vector<std::uint32_t> sources; // of each piece
    std::vector<std::uint8_t> cutEnds;  // of lines
    std::uint32_t type = kPointList;
    const int source = mesh->PrimitiveType();
    const VertexField* const penField = pen && !pen->Widths().empty() ? format->Field(kPenUsage) : nullptr;
    // Without widths of their own, all lines of a pen are heavy. With them, the first vertex names
    // its pen by a number stored as a float, and one without reach is cut as a thin line.
    const auto isHeavy = [&](const Vertex& first) {
        return pen && (!penField ||
                       pen->Reach(static_cast<std::uint32_t>(std::bit_cast<float>(first.Words[penField->Offset]))) > 0);
    };
    // Holds four entries for each segment: the vertex before it, its two ends and the vertex after
    // it. Pens need the outer two for the joints.
    const AIndexBuffer* const neighbours = wide && source != int(kPointList) ? wide->Neighbours() : nullptr;
    // Has to come before the first vertex is read, because the limit there is the count less 1,
    // which would wrap around at 0.
    if (vertices->VertexCount() == 0)
        return geometry;
    if (source == int(kPointList)) {
        for (std::uint32_t i = 0; i < count; ++i)
            if (const Vertex point = vertex(i);
                reader.Vertex(i) < vertices->VertexCount() &&
                (isHeavy(point) ? !KeptOfHeavy(point.Place, point.Place).empty() : IsInsideOrNear(point.Place, blur))) {
                cutter.Write(point);
                sources.push_back(reader.Vertex(i));
            }
    } else if (source <= int(kLineStrip)) {
        type = kLineList;
        const std::uint32_t step = source == int(kLineList) ? 2 : 1;
        // A strip steps by one element and a list by two, so i / step is the number of the segment
        // in both. The result is a list, since cuts break strips.
        for (std::uint32_t i = 0; i + 1 < count; i += step) {
            if (std::max(reader.Vertex(i), reader.Vertex(i + 1)) >= vertices->VertexCount())
                continue;
            if (neighbours && neighbours->At(i / step * 4 + 1) >= vertices->VertexCount())
                continue; // a row that goes on leaves out what has no length
            const Vertex a = vertex(i), b = vertex(i + 1);
            const std::vector<double> kept = isHeavy(a) ? KeptOfHeavy(a.Place, b.Place) : Kept(a.Place, b.Place, blur);
            for (std::size_t k = 0; k + 1 < kept.size(); k += 2) {
                const double from = kept[k], to = kept[k + 1];
                // Wide lines seem to go on where they are cut, and so end straight.
                if (neighbours)
                    cutter.Write(from > 0 ? a : cutter.Read(neighbours->At(i / step * 4)));
                cutter.Write(cutter.Between(a, b, from));
                cutter.Write(cutter.Between(a, b, to));
                if (neighbours)
                    cutter.Write(to < 1 ? b : cutter.Read(neighbours->At(i / step * 4 + 3)));
                sources.push_back(i / step);
                // Goes along with the sources, one entry for each piece: 1 for a cut start, 2 for
                // a cut end, 3 for both.
                cutEnds.push_back(static_cast<std::uint8_t>((from > 0 ? 1 : 0) | (to < 1 ? 2 : 0)));
            }
        }
    } else {
        type = kTriangleList;
        const bool strip = source == int(kTriangleStrip);
        for (std::uint32_t i = 0; i + 2 < count; i += strip ? 1 : 3) {
            // Every second triangle of a strip runs the other way round. Exchanging its last two
            // corners keeps all front sides in front in the list that is written.
            const bool odd = strip && i % 2;
            const Vertex corners[3] = {vertex(i), vertex(i + (odd ? 2 : 1)), vertex(i + (odd ? 1 : 2))};
            const double2 &p0 = corners[0].Place, &p1 = corners[1].Place, &p2 = corners[2].Place;
            const double2 low(std::min({p0.x, p1.x, p2.x}) - blur, std::min({p0.y, p1.y, p2.y}) - blur),
                high(std::max({p0.x, p1.x, p2.x}) + blur, std::max({p0.y, p1.y, p2.y}) + blur);
            // Cells before the first end below the triangle, and from the last on they begin above
            // it. Those between may still miss it, as Reach is the highest end so far, so each is
            // tested again by its own box.
            const auto first = std::partition_point(mCells.begin(), mCells.end(),
                                                    [&](const Cell& cell) { return cell.Reach < low.y; });
            // What lies in one cell isn't cut, nor what a boundary of the same kind has left.
            const auto last = std::find_if(first, mCells.end(), [&](const Cell& cell) { return cell.Low.y > high.y; });
            if (std::any_of(first, last, [&](const Cell& cell) { return cell.Holds({p0, p1, p2}, 2 * blur); })) {
                if (cutter.HasArea(corners[0], corners[1], corners[2])) {
                    for (const Vertex& corner : corners)
                        cutter.Write(corner);
                    sources.push_back(strip ? i : i / 3);
                }
                continue;
            }
            for (auto cell = first; cell != last; ++cell) {
                if (low.x > cell->High.x || low.y > cell->High.y || high.x < cell->Low.x)
                    continue;
                std::vector<Vertex> left(corners, corners + 3);
                for (std::size_t side = 0; side < cell->Sides.size() && !left.empty(); side += 2) {
                    const double2 &from = cell->Sides[side], &to = cell->Sides[side + 1];
                    // Upright faces may stand on the border. What touches a side between two cells is in one of them.
                    const double near = cell->IsBorder[side / 2] ? blur * Length(to - from) : 0;
                    std::vector<Vertex> kept;
                    for (std::size_t k = 0; k < left.size(); ++k) {
                        const Vertex &a = left[k], &b = left[(k + 1) % left.size()];
                        const double ta = Turn(from, to, a.Place) + near, tb = Turn(from, to, b.Place) + near;
                        if (ta >= 0)
                            kept.push_back(a);
                        // Both values include the tolerance, so the new corner lies on the shifted
                        // border, and the division is by a number that can't be 0, as the signs
                        // differ.
                        if ((ta > 0 && tb < 0) || (ta < 0 && tb > 0))
                            kept.push_back(cutter.Between(a, b, ta / (ta - tb)));
                    }
                    left = std::move(kept);
                }
                // A convex rest is a fan around its first corner. Each of three sides can add one
                // corner to a triangle, so a cell leaves at most six corners, which make four
                // triangles, all with the same source.
                for (std::size_t k = 2; k < left.size(); ++k) {
                    if (!cutter.HasArea(left[0], left[k - 1], left[k]))
                        continue;
                    for (const Vertex* corner : {&left[0], &left[k - 1], &left[k]})
                        cutter.Write(*corner);
                    sources.push_back(strip ? i : i / 3);
                }
            }
        }
    }
    // Null means that nothing is left, just as when the box lies outside.
    if (cutter.Out.empty())
        return nullptr;
    VertexBufferBuilder builder(0, vertices->VertexFormat());
    builder.AddFloats(cutter.Out.data(), static_cast<std::uint32_t>(cutter.Out.size()));
    AutoPtr<AVertexBuffer> buffer = builder.ToVertexBuffer(device);
    if (!buffer)
        return nullptr;
    // The pieces are written out one by one and need no indices. They keep the box of the whole
    // mesh, which is larger than needed but still holds them.
    AutoPtr<SimpleMesh> left =
        new SimpleMesh(type | (mesh->TypeWord() & kNeverCoarser), buffer.Get(), nullptr, mesh->ModelBox());
    if (neighbours) {
        std::vector<std::uint32_t> all(buffer->VertexCount()), own;
        std::iota(all.begin(), all.end(), 0u);
        // Of the four vertices written for a piece, the middle two are its own. Two pieces have 0
        // to 7 in all and draw 1, 2, 5 and 6.
        std::ranges::copy_if(all, std::back_inserter(own), [](std::uint32_t i) { return i % 4 == 1 || i % 4 == 2; });
        const auto toBuffer = [](const std::vector<std::uint32_t>& list) {
            return AutoPtr<AIndexBuffer>(
                new AIndexBuffer(static_cast<std::uint32_t>(list.size()), false, list.data(), 0, 3, 2));
        };
        left->IndexBuffer(toBuffer(own).Get());
        left = new WideLines(*left, wide->Pen(), toBuffer(all).Get());
    } else if (wide) {
        left = new WideLines(*left, wide->Pen());
    }
    // Copies the sources before the loop below changes them: items are counted in the primitives
    // of this mesh. They are worked out only when asked for, so the whole mesh is held until then.
    if (mesh->HasItems())
        left->Items([whole = AutoPtr<SimpleMesh>(mesh), sources] { return ItemsOfPieces(whole->Items(), sources); });
    // A mesh that was cut before names the primitives of its first original here, so after several
    // cuts a piece still leads back to that.
    for (std::uint32_t& piece : sources)
        piece = mesh->Original(piece);
    left->PiecesOf(std::move(sources), std::move(cutEnds));
    left->PlanesOfParts(mesh->PlanesOfParts());
    left->IsOneShape(mesh->IsOneShape());
    EdgeTriangles::Share(*mesh, *left);
    if (mesh->EdgeBox())
        left->EdgeBox(mesh->EdgeBox());
    left->Borders(mesh->Borders());
    // Comes after the borders of the mesh are handed over, because it replaces the list by one
    // that has this border as well.
    if (pen)
        AddBorder(*mesh, world, *left);
    // What stands in for the mesh when it is picked is cut by the same boundary and pen, so that
    // parts which are gone can't be hit.
    if (mesh->PickedAs())
        left->PickedAs(Cut(mesh->PickedAs(), world, device, pen).Get());
    if (type == kTriangleList)
        left->SetRefCountedAttachment(CutFrom::Key(), AutoPtr<CutFrom>(new CutFrom{mesh, this, world}).Get());
    return left.Get();
}

} // namespace VYR::Graphics
