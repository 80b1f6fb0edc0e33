/*
 * Divides a page into a tree of cells, so that a question about a place looks at only the few
 * faces there that may hide something. Faces are collected by add; sort then drops doubles,
 * inserts large near faces first and settles the cells, and findPixels may follow. What the steps
 * share is hiddenFrom of a cell: insert, coverTogether and hideBehindQuarters bring it nearer, and
 * faces behind it are left out. Depths grow away from the viewer, and the last side of a face is
 * positive behind it. Where faces crowd, eight by eight points stand in for exact tests.
 */
#include "metafile/WmfCells.h"

#include "metafile/joinStretches.h"

#include <bit>
#include <functional>
#include <span>
#include <tuple>

using namespace wmfShapes;

namespace {

/// Faces in a cell that isn't divided for them alone, and in one that is as small as they come.
constexpr size_t kFew = 16, kMany = 1024;
/// Across one of those, each way.
constexpr int kPoints = WmfCells::Pixels::kAcross;

} // namespace

// Moves the last side nearer for a thing that was drawn earlier. If a face at depth 10 with a room
// of 0.1 hides things from 10.1 on, it hides one drawn before it from 9.8 on, and so wins over
// what lies in its own plane.
WmfCells::Sides WmfCells::Face::sidesFor(const Thing& thing) const {
    Sides own = sides;
    // An unpainted face puts no colour over the thing, so it keeps its wider reach there.
    const bool isPaintedOver = thing.isBelow && colour != kUnpainted;
    if (thing.order > 0 && thing.order < order && !isPaintedOver)
        own[3].w += 3 * room;
    return own;
}

// The upper 32 bits of an order tell the thing, the lower ones its part. The three edges are drawn
// in by twice kReach; if the face then has less than kLeastArea of the polygon, the two share just
// a border.
bool WmfCells::Face::isBeside(const Polygon& polygon, const Thing& thing) const {
    if (thing.order >= order || thing.order >> 32 != order >> 32)
        return false;
    Sides own = sidesFor(thing);
    for (size_t i = 0; i < 3; ++i)
        own[i].w -= 2 * kReach;
    return areaWithin(own, polygon) < kLeastArea;
}

// Leaves out faces off the page and those for which findBehind fails. m_nearest and m_farthest
// take the true depths, before the room changes nearest.
void WmfCells::add(const Place& a, const Place& b, const Place& c, uint32_t colour, uint64_t order) {
    Face face;
    std::tie(face.left, face.right) = std::minmax({a.x, b.x, c.x});
    std::tie(face.top, face.bottom) = std::minmax({a.y, b.y, c.y});
    Behind behind;
    if (face.right < 0 || face.bottom < 0 || face.left > m_width || face.top > m_height ||
        !findBehind({a, b, c}, behind))
        return;
    face.sides = behind.sides;
    face.room = behind.room;
    std::tie(face.nearest, face.farthest) = std::minmax({a.z, b.z, c.z});
    m_nearest = std::min(m_nearest, face.nearest);
    m_farthest = std::max(m_farthest, face.farthest);
    // Matches the three rooms that sidesFor adds; otherwise a search by depth would pass over a
    // face that hides something.
    if (order > 0)
        face.nearest -= 3 * face.room;
    face.colour = colour;
    face.order = order;
    m_faces.push_back(face);
}

/// Behind an equal face of a body another one hides nothing more: of bodies in a row only the first counts.
void WmfCells::keepNearest() {
    // Compared member by member: equal sides and colours come together, the nearest of them first.
    // The offset of the plane is left out, as bodies in a row differ by just that.
    struct Alike {
        std::array<float, 11> sides; ///< but for rounding errors
        uint32_t colour;
        double nearest;
        uint32_t face;
        auto operator<=>(const Alike&) const = default;
    };
    constexpr double kSteps = 1 << 20; // slopes are smaller: a page is about as deep as a pixel is wide
    std::vector<Alike> alike;
    for (uint32_t i = 0; i < m_faces.size(); ++i) {
        const Face& face = m_faces[i];
        if (face.order > 0)
            continue;
        const auto& [a, b, c, plane] = face.sides;
        const double sides[] = {a.w, b.w, c.w, a.x, a.y, b.x, b.y, c.x, c.y, plane.x * kSteps, plane.y * kSteps};
        Alike& next = alike.emplace_back(Alike{{}, face.colour, face.nearest, i});
        std::ranges::transform(sides, next.sides.begin(), [](double part) { return float(std::round(part * kSteps)); });
    }
    std::ranges::sort(alike, std::less());
    std::vector<bool> isBehind(m_faces.size());
    for (size_t i = 1; i < alike.size(); ++i)
        isBehind[alike[i].face] = alike[i].sides == alike[i - 1].sides && alike[i].colour == alike[i - 1].colour;
    size_t next = 0;
    // The predicate counts along in isBehind, so it relies on being called once for each face, in
    // order.
    std::erase_if(m_faces, [&](const Face&) { return isBehind[next++]; });
}

void WmfCells::sort() {
    if (m_faces.empty())
        return;
    // Has to come first: it changes the numbers of faces, and cells store these.
    keepNearest();
    constexpr double kFinest = 8; // pixels
    constexpr int kDeepest = 9;
    // Halves the longer edge until cells have 8 pixels or less, but at most nine times: 1000
    // pixels give log2(125), rounded up to 7, and cells of 7.8 pixels.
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
        // The tolerance joins the room found in add: the last side goes back by it and nearest
        // comes forward by three, so that sidesFor and the tests by depth still agree.
        face.sides[3].w -= m_same;
        face.room += m_same;
        if (face.order > 0)
            face.nearest -= 3 * m_same;
        // With the order inverted, the face drawn later comes first among equal depths.
        if (isLarge(face))
            large.push_back({float(face.nearest + face.farthest), ~face.order, i});
    }
    std::ranges::sort(large, std::less());
    m_cells.resize(1);
    const Rect page{0, 0, m_width, m_height};
    const auto add = [&](uint32_t face) {
        constexpr int64_t kUsual = 40, kMany = 20'000'000, kFewMore = kMany / 8;
        // A face may cost 40 visits; what goes beyond adds up. Past 20 million, each full 2.5
        // million lifts the coarse level by one, so 25 million put it two above the deepest. Cheap
        // faces let it sink again.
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
    // Zero means not asked yet, since visit counts m_question up before the first question.
    m_asked.resize(m_faces.size());
}

void WmfCells::findPixels() {
    if (m_cells.empty())
        return;
    // Numbered like m_cells, as pixelsOf expects; no cell may be added afterwards.
    m_pixels.resize(m_cells.size());
    findPixels(0, {0, 0, m_width, m_height});
}

// Takes a face down the tree, and stops where it misses the cell, is hidden there or, in a crowd,
// shows at none of the points. A leaf keeps the face; the 17th divides the leaf, unless that is on
// the deepest level.
void WmfCells::insert(uint32_t index, uint32_t number, const Rect& rect, int level) {
    const Face& face = m_faces[index];
    ++m_visits;
    const std::array<Place, 4> corners = rect.corners();
    if (!rect.meets({{face.left, face.top, 0}, {face.right, face.bottom, 0}}) || !touches(face.sides, corners))
        return;
    const Depths depths = depthsIn(face, corners);
    Cell& cell = m_cells[number];
    if (depths.nearest > cell.hiddenFrom || (cell.cover != kNone && replaces(m_faces[cell.cover], face, corners)))
        return;
    // Only the farthest depth of a face over the whole cell is sure to hide everywhere, as the
    // face may slope.
    if (depths.farthest < cell.hiddenFrom && coversAll(face.sides, corners)) {
        cell.cover = index;
        cell.hiddenFrom = depths.farthest;
    }
    // The points start with what the quarters already hold; from then on putBefore keeps them up
    // to date.
    if (level == m_coarse && level < m_deepest && cell.quarters != 0 && cell.depths.empty())
        lookAt(cell, rect);
    if ((level == m_coarse || level == m_deepest) && !cell.depths.empty() && !putBefore(cell.depths, face, rect))
        return;
    if (cell.quarters == 0) {
        // Rounding to float may go either way, so each bound moves one step outwards: an entry may
        // be looked at in vain, but isn't missed.
        const auto below = [](double value) { return std::nextafter(float(value), -HUGE_VALF); };
        cell.faces.reserve(kFew + 1);
        cell.faces.push_back({below(depths.nearest), below(face.left), below(face.top), -below(-face.right),
                              -below(-face.bottom), index});
        // Settling leaves at most 512 entries, so the count can't step over kMany.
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
        // The number is copied because insert may add cells and so move m_cells, after which the
        // reference is no longer good. The cell is looked up anew below for the same reason.
        for (uint32_t i = 0, first = cell.quarters; i < 4; ++i)
            insert(index, first + i, rect.quarter(i), level + 1);
    }
    hideBehindQuarters(m_cells[number]);
}

// A plane has its extreme depths at the corners, but it goes on beyond the face, whose own depths
// therefore limit them. Room aside, corners from 0 to 5 and a face from 1 to 2 give 1 to 2.
WmfCells::Depths WmfCells::depthsIn(const Face& face, const std::array<Place, 4>& corners) const {
    Depths depths{kNowhere, -kNowhere};
    for (const Place& corner : corners) {
        const double depth = -face.sides[3](corner);
        depths = {std::min(depths.nearest, depth), std::max(depths.farthest, depth)};
    }
    return {std::max(face.nearest, depths.nearest - (face.order > 0 ? 3 * face.room : 0)),
            std::min(face.farthest + face.room, depths.farthest)};
}

/// Whether one face hides all that another one does, between those corners.
bool WmfCells::replaces(const Face& face, const Face& other, const std::array<Place, 4>& corners) const {
    // What sidesFor may add to the other face, the first one has to make up by being nearer. With
    // rooms of 0.1 for the first and 0.2 for the other that is 0.3, or 0.6 if the first was drawn
    // earlier, less half of m_same.
    const double more = 3 * (other.room - (face.order >= other.order ? face.room : 0));
    const double nearer = (other.order > 0 ? std::max(more, 0.0) : 0) - m_same / 2;
    return std::ranges::all_of(
        corners, [&](const Place& corner) { return face.sides[3](corner) >= other.sides[3](corner) + nearer; });
}

// Needs a cell with quarters. Each hides its own part, so the whole is hidden from the farthest of
// the four; if one hides nothing, the cell stays as it was.
void WmfCells::hideBehindQuarters(Cell& cell) const {
    double hiddenFrom = -kNowhere;
    for (uint32_t i = 0; i < 4; ++i)
        hiddenFrom = std::max(hiddenFrom, m_cells[cell.quarters + i].hiddenFrom);
    cell.hiddenFrom = std::min(cell.hiddenFrom, hiddenFrom);
}

void WmfCells::settle(Cell& cell, const Rect& rect) const {
    // ask searches by nearest and needs this order. coverTogether comes before the erasing, since
    // it may bring hiddenFrom nearer.
    std::ranges::sort(cell.faces, {}, [](const Entry& entry) { return std::pair(entry.nearest, entry.face); });
    if (cell.faces.size() > kFew)
        coverTogether(cell, rect);
    std::erase_if(cell.faces, [&](const Entry& entry) { return entry.nearest > cell.hiddenFrom; });
    if (cell.faces.size() > kMany / 2)
        keepSeen(cell, rect);
}

// Works from the leaves up, as a cell sums up its settled quarters. No cells are added here, so
// the reference stays good.
void WmfCells::settleAll(uint32_t number, const Rect& rect) {
    Cell& cell = m_cells[number];
    bool isFirst = true;
    const auto add = [&](double nearest, uint32_t colour) {
        cell.nearest = std::min(cell.nearest, nearest);
        // The first colour is taken as it is, and a different one turns it into kUnpainted for
        // good: red, red, blue ends as kUnpainted.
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
void WmfCells::coverTogether(Cell& cell, const Rect& rect) const {
    constexpr size_t kLines = 8;
    // Kept between calls for their memory alone, hence cleared below.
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
        // Faces that fill no gap count as well, so the depth may come out too far, but not too
        // near.
        farthest = std::max(farthest, depthsIn(face, corners).farthest);
        if (farthest >= cell.hiddenFrom)
            return;
        for (size_t k = 0; k < lines.size(); ++k)
            if (const auto part = partWithin(std::span(face.sides).first(3), lines[k].first, lines[k].second);
                part.first < part.second)
                covered[k].push_back(part);
        // Joining takes time, so it is tried after 1, 2, 4, 8 faces and so on, and after the last.
        if ((i + 1 == cell.faces.size() || std::has_single_bit(i + 1)) && std::ranges::all_of(covered, isWhole)) {
            cell.hiddenFrom = farthest;
            return;
        }
    }
}

/// No picture shows more in a place that small.
void WmfCells::keepSeen(Cell& cell, const Rect& rect) const {
    // For each point the last face that came nearest there; the number of faces stands for none.
    std::vector<size_t> seen(kPoints * kPoints, cell.faces.size());
    cell.depths.assign(seen.size(), HUGE_VALF);
    for (size_t i = 0; i < cell.faces.size(); ++i) {
        const std::vector<float> before = cell.depths;
        if (putBefore(cell.depths, m_faces[cell.faces[i].face], rect))
            for (size_t k = 0; k < seen.size(); ++k)
                if (cell.depths[k] != before[k])
                    seen[k] = i;
    }
    // Sorted numbers keep the order by depth, and entries only move forwards, so none is
    // overwritten before it is read. At most 64 are left.
    std::ranges::sort(seen);
    size_t kept = 0;
    for (size_t i = 0; i < seen.size() && seen[i] < cell.faces.size(); ++i)
        if (i == 0 || seen[i] != seen[i - 1])
            cell.faces[kept++] = cell.faces[seen[i]];
    cell.faces.resize(kept);
}

// The points must be those of putBefore, in the same order: the middles of eight by eight fields,
// row by row.
void WmfCells::lookAt(Cell& cell, const Rect& rect) const {
    for (int i = 0; i < kPoints * kPoints; ++i)
        cell.depths.push_back(depthAt({std::lerp(rect.left, rect.right, (i % kPoints + 0.5) / kPoints),
                                       std::lerp(rect.top, rect.bottom, (i / kPoints + 0.5) / kPoints), 0}));
}

float WmfCells::depthAt(const Place& place) const {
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
bool WmfCells::putBefore(std::vector<float>& depths, const Face& face, const Rect& rect) {
    const float width = float(rect.right - rect.left) / kPoints, height = float(rect.bottom - rect.top) / kPoints;
    std::array<std::array<float, 3>, 4> sides; // of the first point, and the steps to the next
    const Place first(rect.left + width / 2, rect.top + height / 2, 0);
    for (size_t i = 0; i < 4; ++i)
        sides[i] = {float(face.sides[i](first)), float(face.sides[i].x) * width, float(face.sides[i].y) * height};
    bool isSeen = false;
    for (int y = 0; y < kPoints; ++y)
        for (int x = 0; x < kPoints; ++x) {
            // Sides are linear, so steps from the first point give the others. A point right on an
            // edge is outside.
            const auto at = [&](size_t i) { return sides[i][0] + float(x) * sides[i][1] + float(y) * sides[i][2]; };
            float& depth = depths[size_t(y * kPoints + x)];
            const bool isNearer = std::min({at(0), at(1), at(2)}) > 0 && -at(3) < depth;
            depth = isNearer ? -at(3) : depth;
            isSeen |= isNearer;
        }
    return isSeen;
}

// A leaf with at most 16 faces gets no points and goes by hiddenFrom. In a crowded one a single
// open point makes farthest infinite, so hiddenFrom decides there too.
double WmfCells::findPixels(uint32_t number, const Rect& rect) {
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
