/*
 * Turns triangles, rectangles and polygons into linear functions that are above 0 on the inner
 * side, ready for the clipping templates of the header. Edges have a z of 0 and look at the page
 * alone, while the plane that findBehind puts last compares depths too.
 */
#include "metafile/WmfShapes.h"

namespace wmfShapes {

std::array<Place, 4> Rect::corners() const {
    return {Place(left, top, 0), Place(right, top, 0), Place(right, bottom, 0), Place(left, bottom, 0)};
}
Rect Rect::quarter(uint32_t i) const {
    // Bit 0 of i picks the right half, bit 1 the lower one: 0 is upper left, 3 lower right.
    const double x = (left + right) / 2, y = (top + bottom) / 2;
    return {i % 2 ? x : left, i / 2 ? y : top, i % 2 ? right : x, i / 2 ? bottom : y};
}
Sides Rect::sides() const {
    return {
        {{1, 0, 0, kReach - left}, {-1, 0, 0, kReach + right}, {0, 1, 0, kReach - top}, {0, -1, 0, kReach + bottom}}};
}

bool findBehind(const std::array<Place, 3>& corners, Behind& behind) {
    const auto& [a, b, c] = corners;
    if (!isSeen(a, b, c))
        return false;
    const double area = turnOf(a, b, c);
    for (size_t i = 0; i < 3; ++i) {
        const Place &from = corners[i], &to = corners[(i + 1) % 3];
        // The sign makes the inside positive whichever way the corners turn, and the length makes
        // the value a distance in pixels. isSeen has ruled out a length of 0.
        const double scale = (area > 0 ? 1 : -1) / std::hypot(to.x - from.x, to.y - from.y);
        const double x = (from.y - to.y) * scale, y = (to.x - from.x) * scale;
        behind.sides[i] = {x, y, 0, kReach - x * from.x - y * from.y};
    }
    const double x = ((b.z - a.z) * (c.y - a.y) - (c.z - a.z) * (b.y - a.y)) / area;
    const double y = ((c.z - a.z) * (b.x - a.x) - (b.z - a.z) * (c.x - a.x)) / area;
    behind.room = kClearance * (std::abs(x) + std::abs(y));
    // The value is the depth beyond the plane less the room: a slope of 2 to the right and 0 down
    // asks for 0.25 * 2 = 0.5.
    behind.sides[3] = {-x, -y, 1, x * a.x + y * a.y - a.z - behind.room};
    return true;
}

// Needs at least one place, as the first is read before the loop.
Box boxOf(const Place* places, size_t count) {
    Box box{places[0], places[0]};
    for (size_t i = 1; i < count; ++i)
        for (int axis = 0; axis < 3; ++axis) {
            box.low[axis] = std::min(box.low[axis], places[i][axis]);
            box.high[axis] = std::max(box.high[axis], places[i][axis]);
        }
    return box;
}

std::vector<Side> sidesOf(const Polygon& polygon) {
    double area = 0;
    for (size_t i = 2; i < polygon.size(); ++i) {
        const Place a = polygon[i - 1] - polygon[0], b = polygon[i] - polygon[0];
        area += a.x * b.y - a.y * b.x;
    }
    std::vector<Side> sides;
    for (size_t i = 0; i < polygon.size() && std::abs(area) > 1e-6; ++i) {
        const Place &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const double x = area > 0 ? a.y - b.y : b.y - a.y, y = area > 0 ? b.x - a.x : a.x - b.x;
        // A point that repeats the one before gives no side: its value would be 0 everywhere, and
        // nothing would lie within.
        if (x != 0 || y != 0)
            sides.push_back({x, y, 0, -x * a.x - y * a.y});
    }
    return sides;
}

} // namespace wmfShapes
