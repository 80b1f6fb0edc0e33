#include "metafile/WmfFaces.h"

#include <algorithm>
#include <cmath>

namespace {

using Place = WmfFaces::Place;
using Polygon = WmfFaces::Polygon;

/// Faces that meet leave no gap between them, and what lies on a slanting one keeps clear of it; in pixels.
constexpr double kReach = 0.02, kClearance = 0.25;
/// Less than that is left by rounding.
constexpr double kLeastLength = 1, kLeastArea = 0.05;

double areaOf(const Polygon& polygon) {
    double area = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Place &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        area += a.x * b.y - b.x * a.y;
    }
    return std::abs(area) / 2;
}

/// What lies above 0 and below.
template <typename Side>
std::pair<Polygon, Polygon> split(const Polygon& polygon, const Side& side) {
    std::pair<Polygon, Polygon> parts;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Place &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const double from = side(a), to = side(b);
        (from > 0 ? parts.first : parts.second).push_back(a);
        if ((from > 0) != (to > 0)) {
            const Place between = a + (b - a) * (from / (from - to));
            parts.first.push_back(between);
            parts.second.push_back(between);
        }
    }
    return parts;
}

} // namespace

void WmfFaces::add(const Place& a, const Place& b, const Place& c, uint32_t colour, uint32_t order) {
    const double area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
    Face face;
    std::tie(face.left, face.right) = std::minmax({a.x, b.x, c.x});
    std::tie(face.top, face.bottom) = std::minmax({a.y, b.y, c.y});
    if (!(std::abs(area) > 1e-6) || face.right < 0 || face.bottom < 0 || face.left > m_width || face.top > m_height)
        return;
    const Place* corners[] = {&a, &b, &c};
    for (size_t i = 0; i < 3; ++i) {
        const Place &from = *corners[i], &to = *corners[(i + 1) % 3];
        const double scale = (area > 0 ? 1 : -1) / std::hypot(to.x - from.x, to.y - from.y);
        const double x = (from.y - to.y) * scale, y = (to.x - from.x) * scale;
        face.sides[i] = {x, y, 0, kReach - x * from.x - y * from.y};
    }
    const double x = ((b.z - a.z) * (c.y - a.y) - (c.z - a.z) * (b.y - a.y)) / area;
    const double y = ((c.z - a.z) * (b.x - a.x) - (b.z - a.z) * (c.x - a.x)) / area;
    face.room = kClearance * (std::abs(x) + std::abs(y));
    face.sides[3] = {-x, -y, 1, x * a.x + y * a.y - a.z - face.room};
    face.nearest = std::min({a.z, b.z, c.z});
    m_nearest = std::min(m_nearest, face.nearest);
    m_farthest = std::max({m_farthest, a.z, b.z, c.z});
    if (order > 0)
        face.nearest -= 3 * face.room;
    face.colour = colour;
    face.order = order;
    m_faces.push_back(face);
}

void WmfFaces::sortIntoCells() {
    const double same = (m_farthest - m_nearest) * 1e-6;
    for (Face& face : m_faces) {
        face.sides[3].w -= same;
        face.room += same;
    }
    m_across = int(std::clamp(std::sqrt(double(m_faces.size())), 1.0, 256.0));
    m_cells.resize(size_t(m_across) * size_t(m_across));
    for (uint32_t i = 0; i < m_faces.size(); ++i) {
        const Face& face = m_faces[i];
        const Cells cells = cellsOf(face.left, face.top, face.right, face.bottom);
        for (int y = cells.top; y <= cells.bottom; ++y)
            for (int x = cells.left; x <= cells.right; ++x)
                m_cells[size_t(y * m_across + x)].push_back(i);
    }
    m_asked.resize(m_faces.size());
}

WmfFaces::Cells WmfFaces::cellsOf(double left, double top, double right, double bottom) const {
    if (!(right >= 0 && bottom >= 0 && left <= m_width && top <= m_height))
        return {0, 0, -1, -1};
    const auto cell = [&](double at, double size) { return int(std::clamp(at / size, 0.0, 0.9999) * m_across); };
    return {cell(left, m_width), cell(top, m_height), cell(right, m_width), cell(bottom, m_height)};
}

template <typename F>
void WmfFaces::forEachBefore(const Place* places, size_t count, F f) const {
    if (m_faces.empty())
        return;
    Place low = places[0], high = places[0];
    for (size_t i = 1; i < count; ++i)
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], places[i][axis]);
            high[axis] = std::max(high[axis], places[i][axis]);
        }
    if (high.z <= m_nearest)
        return;
    ++m_question;
    const Cells cells = cellsOf(low.x, low.y, high.x, high.y);
    for (int row = cells.top; row <= cells.bottom; ++row) {
        int first = cells.left, last = cells.right;
        if (count == 2 && places[0].y != places[1].y && cells.top != cells.bottom) {
            // Only the cells along the line.
            const double step = (places[1].x - places[0].x) / (places[1].y - places[0].y);
            const auto at = [&](int line) {
                return places[0].x + (std::clamp(line * m_height / m_across, low.y, high.y) - places[0].y) * step;
            };
            const auto [left, right] = std::minmax({at(row), at(row + 1)});
            const Cells part = cellsOf(left - 1, 0, right + 1, 0);
            first = std::max(first, part.left);
            last = std::min(last, part.right);
        }
        for (int column = first; column <= last; ++column)
            for (const uint32_t i : m_cells[size_t(row * m_across + column)])
                if (const Face& face = m_faces[i]; std::exchange(m_asked[i], m_question) != m_question &&
                                                   face.nearest < high.z && face.left <= high.x &&
                                                   face.right >= low.x && face.top <= high.y && face.bottom >= low.y)
                    f(face);
    }
}

WmfFaces::Sides WmfFaces::Face::sidesFor(uint32_t drawn) const {
    Sides own = sides;
    if (drawn > 0 && drawn < order)
        own[3].w += 3 * room;
    return own;
}

std::vector<std::pair<double, double>> WmfFaces::seenOf(const Place& from, const Place& to, uint32_t order) const {
    using Parts = std::vector<std::pair<double, double>>;
    const auto hide = [](const Sides& sides, const Place& a, const Place& b, Parts& hidden) {
        double start = 0, end = 1;
        for (const Side& side : sides) {
            const double first = side(a), last = side(b);
            if (first <= 0 && last <= 0)
                return;
            if (first <= 0)
                start = std::max(start, first / (first - last));
            else if (last <= 0)
                end = std::min(end, first / (first - last));
        }
        if (start < end)
            hidden.emplace_back(start, end);
    };
    // An area covers a line that was drawn before it, but not its own outline: both borders of the line must lie in it.
    Parts hidden, leftHidden, rightHidden, seen;
    const double length = std::hypot(to.x - from.x, to.y - from.y);
    const Place aside =
        length > 0 ? Place((from.y - to.y) / length, (to.x - from.x) / length, 0) * kClearance : Place();
    const Place ends[] = {from, to};
    forEachBefore(ends, 2, [&](const Face& face) {
        hide(face.sides, from, to, hidden);
        if (order > 0 && order < face.order) {
            const Sides sides = face.sidesFor(order);
            hide(sides, from + aside, to + aside, leftHidden);
            hide(sides, from - aside, to - aside, rightHidden);
        }
    });
    std::ranges::sort(leftHidden);
    std::ranges::sort(rightHidden);
    for (const auto& [start, end] : leftHidden)
        for (const auto& [otherStart, otherEnd] : rightHidden)
            if (otherStart >= end)
                break;
            else if (otherEnd > start)
                hidden.emplace_back(std::max(start, otherStart), std::min(end, otherEnd));
    if (hidden.empty())
        return {{0, 1}};
    std::ranges::sort(hidden);
    hidden.emplace_back(1, 1);
    const double least = kLeastLength / std::max(length, kLeastLength);
    double done = 0;
    for (const auto& [start, end] : hidden) {
        if (start - done >= least)
            seen.emplace_back(done, start);
        done = std::max(done, end);
    }
    return seen;
}

bool WmfFaces::cutAway(const Sides& sides, std::vector<Polygon>& polygons) {
    bool isCut = false;
    for (size_t i = polygons.size(); i-- > 0;) {
        const auto isOutside = [&](const Side& side) {
            return std::ranges::all_of(polygons[i], [&](const Place& place) { return side(place) <= 0; });
        };
        if (std::ranges::any_of(sides, isOutside))
            continue;
        Polygon rest = polygons[i];
        std::vector<Polygon> around;
        for (const Side& side : sides) {
            auto [inside, outside] = split(rest, side);
            if (areaOf(outside) > kLeastArea)
                around.push_back(std::move(outside));
            rest = std::move(inside);
        }
        if (areaOf(rest) <= std::min(kLeastArea, areaOf(polygons[i]) / 2)) // letters have smaller pieces
            continue;
        isCut = true;
        std::swap(polygons[i], polygons.back());
        polygons.pop_back();
        std::ranges::move(around, std::back_inserter(polygons));
    }
    return isCut;
}

WmfFaces::Seen WmfFaces::seenOf(Polygon polygon, uint32_t colour, uint32_t order) const {
    if (polygon.size() < 3)
        return {};
    Seen seen{{polygon}};
    std::vector<const Face*> alike;
    forEachBefore(polygon.data(), polygon.size(), [&](const Face& face) {
        if (colour != kUnpainted && face.colour == colour)
            alike.push_back(&face);
        else
            cutAway(face.sidesFor(order), seen.polygons);
    });
    std::vector<Polygon> left = alike.empty() ? std::vector<Polygon>() : seen.polygons;
    for (const Face* face : alike)
        if (!left.empty())
            seen.isCovered |= cutAway(face->sidesFor(order), left);
    if (seen.isCovered && left.empty())
        return {};
    return seen;
}

bool WmfFaces::hides(const Place& place, uint32_t order) const {
    bool isHidden = false;
    forEachBefore(&place, 1, [&](const Face& face) {
        isHidden =
            isHidden || std::ranges::all_of(face.sidesFor(order), [&](const Side& side) { return side(place) > 0; });
    });
    return isHidden;
}
