#include "metafile/WmfFaces.h"

#include "metafile/joinStretches.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <functional>
#include <numeric>
#include <span>
#include <tuple>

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

/// How much of it lies above 0 for all sides.
template <typename Sides>
double areaWithin(const Sides& sides, const Polygon& polygon) {
    thread_local Polygon inside, rest; // asked millions of times
    rest = polygon;
    for (const auto& side : sides) {
        inside.clear();
        for (size_t i = 0; i < rest.size(); ++i) {
            const Place &a = rest[i], &b = rest[(i + 1) % rest.size()];
            const double from = side(a), to = side(b);
            if (from > 0)
                inside.push_back(a);
            if ((from > 0) != (to > 0))
                inside.push_back(a + (b - a) * (from / (from - to)));
        }
        std::swap(inside, rest);
    }
    return areaOf(rest);
}

/// How much deeper it lies for each step to the right and down; the third is 0 where that can't be told.
Place slopeOf(const Polygon& polygon) {
    Place normal;
    for (size_t i = 2; i < polygon.size(); ++i) {
        const Place a = polygon[i - 1] - polygon[0], b = polygon[i] - polygon[0];
        normal = normal + Place(a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x);
    }
    return std::abs(normal.z) > 1e-6 ? Place(-normal.x / normal.z, -normal.y / normal.z, 1) : Place();
}

/// Whether something between those sides may lie in a cell.
template <typename Sides>
bool touches(const Sides& sides, const std::array<Place, 4>& corners) {
    return std::ranges::none_of(sides, [&](const auto& side) {
        return side.z == 0 && std::ranges::all_of(corners, [&](const Place& corner) { return side(corner) <= 0; });
    });
}

template <typename Sides>
bool coversAll(const Sides& sides, const std::array<Place, 4>& corners) {
    return std::ranges::all_of(corners, [&](const Place& corner) {
        return sides[0](corner) > 0 && sides[1](corner) > 0 && sides[2](corner) > 0;
    });
}

/// Whether all of it lies below 0 for one of them.
template <typename Sides>
bool isOutside(const Sides& sides, const Polygon& polygon) {
    return std::ranges::any_of(sides, [&](const auto& side) {
        return std::ranges::all_of(polygon, [&](const Place& place) { return side(place) <= 0; });
    });
}

/// The part of a line that is above 0 for all sides, from 0 to 1; empty when it ends before it starts.
template <typename Sides>
std::pair<double, double> partWithin(const Sides& sides, const Place& a, const Place& b) {
    double start = 0, end = 1;
    for (const auto& side : sides) {
        const double first = side(a), last = side(b);
        if (first <= 0 && last <= 0)
            return {1, 0};
        if (first <= 0)
            start = std::max(start, first / (first - last));
        else if (last <= 0)
            end = std::min(end, first / (first - last));
    }
    return {start, end};
}

/// Faces in a cell that isn't divided for them alone, and in one that is as small as they come.
constexpr size_t kFew = 16, kMany = 1024;
/// Across one of those, each way.
constexpr int kPoints = 8;

} // namespace

void WmfFaces::add(const Place& a, const Place& b, const Place& c, uint32_t colour, uint64_t order) {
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
    std::tie(face.nearest, face.farthest) = std::minmax({a.z, b.z, c.z});
    m_nearest = std::min(m_nearest, face.nearest);
    m_farthest = std::max(m_farthest, face.farthest);
    if (order > 0)
        face.nearest -= 3 * face.room;
    face.colour = colour;
    face.order = order;
    m_faces.push_back(face);
}

void WmfFaces::sortIntoCells() {
    if (m_faces.empty())
        return;
    constexpr double kFinest = 8; // pixels
    constexpr int kDeepest = 9;
    m_deepest = std::clamp(int(std::ceil(std::log2(std::max(m_width, m_height) / kFinest))), 0, kDeepest);
    constexpr double kLeastSame = 1.0 / (1 << 26); // of all depths: plans have one
    m_same = std::max((m_farthest - m_nearest) * 1e-6, kLeastSame);
    // Those that may cover a cell come first, and the nearest of them: they hide most of what follows.
    struct Large {
        float depth;
        uint64_t before;
        uint32_t face;
        auto operator<=>(const Large&) const = default;
    };
    std::vector<Large> large;
    const auto isLarge = [&](const Face& face) {
        return std::ldexp(face.right - face.left, m_deepest) > m_width &&
               std::ldexp(face.bottom - face.top, m_deepest) > m_height;
    };
    for (uint32_t i = 0; i < m_faces.size(); ++i) {
        Face& face = m_faces[i];
        face.sides[3].w -= m_same;
        face.room += m_same;
        if (face.order > 0)
            face.nearest -= 3 * m_same;
        if (isLarge(face))
            large.push_back({float(face.nearest + face.farthest), ~face.order, i});
    }
    std::ranges::sort(large, std::less());
    m_cells.resize(1);
    const Rect page{0, 0, m_width, m_height};
    const auto add = [&](uint32_t face) {
        constexpr int64_t kUsual = 40, kMany = 20'000'000, kFewMore = kMany / 8;
        m_coarse = m_deepest - int(std::clamp<int64_t>((m_visits - kMany) / kFewMore, 0, m_deepest));
        insert(face, 0, page, 0);
        m_visits = std::max<int64_t>(m_visits - kUsual, 0);
    };
    for (const Large& next : large)
        add(next.face);
    for (uint32_t i = 0; i < m_faces.size(); ++i)
        if (!isLarge(m_faces[i]))
            add(i);
    settleAll(0, page);
    m_asked.resize(m_faces.size());
}

void WmfFaces::insert(uint32_t index, uint32_t number, const Rect& rect, int level) {
    const Face& face = m_faces[index];
    ++m_visits;
    const std::array<Place, 4> corners = rect.corners();
    if (!rect.meets({{face.left, face.top, 0}, {face.right, face.bottom, 0}}) || !touches(face.sides, corners))
        return;
    const Depths depths = depthsIn(face, corners);
    Cell& cell = m_cells[number];
    if (depths.nearest > cell.hiddenFrom || (cell.cover != kNone && replaces(m_faces[cell.cover], face, corners)))
        return;
    if (depths.farthest < cell.hiddenFrom && coversAll(face.sides, corners)) {
        cell.cover = index;
        cell.hiddenFrom = depths.farthest;
    }
    if (level == m_coarse && level < m_deepest && cell.quarters != 0 && cell.depths.empty())
        lookAt(cell, rect);
    if ((level == m_coarse || level == m_deepest) && !cell.depths.empty() && !putBefore(cell.depths, face, rect))
        return;
    if (cell.quarters == 0) {
        const auto below = [](double value) { return std::nextafter(float(value), -HUGE_VALF); };
        cell.faces.reserve(kFew + 1);
        cell.faces.push_back({below(depths.nearest), below(face.left), below(face.top), -below(-face.right),
                              -below(-face.bottom), index});
        if (level == m_deepest && cell.faces.size() == kMany)
            settle(cell, rect);
        if (level == m_deepest || cell.faces.size() <= kFew)
            return;
        const std::vector<Entry> faces = std::exchange(cell.faces, {});
        cell.quarters = uint32_t(m_cells.size());
        m_cells.resize(m_cells.size() + 4); // moves them
        for (const Entry& entry : faces)
            for (uint32_t i = 0; i < 4; ++i)
                insert(entry.face, m_cells[number].quarters + i, rect.quarter(i), level + 1);
    } else {
        for (uint32_t i = 0, first = cell.quarters; i < 4; ++i)
            insert(index, first + i, rect.quarter(i), level + 1);
    }
    hideBehindQuarters(m_cells[number]);
}

WmfFaces::Depths WmfFaces::depthsIn(const Face& face, const std::array<Place, 4>& corners) const {
    Depths depths{kNowhere, -kNowhere};
    for (const Place& corner : corners) {
        const double depth = -face.sides[3](corner);
        depths = {std::min(depths.nearest, depth), std::max(depths.farthest, depth)};
    }
    return {std::max(face.nearest, depths.nearest - (face.order > 0 ? 3 * face.room : 0)),
            std::min(face.farthest + face.room, depths.farthest)};
}

/// Whether one face hides all that another one does, between those corners.
bool WmfFaces::replaces(const Face& face, const Face& other, const std::array<Place, 4>& corners) const {
    const double more = 3 * (other.room - (face.order >= other.order ? face.room : 0));
    const double nearer = (other.order > 0 ? std::max(more, 0.0) : 0) - m_same / 2;
    return std::ranges::all_of(
        corners, [&](const Place& corner) { return face.sides[3](corner) >= other.sides[3](corner) + nearer; });
}

void WmfFaces::hideBehindQuarters(Cell& cell) const {
    double hiddenFrom = -kNowhere;
    for (uint32_t i = 0; i < 4; ++i)
        hiddenFrom = std::max(hiddenFrom, m_cells[cell.quarters + i].hiddenFrom);
    cell.hiddenFrom = std::min(cell.hiddenFrom, hiddenFrom);
}

void WmfFaces::settle(Cell& cell, const Rect& rect) const {
    std::ranges::sort(cell.faces, {}, [](const Entry& entry) { return std::pair(entry.nearest, entry.face); });
    if (cell.faces.size() > kFew)
        coverTogether(cell, rect);
    std::erase_if(cell.faces, [&](const Entry& entry) { return entry.nearest > cell.hiddenFrom; });
    if (cell.faces.size() > kMany / 2)
        keepSeen(cell, rect);
}

void WmfFaces::settleAll(uint32_t number, const Rect& rect) {
    Cell& cell = m_cells[number];
    bool isFirst = true;
    const auto add = [&](double nearest, uint32_t colour) {
        cell.nearest = std::min(cell.nearest, nearest);
        cell.colour = std::exchange(isFirst, false) || cell.colour == colour ? colour : kUnpainted;
    };
    if (cell.quarters == 0) {
        settle(cell, rect);
        for (const Entry& entry : cell.faces)
            add(entry.nearest, m_faces[entry.face].colour);
        return;
    }
    for (uint32_t i = 0; i < 4; ++i) {
        settleAll(cell.quarters + i, rect.quarter(i));
        if (const Cell& quarter = m_cells[cell.quarters + i]; quarter.nearest < kNowhere)
            add(quarter.nearest, quarter.colour);
    }
    hideBehindQuarters(cell);
}

/// Where many faces meet none covers a cell alone. Told from lines across it: holes that fit between these count as
/// covered.
void WmfFaces::coverTogether(Cell& cell, const Rect& rect) const {
    constexpr size_t kLines = 8;
    thread_local std::array<std::vector<std::pair<double, double>>, 2 * kLines> covered;
    std::array<std::pair<Place, Place>, 2 * kLines> lines;
    for (size_t i = 0; i < kLines; ++i) {
        const double x = std::lerp(rect.left, rect.right, double(i) / (kLines - 1));
        const double y = std::lerp(rect.top, rect.bottom, double(i) / (kLines - 1));
        lines[2 * i] = {{x, rect.top, 0}, {x, rect.bottom, 0}};
        lines[2 * i + 1] = {{rect.left, y, 0}, {rect.right, y, 0}};
    }
    for (auto& parts : covered)
        parts.clear();
    const auto isWhole = [](auto& parts) {
        joinStretches(parts);
        return parts.size() == 1 && parts[0] == std::pair(0.0, 1.0);
    };
    const std::array<Place, 4> corners = rect.corners();
    double farthest = -kNowhere;
    for (size_t i = 0; i < cell.faces.size(); ++i) {
        const Face& face = m_faces[cell.faces[i].face];
        farthest = std::max(farthest, depthsIn(face, corners).farthest);
        if (farthest >= cell.hiddenFrom)
            return;
        for (size_t k = 0; k < lines.size(); ++k)
            if (const auto part = partWithin(std::span(face.sides).first(3), lines[k].first, lines[k].second);
                part.first < part.second)
                covered[k].push_back(part);
        if ((i + 1 == cell.faces.size() || std::has_single_bit(i + 1)) && std::ranges::all_of(covered, isWhole)) {
            cell.hiddenFrom = farthest;
            return;
        }
    }
}

/// No picture shows more in a place that small.
void WmfFaces::keepSeen(Cell& cell, const Rect& rect) const {
    std::vector<size_t> seen(kPoints * kPoints, cell.faces.size());
    cell.depths.assign(seen.size(), HUGE_VALF);
    for (size_t i = 0; i < cell.faces.size(); ++i) {
        const std::vector<float> before = cell.depths;
        if (putBefore(cell.depths, m_faces[cell.faces[i].face], rect))
            for (size_t k = 0; k < seen.size(); ++k)
                if (cell.depths[k] != before[k])
                    seen[k] = i;
    }
    std::ranges::sort(seen);
    size_t kept = 0;
    for (size_t i = 0; i < seen.size() && seen[i] < cell.faces.size(); ++i)
        if (i == 0 || seen[i] != seen[i - 1])
            cell.faces[kept++] = cell.faces[seen[i]];
    cell.faces.resize(kept);
}

void WmfFaces::lookAt(Cell& cell, const Rect& rect) const {
    for (int i = 0; i < kPoints * kPoints; ++i)
        cell.depths.push_back(depthAt({std::lerp(rect.left, rect.right, (i % kPoints + 0.5) / kPoints),
                                       std::lerp(rect.top, rect.bottom, (i / kPoints + 0.5) / kPoints), 0}));
}

float WmfFaces::depthAt(const Place& place) const {
    double depth = kNowhere;
    visit({place, place}, [&](const Cell& cell, const Rect&) {
        for (const Entry& entry : cell.faces) {
            const Sides& sides = m_faces[entry.face].sides;
            if (sides[0](place) > 0 && sides[1](place) > 0 && sides[2](place) > 0)
                depth = std::min(depth, -sides[3](place));
        }
        return true;
    });
    return float(depth);
}

/// Whether the face is the nearest at any of the points, which then have its depth.
bool WmfFaces::putBefore(std::vector<float>& depths, const Face& face, const Rect& rect) {
    const float width = float(rect.right - rect.left) / kPoints, height = float(rect.bottom - rect.top) / kPoints;
    std::array<std::array<float, 3>, 4> sides; // of the first point, and the steps to the next
    const Place first(rect.left + width / 2, rect.top + height / 2, 0);
    for (size_t i = 0; i < 4; ++i)
        sides[i] = {float(face.sides[i](first)), float(face.sides[i].x) * width, float(face.sides[i].y) * height};
    bool isSeen = false;
    for (int y = 0; y < kPoints; ++y)
        for (int x = 0; x < kPoints; ++x) {
            const auto at = [&](size_t i) { return sides[i][0] + float(x) * sides[i][1] + float(y) * sides[i][2]; };
            float& depth = depths[size_t(y * kPoints + x)];
            const bool isNearer = std::min({at(0), at(1), at(2)}) > 0 && -at(3) < depth;
            depth = isNearer ? -at(3) : depth;
            isSeen |= isNearer;
        }
    return isSeen;
}

std::array<Place, 4> WmfFaces::Rect::corners() const {
    return {Place(left, top, 0), Place(right, top, 0), Place(right, bottom, 0), Place(left, bottom, 0)};
}
WmfFaces::Rect WmfFaces::Rect::quarter(uint32_t i) const {
    const double x = (left + right) / 2, y = (top + bottom) / 2;
    return {i % 2 ? x : left, i / 2 ? y : top, i % 2 ? right : x, i / 2 ? bottom : y};
}
WmfFaces::Sides WmfFaces::Rect::sides() const {
    return {
        {{1, 0, 0, kReach - left}, {-1, 0, 0, kReach + right}, {0, 1, 0, kReach - top}, {0, -1, 0, kReach + bottom}}};
}

WmfFaces::Box WmfFaces::boxOf(const Place* places, size_t count) {
    Box box{places[0], places[0]};
    for (size_t i = 1; i < count; ++i)
        for (int axis = 0; axis < 3; ++axis) {
            box.low[axis] = std::min(box.low[axis], places[i][axis]);
            box.high[axis] = std::max(box.high[axis], places[i][axis]);
        }
    return box;
}

WmfFaces::Sides WmfFaces::Face::sidesFor(uint64_t drawn) const {
    Sides own = sides;
    if (drawn > 0 && drawn < order)
        own[3].w += 3 * room;
    return own;
}

/// Whether it only meets a part of the same thing that was drawn before.
bool WmfFaces::Face::isBeside(const Polygon& polygon, uint64_t drawn) const {
    if (drawn >= order || drawn >> 32 != order >> 32)
        return false;
    Sides own = sidesFor(drawn);
    for (size_t i = 0; i < 3; ++i)
        own[i].w -= 2 * kReach;
    return areaWithin(own, polygon) < kLeastArea;
}

template <typename F>
void WmfFaces::ask(const Cell& cell, const Box& box, double farthest, const F& f) const {
    // Of a stack the one just before it hides all.
    auto entry = std::ranges::lower_bound(cell.faces, farthest, {}, &Entry::nearest);
    while (entry != cell.faces.begin()) {
        --entry;
        if (entry->left <= box.high.x && entry->right >= box.low.x && entry->top <= box.high.y &&
            entry->bottom >= box.low.y && std::exchange(m_asked[entry->face], m_question) != m_question)
            f(m_faces[entry->face]);
    }
}

std::vector<std::pair<double, double>> WmfFaces::seenOf(const Place& from, const Place& to, uint64_t order) const {
    using Parts = std::vector<std::pair<double, double>>;
    const auto hide = [](const std::pair<double, double>& part, Parts& hidden) {
        if (part.first < part.second)
            hidden.push_back(part);
    };
    // An area covers a line that was drawn before it, but not its own outline: both borders of the line must lie in it.
    Parts hidden, leftHidden, rightHidden;
    const double length = std::hypot(to.x - from.x, to.y - from.y);
    const Place aside =
        length > 0 ? Place((from.y - to.y) / length, (to.x - from.x) / length, 0) * kClearance : Place();
    const Place ends[] = {from, to};
    const Box box = boxOf(ends, 2);
    ++m_question;
    visit(box, [&](const Cell& cell, const Rect& rect) {
        double start = 0, end = 1;
        const auto cutTo = [&](double at, double way, double low, double high) {
            if (way == 0)
                return;
            const auto [first, last] = std::minmax({(low - at) / way, (high - at) / way});
            start = std::max(start, first);
            end = std::min(end, last);
        };
        cutTo(from.x, to.x - from.x, rect.left, rect.right);
        cutTo(from.y, to.y - from.y, rect.top, rect.bottom);
        if (start > end)
            return false;
        const Place a = from + (to - from) * start, b = from + (to - from) * end;
        if (std::min(a.z, b.z) > cell.hiddenFrom ||
            (cell.cover != kNone && m_faces[cell.cover].sides[3](a) > 0 && m_faces[cell.cover].sides[3](b) > 0)) {
            hide({start, end}, hidden);
            return false;
        }
        const double farthest = std::max(a.z, b.z);
        if (farthest < cell.nearest)
            return false;
        ask(cell, box, farthest, [&](const Face& face) {
            hide(partWithin(face.sides, from, to), hidden);
            if (order > 0 && order < face.order) {
                const Sides sides = face.sidesFor(order);
                hide(partWithin(sides, from + aside, to + aside), leftHidden);
                hide(partWithin(sides, from - aside, to - aside), rightHidden);
            }
        });
        return true;
    });
    joinStretches(leftHidden);
    joinStretches(rightHidden);
    for (auto left = leftHidden.begin(), right = rightHidden.begin();
         left != leftHidden.end() && right != rightHidden.end();) {
        hide({std::max(left->first, right->first), std::min(left->second, right->second)}, hidden);
        ++(left->second < right->second ? left : right);
    }
    if (hidden.empty())
        return {{0, 1}};
    joinStretches(hidden);
    hidden.emplace_back(1, 1);
    const double least = kLeastLength / std::max(length, kLeastLength);
    Parts seen;
    double done = 0;
    for (const auto& [start, end] : hidden) {
        if (start - done >= least)
            seen.emplace_back(done, start);
        done = end;
    }
    return seen;
}

bool WmfFaces::cutAway(const Sides& sides, std::vector<Polygon>& polygons) const {
    bool isCut = false;
    m_cuts += int64_t(polygons.size());
    for (size_t i = polygons.size(); i-- > 0;) {
        if (isOutside(sides, polygons[i]))
            continue;
        const double least = std::min(kLeastArea, areaOf(polygons[i]) / 2); // letters have smaller pieces
        if (areaWithin(sides, polygons[i]) <= least)
            continue;
        Polygon rest = polygons[i];
        std::vector<Polygon> around;
        for (const Side& side : sides) {
            auto [inside, outside] = split(rest, side);
            if (areaOf(outside) > kLeastArea)
                around.push_back(std::move(outside));
            rest = std::move(inside);
        }
        isCut = true;
        std::swap(polygons[i], polygons.back());
        polygons.pop_back();
        std::ranges::move(around, std::back_inserter(polygons));
    }
    return isCut;
}

WmfFaces::Seen WmfFaces::seenOf(const Polygon& polygon, uint32_t colour, uint64_t order) const {
    if (polygon.size() < 3)
        return {};
    const Box box = boxOf(polygon.data(), polygon.size());
    if (m_cells.empty() || !Rect{0, 0, m_width, m_height}.meets(box))
        return {{polygon}};
    if (m_cuts > m_mostCuts)
        return seenOfPixels(polygon, order);
    constexpr size_t kMostPieces = 128, kMostFaces = 256, kMostAlike = 256;
    struct Cover {
        Sides sides;
        double size;
    };
    // Painting what its own colour hides does no harm: where large areas are many, it isn't looked for any more.
    constexpr int64_t kUsualCells = 100, kMostCells = 10'000'000;
    const bool isLate = m_cellsAsked > kMostCells;
    std::vector<Cover> others, alike;
    const auto addCover = [&](const Sides& sides, double size, uint32_t itsColour) {
        if (isOutside(sides, polygon))
            return;
        const bool isAlike = colour != kUnpainted && itsColour == colour;
        if (std::vector<Cover>& covers = isAlike ? alike : others; covers.size() < (isAlike ? kMostAlike : kMostFaces))
            covers.push_back({sides, size});
    };
    const auto addFace = [&](const Face& face) {
        if (face.isBeside(polygon, order))
            return;
        addCover(face.sidesFor(order), (face.right - face.left) * (face.bottom - face.top), face.colour);
    };
    bool mayShow = false;
    std::pair latest(kNone, kUnpainted);
    int64_t cells = 0;
    const Place slope = slopeOf(polygon);
    const std::vector<Side> sides = sidesOf(polygon);
    ++m_question;
    visit(box, [&](const Cell& cell, const Rect& rect) {
        ++cells;
        std::array<Place, 4> corners = rect.corners();
        if (others.size() == kMostFaces || !touches(sides, corners))
            return false;
        for (Place& corner : corners)
            corner.z = slope.z == 0
                           ? box.low.z
                           : polygon[0].z + slope.x * (corner.x - polygon[0].x) + slope.y * (corner.y - polygon[0].y);
        const auto [first, last] = std::ranges::minmax(corners, {}, &Place::z);
        const double nearest = std::max(first.z, box.low.z),
                     farthest = slope.z == 0 ? box.high.z : std::min(last.z, box.high.z);
        if (cell.cover != kNone) {
            const Face& cover = m_faces[cell.cover];
            const Side behind = cover.sidesFor(order)[3];
            if (std::ranges::all_of(corners, [&](const Place& corner) { return behind(corner) > 0; })) {
                // Of its own colour, it needn't be cut unless others lie before both.
                if (const std::pair next(cell.cover, cell.colour); std::exchange(latest, next) != next)
                    addCover(cover.sidesFor(order), (cover.right - cover.left) * (cover.bottom - cover.top),
                             cell.colour);
                return false;
            }
        }
        if (nearest > cell.hiddenFrom) {
            // Pieces beside faces are larger than those beside cells.
            const bool isSmallest = cell.quarters == 0;
            if (isSmallest)
                ask(cell, box, kNowhere, addFace);
            addCover(rect.sides(), isSmallest ? 0 : (rect.right - rect.left) * (rect.bottom - rect.top), cell.colour);
            return false;
        }
        const bool isAlike = colour != kUnpainted && cell.colour == colour;
        const bool isKnown = farthest < cell.nearest || (isAlike && (isLate || alike.size() == kMostAlike));
        mayShow |= isKnown || cell.quarters == 0;
        if (isKnown)
            return false;
        ask(cell, box, farthest, addFace);
        return true;
    });
    m_cellsAsked += std::max<int64_t>(cells - kUsualCells, 0);
    if (!mayShow)
        return {};
    if (others.size() == kMostFaces)
        return seenOfHalves(polygon, colour, order);
    // The largest leave least for the others.
    std::ranges::sort(others, std::greater(), &Cover::size);
    std::ranges::sort(alike, std::greater(), &Cover::size);
    Seen seen{{polygon}, isLate};
    for (const Cover& cover : others) {
        cutAway(cover.sides, seen.polygons);
        if (seen.polygons.empty())
            return {};
        if (seen.polygons.size() > kMostPieces)
            return seenOfHalves(polygon, colour, order);
    }
    // Areas of the same colour needn't be cut, but those that are covered altogether needn't be painted.
    if (alike.empty())
        return seen;
    std::vector<Polygon> left = seen.polygons;
    for (const Cover& cover : alike) {
        seen.isCovered |= cutAway(cover.sides, left);
        if (left.empty())
            return {};
        if (left.size() > kMostAlike)
            break;
    }
    return seen;
}

/// Above 0 inside. None for what has no area.
std::vector<WmfFaces::Side> WmfFaces::sidesOf(const Polygon& polygon) {
    double area = 0;
    for (size_t i = 2; i < polygon.size(); ++i) {
        const Place a = polygon[i - 1] - polygon[0], b = polygon[i] - polygon[0];
        area += a.x * b.y - a.y * b.x;
    }
    std::vector<Side> sides;
    for (size_t i = 0; i < polygon.size() && std::abs(area) > 1e-6; ++i) {
        const Place &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const double x = area > 0 ? a.y - b.y : b.y - a.y, y = area > 0 ? b.x - a.x : a.x - b.x;
        if (x != 0 || y != 0)
            sides.push_back({x, y, 0, -x * a.x - y * a.y});
    }
    return sides;
}

/// Each meets fewer faces than the whole. What is smaller than a pixel is seen or not.
WmfFaces::Seen WmfFaces::seenOfHalves(const Polygon& polygon, uint32_t colour, uint64_t order) const {
    const auto [low, high] = boxOf(polygon.data(), polygon.size());
    const Place middle = (low + high) * 0.5;
    const bool isWide = high.x - low.x > high.y - low.y;
    if (std::max(high.x - low.x, high.y - low.y) < 1)
        return hides(middle, order) ? Seen() : Seen{{polygon}};
    const Side side = isWide ? Side{1, 0, 0, -middle.x} : Side{0, 1, 0, -middle.y};
    const auto [first, second] = split(polygon, side);
    Seen seen = seenOf(first, colour, order);
    Seen other = seenOf(second, colour, order);
    std::ranges::move(other.polygons, std::back_inserter(seen.polygons));
    seen.isCovered |= other.isCovered;
    return seen;
}

/// What is seen of it in each pixel, told by the pixel's middle.
WmfFaces::Seen WmfFaces::seenOfPixels(const Polygon& polygon, uint64_t order) const {
    if (m_pixels.empty()) {
        m_pixels.resize(m_cells.size());
        findPixels(0, {0, 0, m_width, m_height});
    }
    Seen seen{{}, true};
    const std::vector<Side> sides = sidesOf(polygon);
    const Place slope = slopeOf(polygon);
    if (sides.empty() || slope.z == 0)
        return seen;
    const auto put = [&](Place place) {
        place.z = polygon[0].z + slope.x * (place.x - polygon[0].x) + slope.y * (place.y - polygon[0].y);
        return place;
    };
    const Box box = boxOf(polygon.data(), polygon.size());
    visit(box, [&](const Cell& cell, const Rect& rect) {
        std::array<Place, 4> corners = rect.corners();
        if (!touches(sides, corners))
            return false;
        std::ranges::transform(corners, corners.begin(), put);
        const Pixels& pixels = m_pixels[size_t(&cell - m_cells.data())];
        if (std::max(std::ranges::min(corners, {}, &Place::z).z, box.low.z) > pixels.farthest)
            return false;
        if (cell.quarters != 0)
            return true;
        if (pixels.depths.empty()) {
            std::vector<Polygon> parts{polygon};
            for (const Side& side : rect.sides())
                parts[0] = split(parts[0], side).first;
            if (parts[0].size() < 3)
                return false;
            for (const Entry& entry : cell.faces)
                if (!parts.empty())
                    cutAway(m_faces[entry.face].sidesFor(order), parts);
            std::ranges::move(parts, std::back_inserter(seen.polygons));
            return false;
        }
        const double width = (rect.right - rect.left) / kPoints, height = (rect.bottom - rect.top) / kPoints;
        for (int y = 0; y < kPoints; ++y)
            for (int x = 0, first = 0; x <= kPoints; ++x) {
                const double left = rect.left + x * width, top = rect.top + y * height;
                const Place middle = put({left + width / 2, top + height / 2, 0});
                if (x < kPoints && middle.z <= double(pixels.depths[size_t(y * kPoints + x)]) &&
                    std::ranges::all_of(sides, [&](const Side& side) { return side(middle) >= 0; }))
                    continue;
                if (first < x) {
                    const double start = rect.left + first * width;
                    seen.polygons.push_back({put({start, top, 0}), put({left, top, 0}), put({left, top + height, 0}),
                                             put({start, top + height, 0})});
                }
                first = x + 1;
            }
        return false;
    });
    return seen;
}

double WmfFaces::findPixels(uint32_t number, const Rect& rect) const {
    const Cell& cell = m_cells[number];
    Pixels& pixels = m_pixels[number];
    pixels.farthest = kNowhere;
    if (cell.quarters != 0) {
        pixels.farthest = -kNowhere;
        for (uint32_t i = 0; i < 4; ++i)
            pixels.farthest = std::max(pixels.farthest, findPixels(cell.quarters + i, rect.quarter(i)));
    } else if (cell.faces.size() > kFew) {
        pixels.depths.assign(kPoints * kPoints, HUGE_VALF);
        for (const Entry& entry : cell.faces)
            putBefore(pixels.depths, m_faces[entry.face], rect);
        pixels.farthest = double(std::ranges::max(pixels.depths));
    }
    return pixels.farthest = std::min(pixels.farthest, cell.hiddenFrom);
}

bool WmfFaces::hides(const Place& place, uint64_t order) const {
    bool isHidden = false;
    ++m_question;
    const Box box{place, place};
    visit(box, [&](const Cell& cell, const Rect&) {
        isHidden |= place.z > cell.hiddenFrom;
        if (isHidden || place.z < cell.nearest)
            return false;
        ask(cell, box, place.z, [&](const Face& face) {
            isHidden |= std::ranges::all_of(face.sidesFor(order), [&](const Side& side) { return side(place) > 0; });
        });
        return true;
    });
    return isHidden;
}
