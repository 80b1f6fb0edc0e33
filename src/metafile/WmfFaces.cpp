#include "metafile/WmfFaces.h"

#include <algorithm>
#include <bit>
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

using Parts = std::vector<std::pair<double, double>>;

/// What overlaps becomes one.
void join(Parts& parts) {
    std::ranges::sort(parts);
    size_t count = 0;
    for (const auto& part : parts)
        if (count > 0 && part.first <= parts[count - 1].second)
            parts[count - 1].second = std::max(parts[count - 1].second, part.second);
        else
            parts[count++] = part;
    parts.resize(count);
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
    const auto forEachPlace = [&](auto f) {
        for (uint32_t i = 0; i < m_faces.size(); ++i) {
            const Face& face = m_faces[i];
            const Cells cells = cellsOf(face.left, face.top, face.right, face.bottom);
            f(i, cells);
        }
    };
    // Many faces that are each as large as the page have fewer cells.
    constexpr double kMostPlaces = 2e7;
    double places = 0;
    forEachPlace([&](uint32_t, const Cells& cells) {
        places += double(cells.right - cells.left + 1) * (cells.bottom - cells.top + 1);
    });
    if (places > kMostPlaces)
        m_across = std::max(int(m_across * std::sqrt(kMostPlaces / places)), 1);
    m_cells.resize(size_t(m_across) * size_t(m_across));
    const auto forEachCell = [&](auto f) {
        forEachPlace([&](uint32_t i, const Cells& cells) {
            for (int row = cells.top; row <= cells.bottom; ++row)
                for (int column = cells.left; column <= cells.right; ++column)
                    if (const auto corners = cornersOf(column, row); touches(m_faces[i].sides, corners))
                        f(i, corners, m_cells[size_t(row * m_across + column)]);
        });
    };
    forEachCell([&](uint32_t i, const std::array<Place, 4>& corners, Cell& cell) {
        const Sides& sides = m_faces[i].sides;
        if (m_faces[i].nearest >= cell.hiddenFrom)
            return;
        double farthest = -1e300;
        for (const Place& corner : corners) {
            if (sides[0](corner) <= 0 || sides[1](corner) <= 0 || sides[2](corner) <= 0)
                return;
            farthest = std::max(farthest, -sides[3](corner));
        }
        if (farthest < cell.hiddenFrom) {
            cell.hiddenFrom = farthest;
            cell.cover = i;
        }
    });
    forEachCell([&](uint32_t i, const std::array<Place, 4>& corners, Cell& cell) {
        const Face& face = m_faces[i];
        if (face.nearest > cell.hiddenFrom)
            return;
        double nearest = 1e300;
        for (const Place& corner : corners)
            nearest = std::min(nearest, -face.sides[3](corner));
        nearest = std::max(face.nearest, nearest - (face.order > 0 ? 3 * face.room : 0));
        if (nearest > cell.hiddenFrom)
            return;
        cell.colour = cell.faces.empty() || cell.colour == face.colour ? face.colour : kUnpainted;
        const auto below = [](double value) { return std::nextafter(float(value), -HUGE_VALF); };
        cell.faces.push_back(
            {below(nearest), below(face.left), below(face.top), -below(-face.right), -below(-face.bottom), i});
    });
    constexpr size_t kMany = 4096; // no picture shows more in a place that small
    for (size_t i = 0; i < m_cells.size(); ++i) {
        std::vector<Entry>& faces = m_cells[i].faces;
        std::ranges::sort(faces, {}, [](const Entry& entry) { return std::pair(entry.nearest, entry.face); });
        if (faces.size() > kMany)
            coverByMany(m_cells[i], cornersOf(int(i) % m_across, int(i) / m_across));
        if (faces.size() > kMany)
            faces.resize(kMany);
    }
    m_asked.resize(m_faces.size());
}

/// Where many faces meet none covers a cell alone. Gaps between them that are far smaller than the cell count as
/// covered.
void WmfFaces::coverByMany(Cell& cell, const std::array<Place, 4>& corners) {
    constexpr size_t kAcross = 8;
    std::array<double, kAcross * kAcross> depths;
    depths.fill(cell.hiddenFrom);
    double hiddenFrom = cell.hiddenFrom;
    for (const Entry& entry : cell.faces) {
        if (entry.nearest > hiddenFrom)
            break;
        const Sides& sides = m_faces[entry.face].sides;
        bool isNearer = false;
        for (size_t i = 0; i < depths.size(); ++i) {
            const double right = (double(i % kAcross) + 0.5) / kAcross, down = (double(i / kAcross) + 0.5) / kAcross;
            const Place place(std::lerp(corners[0].x, corners[2].x, right), std::lerp(corners[0].y, corners[2].y, down),
                              0);
            if (sides[0](place) <= 0 || sides[1](place) <= 0 || sides[2](place) <= 0 || -sides[3](place) >= depths[i])
                continue;
            depths[i] = -sides[3](place);
            isNearer = true;
        }
        if (isNearer)
            hiddenFrom = std::ranges::max(depths);
    }
    if (hiddenFrom >= cell.hiddenFrom)
        return;
    std::erase_if(cell.faces, [&](const Entry& entry) { return entry.nearest > hiddenFrom; });
    cell.hiddenFrom = hiddenFrom;
    cell.cover = uint32_t(m_faces.size());
    std::array<Place, 4> flat = corners;
    for (Place& corner : flat)
        corner.z = hiddenFrom;
    add(flat[0], flat[1], flat[2], kUnpainted);
    add(flat[0], flat[2], flat[3], kUnpainted);
    cell.coverCount = uint32_t(m_faces.size()) - cell.cover;
}

std::array<Place, 4> WmfFaces::cornersOf(int column, int row) const {
    const double width = m_width / m_across, height = m_height / m_across;
    const double left = column * width, top = row * height;
    return {Place(left, top, 0), Place(left + width, top, 0), Place(left + width, top + height, 0),
            Place(left, top + height, 0)};
}

WmfFaces::Cells WmfFaces::cellsOf(double left, double top, double right, double bottom) const {
    if (!(right >= 0 && bottom >= 0 && left <= m_width && top <= m_height))
        return {0, 0, -1, -1};
    const auto cell = [&](double at, double size) { return int(std::clamp(at / size, 0.0, 0.9999) * m_across); };
    return {cell(left, m_width), cell(top, m_height), cell(right, m_width), cell(bottom, m_height)};
}

template <typename F>
void WmfFaces::forEachCellAt(const Place* places, size_t count, const Place& low, const Place& high, F f) const {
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
            if (!f(m_cells[size_t(row * m_across + column)], cornersOf(column, row)))
                return;
    }
}

template <typename In, typename F>
bool WmfFaces::forEachBefore(const Place* places, size_t count, In depthsIn, F f) const {
    if (m_faces.empty())
        return true;
    Place low = places[0], high = places[0];
    for (size_t i = 1; i < count; ++i)
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], places[i][axis]);
            high[axis] = std::max(high[axis], places[i][axis]);
        }
    if (high.z <= m_nearest)
        return true;
    bool isHidden = false;
    forEachCellAt(places, count, low, high, [&](const Cell& cell, const std::array<Place, 4>& corners) {
        if (low.z > cell.hiddenFrom)
            return isHidden = true;
        const Depths depths = depthsIn(cell, corners);
        return depths.first > depths.second || (isHidden = depths.first > cell.hiddenFrom);
    });
    if (isHidden)
        return false;
    ++m_question;
    const auto ask = [&](uint32_t i) { return std::exchange(m_asked[i], m_question) == m_question || f(m_faces[i]); };
    forEachCellAt(places, count, low, high, [&](const Cell& cell, const std::array<Place, 4>& corners) {
        if (cell.faces.empty())
            return true;
        Depths depths = depthsIn(cell, corners);
        if (depths.first > depths.second)
            return true;
        depths = {std::max(depths.first, low.z), std::min(depths.second, high.z)};
        if (depths.first > cell.hiddenFrom) {
            for (uint32_t i = 0; i < cell.coverCount; ++i)
                if (!ask(cell.cover + i))
                    return false;
            return true;
        }
        // Of a stack the one just before it hides all.
        auto entry = std::ranges::lower_bound(cell.faces, depths.second, {}, &Entry::nearest);
        while (entry != cell.faces.begin()) {
            --entry;
            if (entry->left <= high.x && entry->right >= low.x && entry->top <= high.y && entry->bottom >= low.y &&
                !ask(entry->face))
                return false;
        }
        return true;
    });
    return true;
}

WmfFaces::Sides WmfFaces::Face::sidesFor(uint32_t drawn) const {
    Sides own = sides;
    if (drawn > 0 && drawn < order)
        own[3].w += 3 * room;
    return own;
}

std::vector<std::pair<double, double>> WmfFaces::seenOf(const Place& from, const Place& to, uint32_t order) const {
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
    const auto depthsIn = [&](const Cell&, const std::array<Place, 4>& corners) {
        double start = 0, end = 1;
        for (int axis = 0; axis < 2; ++axis)
            if (const double way = to[axis] - from[axis]; std::abs(way) > 1) {
                const auto [first, last] =
                    std::minmax({(corners[0][axis] - 1 - from[axis]) / way, (corners[2][axis] + 1 - from[axis]) / way});
                start = std::clamp(first, start, end);
                end = std::clamp(last, start, end);
            }
        return Depths(std::minmax(std::lerp(from.z, to.z, start), std::lerp(from.z, to.z, end)));
    };
    size_t joined = 64;
    const bool mayShow = forEachBefore(ends, 2, depthsIn, [&](const Face& face) {
        hide(face.sides, from, to, hidden);
        if (order > 0 && order < face.order) {
            const Sides sides = face.sidesFor(order);
            hide(sides, from + aside, to + aside, leftHidden);
            hide(sides, from - aside, to - aside, rightHidden);
        }
        if (hidden.size() < joined)
            return true;
        join(hidden);
        joined = std::max(joined, 2 * hidden.size());
        return hidden.size() > 1 || hidden[0].first > 0 || hidden[0].second < 1;
    });
    if (!mayShow)
        return {};
    join(leftHidden);
    join(rightHidden);
    for (auto left = leftHidden.begin(), right = rightHidden.begin();
         left != leftHidden.end() && right != rightHidden.end();) {
        const double start = std::max(left->first, right->first), end = std::min(left->second, right->second);
        if (start < end)
            hidden.emplace_back(start, end);
        ++(left->second < right->second ? left : right);
    }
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

WmfFaces::Seen WmfFaces::seenOf(const Polygon& polygon, uint32_t colour, uint32_t order) const {
    if (polygon.size() < 3)
        return {};
    constexpr size_t kMostPieces = 256, kMostAlike = 1024;
    Seen seen{{polygon}};
    std::vector<const Face*> alike;
    bool isHidden = false;
    // Areas of the same colour needn't be cut, but those that are covered altogether needn't be painted.
    const auto lookBehindAlike = [&] {
        std::vector<Polygon> left = seen.polygons;
        seen.isCovered = false;
        for (const Face* face : alike)
            if (!left.empty())
                seen.isCovered |= cutAway(face->sidesFor(order), left);
        isHidden = left.empty();
    };
    const Place slope = slopeOf(polygon);
    const std::vector<Side> sides = sidesOf(polygon);
    const auto depthsIn = [&](const Cell& cell, const std::array<Place, 4>& corners) {
        const bool isAlike = colour != kUnpainted && colour == cell.colour;
        if ((isAlike && alike.size() == kMostAlike) || !touches(sides, corners))
            return Depths(1e300, -1e300);
        const auto depthAt = [&](const Place& p) {
            return polygon[0].z + slope.x * (p.x - polygon[0].x) + slope.y * (p.y - polygon[0].y);
        };
        return slope.z == 0 ? Depths(-1e300, 1e300)
                            : Depths(std::minmax({depthAt(corners[0]), depthAt(corners[1]), depthAt(corners[2]),
                                                  depthAt(corners[3])}));
    };
    const bool mayShow = forEachBefore(polygon.data(), polygon.size(), depthsIn, [&](const Face& face) {
        if (colour == kUnpainted || face.colour != colour) {
            cutAway(face.sidesFor(order), seen.polygons);
        } else if (alike.size() < kMostAlike) {
            alike.push_back(&face);
            if (alike.size() >= 64 && std::has_single_bit(alike.size()))
                lookBehindAlike();
        }
        return !isHidden && !seen.polygons.empty() && seen.polygons.size() <= kMostPieces;
    });
    if (!mayShow)
        return {};
    if (seen.polygons.size() > kMostPieces)
        return seenOfHalves(polygon, colour, order);
    if (!isHidden)
        lookBehindAlike();
    if (isHidden)
        return {};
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
            sides.push_back({x, y, 0, kReach * std::hypot(x, y) - x * a.x - y * a.y});
    }
    return sides;
}

/// Each meets fewer faces than the whole.
WmfFaces::Seen WmfFaces::seenOfHalves(const Polygon& polygon, uint32_t colour, uint32_t order) const {
    const auto [left, right] = std::ranges::minmax(polygon, {}, &Place::x);
    const auto [top, bottom] = std::ranges::minmax(polygon, {}, &Place::y);
    const bool isWide = right.x - left.x > bottom.y - top.y;
    const Side side = isWide ? Side{1, 0, 0, -(left.x + right.x) / 2} : Side{0, 1, 0, -(top.y + bottom.y) / 2};
    const auto [first, second] = split(polygon, side);
    Seen seen = seenOf(first, colour, order);
    Seen other = seenOf(second, colour, order);
    std::ranges::move(other.polygons, std::back_inserter(seen.polygons));
    seen.isCovered |= other.isCovered;
    return seen;
}

bool WmfFaces::hides(const Place& place, uint32_t order) const {
    bool isHidden = false;
    const auto depthsIn = [&](const auto&, const auto&) { return Depths(place.z, place.z); };
    const bool mayShow = forEachBefore(&place, 1, depthsIn, [&](const Face& face) {
        isHidden = std::ranges::all_of(face.sidesFor(order), [&](const Side& side) { return side(place) > 0; });
        return !isHidden;
    });
    return isHidden || !mayShow;
}
