/*
 * Finds what the faces in m_cells leave visible of lines, convex polygons and single places.
 * Smaller z is nearer, and a cell whose faces lie wholly before or behind the thing settles its
 * part without a look at single faces. Lines are answered with stretches between 0 and 1. Polygons
 * go to seenPixels() once pixels were found, else to cut(), which hands what meets too many faces
 * to cutHalves(), and that asks seenOf() again for both halves. The faces must be sorted into
 * cells before the first question.
 */
#include "metafile/WmfFaces.h"

#include "metafile/joinStretches.h"

#include <functional>

using namespace wmfShapes;
using Cell = WmfCells::Cell;
using Face = WmfCells::Face;

std::vector<std::pair<double, double>> WmfFaces::seenOf(const Place& from, const Place& to, uint64_t order,
                                                        double behind) const {
    using Parts = std::vector<std::pair<double, double>>;
    const auto hide = [](const std::pair<double, double>& part, Parts& hidden) {
        if (part.first < part.second)
            hidden.push_back(part);
    };
    // An area covers a line that was drawn before it, but not its own outline: both borders of the line must lie in it.
    Parts hidden, leftHidden, rightHidden;
    const double length = std::hypot(to.x - from.x, to.y - from.y);
    // Across the line and kClearance long. A line without length has no direction and gets no
    // offset.
    const Place aside =
        length > 0 ? Place((from.y - to.y) / length, (to.x - from.x) / length, 0) * kClearance : Place();
    // Towards the eye, by the depth that the line may lie behind a face and still show.
    const Place nearer(0, 0, -behind), ends[] = {from, to};
    const Box box = boxOf(ends, 2);
    m_cells.visit(box, [&](const Cell& cell, const Rect& rect) {
        double start = 0, end = 1;
        // Narrows start and end to where the line runs between two borders of the cell: from 0
        // with a way of 10, borders at 2 and 4 leave 0.2 to 0.4. A line that is parallel to them
        // isn't narrowed.
        const auto cutTo = [&](double at, double way, double low, double high) {
            if (way == 0)
                return;
            const auto [first, last] = std::minmax({(low - at) / way, (high - at) / way});
            start = std::max(start, first);
            end = std::min(end, last);
        };
        cutTo(from.x, to.x - from.x, rect.left, rect.right);
        cutTo(from.y, to.y - from.y, rect.top, rect.bottom);
        // The line's box meets this cell, but the line itself passes by.
        if (start > end)
            return false;
        const Place a = from + (to - from) * start + nearer, b = from + (to - from) * end + nearer;
        // The fourth side is positive behind the face. It is linear, so with both ends behind it
        // the stretch between them is, too.
        if (std::min(a.z, b.z) > cell.hiddenFrom ||
            (cell.cover != WmfCells::kNone && m_cells.face(cell.cover).sides[3](a) > 0 &&
             m_cells.face(cell.cover).sides[3](b) > 0)) {
            hide({start, end}, hidden);
            return false;
        }
        // Back at the depth before the shift, since the test for faces that were drawn later takes
        // the line where it lies.
        const double farthest = std::max(a.z, b.z) + behind;
        if (farthest < cell.nearest)
            return false;
        m_cells.ask(cell, box, farthest, [&](const Face& face) {
            hide(partWithin(face.sides, from + nearer, to + nearer), hidden);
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
    // Keeps what both lists share, which needs them in ascending order: 0.1 to 0.5 on the left and
    // 0.3 to 0.8 on the right hide 0.3 to 0.5. The one that ends first moves on.
    for (auto left = leftHidden.begin(), right = rightHidden.begin();
         left != leftHidden.end() && right != rightHidden.end();) {
        hide({std::max(left->first, right->first), std::min(left->second, right->second)}, hidden);
        ++(left->second < right->second ? left : right);
    }
    if (hidden.empty())
        return {{0, 1}};
    joinStretches(hidden);
    // An end mark, so that the loop also finds the gap after the last hidden part: 0.2 to 0.5
    // leaves 0 to 0.2 and 0.5 to 1.
    hidden.emplace_back(1, 1);
    // As a share of the line. For one shorter than kLeastLength this is 1, so that nothing of it
    // is seen once a part is hidden.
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

/// Whether anything was hidden.
static bool cutAway(const Sides& sides, std::vector<Polygon>& polygons) {
    bool isCut = false;
    // Backwards, as the last polygon takes the place of the one that is cut and new pieces go to
    // the end: neither is visited again.
    for (size_t i = polygons.size(); i-- > 0;) {
        if (isOutside(sides, polygons[i]))
            continue;
        const double least = std::min(kLeastArea, areaOf(polygons[i]) / 2); // letters have smaller pieces
        if (areaWithin(sides, polygons[i]) <= least)
            continue;
        Polygon rest = polygons[i];
        std::vector<Polygon> around;
        // A side splits off what lies outside it and passes the rest on, so the pieces stay convex
        // and don't overlap. What is inside all sides at the end is the covered part, and is
        // dropped.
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

WmfFaces::Seen WmfFaces::seenOf(const Polygon& polygon, uint32_t colour, const Thing& thing) const {
    if (polygon.size() < 3)
        return {};
    // A polygon beside the page meets no cells and comes back whole; it is left to the caller to
    // drop it.
    if (m_cells.areEmpty() || !m_cells.page().meets(boxOf(polygon.data(), polygon.size())))
        return {{polygon}};
    return m_cells.havePixels() ? seenPixels(polygon, thing) : cut(polygon, colour, thing);
}

WmfFaces::Seen WmfFaces::cut(const Polygon& polygon, uint32_t colour, const Thing& thing) const {
    const Box box = boxOf(polygon.data(), polygon.size());
    constexpr size_t kMostPieces = 128, kMostFaces = 256, kMostAlike = 256;
    struct Cover {
        Sides sides;
        double size;
    };
    std::vector<Cover> others, alike;
    // Covers of the same colour may be left out beyond kMostAlike: at worst something is painted
    // that its own colour hides. The others may not, so a full list of them leads to cutHalves().
    const auto addCover = [&](const Sides& sides, double size, uint32_t itsColour) {
        if (isOutside(sides, polygon))
            return;
        const bool isAlike = colour != kUnpainted && itsColour == colour;
        if (std::vector<Cover>& covers = isAlike ? alike : others; covers.size() < (isAlike ? kMostAlike : kMostFaces))
            covers.push_back({sides, size});
    };
    const auto addFace = [&](const Face& face) {
        if (face.isBeside(polygon, thing))
            return;
        addCover(face.sidesFor(thing), (face.right - face.left) * (face.bottom - face.top), face.colour);
    };
    // Stays false while the polygon is hidden in the cells that it touches; then there is nothing
    // to cut.
    bool mayShow = false;
    // The last face that covered a whole cell. A large one covers many neighbouring cells, but is
    // needed once.
    std::pair latest(WmfCells::kNone, kUnpainted);
    const Place slope = slopeOf(polygon);
    const std::vector<Side> sides = sidesOf(polygon);
    m_cells.visit(box, [&](const Cell& cell, const Rect& rect) {
        std::array<Place, 4> corners = rect.corners();
        if (others.size() == kMostFaces || !touches(sides, corners))
            return false;
        // The depth of the polygon's plane over the corners of the cell. These may lie beyond the
        // polygon, so its own depths limit the range below.
        for (Place& corner : corners)
            corner.z = slope.z == 0
                           ? box.low.z
                           : polygon[0].z + slope.x * (corner.x - polygon[0].x) + slope.y * (corner.y - polygon[0].y);
        const auto [first, last] = std::ranges::minmax(corners, {}, &Place::z);
        const double nearest = std::max(first.z, box.low.z),
                     farthest = slope.z == 0 ? box.high.z : std::min(last.z, box.high.z);
        if (cell.cover != WmfCells::kNone) {
            const Face& cover = m_cells.face(cell.cover);
            const Side behind = cover.sidesFor(thing)[3];
            if (std::ranges::all_of(corners, [&](const Place& corner) { return behind(corner) > 0; })) {
                // Of its own colour, it needn't be cut unless others lie before both.
                if (const std::pair next(cell.cover, cell.colour); std::exchange(latest, next) != next)
                    addCover(cover.sidesFor(thing), (cover.right - cover.left) * (cover.bottom - cover.top),
                             cell.colour);
                return false;
            }
        }
        if (nearest > cell.hiddenFrom) {
            // Pieces beside faces are larger than those beside cells.
            const bool isSmallest = cell.quarters == 0;
            if (isSmallest)
                m_cells.ask(cell, box, WmfCells::kNowhere, addFace);
            // Size 0 sorts a smallest cell behind the faces, so that it takes away what these
            // leave between them.
            addCover(rect.sides(), isSmallest ? 0 : (rect.right - rect.left) * (rect.bottom - rect.top), cell.colour);
            return false;
        }
        const bool isAlike = colour != kUnpainted && cell.colour == colour;
        const bool isKnown = farthest < cell.nearest || (isAlike && alike.size() == kMostAlike);
        // A smallest cell has no quarters that could tell more, so the polygon has to be cut to
        // know.
        mayShow |= isKnown || cell.quarters == 0;
        if (isKnown)
            return false;
        m_cells.ask(cell, box, farthest, addFace);
        return true;
    });
    if (!mayShow)
        return {};
    if (others.size() == kMostFaces)
        return cutHalves(polygon, colour, thing);
    // The largest leave least for the others.
    std::ranges::sort(others, std::greater(), &Cover::size);
    std::ranges::sort(alike, std::greater(), &Cover::size);
    Seen seen{{polygon}};
    for (const Cover& cover : others) {
        cutAway(cover.sides, seen.polygons);
        if (seen.polygons.empty())
            return {};
        if (seen.polygons.size() > kMostPieces)
            return cutHalves(polygon, colour, thing);
    }
    // Areas of the same colour needn't be cut, but those that are covered altogether needn't be painted.
    if (alike.empty())
        return seen;
    // A copy is cut here: it tells whether anything is left beside the same colour, while the
    // polygons that are returned keep their shape.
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

/// Each meets fewer faces than the whole. What is smaller than a pixel is seen or not.
WmfFaces::Seen WmfFaces::cutHalves(const Polygon& polygon, uint32_t colour, const Thing& thing) const {
    const auto [low, high] = boxOf(polygon.data(), polygon.size());
    const Place middle = (low + high) * 0.5;
    const bool isWide = high.x - low.x > high.y - low.y;
    if (std::max(high.x - low.x, high.y - low.y) < 1)
        return hides(middle, thing) ? Seen() : Seen{{polygon}};
    // Across the longer extent: 100 by 40 becomes 50 by 40, then 25 by 40, then 25 by 20.
    const Side side = isWide ? Side{1, 0, 0, -middle.x} : Side{0, 1, 0, -middle.y};
    const auto [first, second] = split(polygon, side);
    Seen seen = seenOf(first, colour, thing);
    Seen other = seenOf(second, colour, thing);
    std::ranges::move(other.polygons, std::back_inserter(seen.polygons));
    seen.isCovered |= other.isCovered;
    return seen;
}

/// What is seen of it in each pixel, told by the pixel's middle.
WmfFaces::Seen WmfFaces::seenPixels(const Polygon& polygon, const Thing& thing) const {
    constexpr int kAcross = WmfCells::Pixels::kAcross;
    // Colours aren't compared here, so isCovered is set whatever is found.
    Seen seen{{}, true};
    const std::vector<Side> sides = sidesOf(polygon);
    const Place slope = slopeOf(polygon);
    if (sides.empty() || slope.z == 0)
        return seen;
    // Moves a place along the depth onto the polygon's plane.
    const auto put = [&](Place place) {
        place.z = polygon[0].z + slope.x * (place.x - polygon[0].x) + slope.y * (place.y - polygon[0].y);
        return place;
    };
    const Box box = boxOf(polygon.data(), polygon.size());
    m_cells.visit(box, [&](const Cell& cell, const Rect& rect) {
        std::array<Place, 4> corners = rect.corners();
        if (!touches(sides, corners))
            return false;
        std::ranges::transform(corners, corners.begin(), put);
        if (cell.cover != WmfCells::kNone) {
            const Side behind = m_cells.face(cell.cover).sidesFor(thing)[3];
            if (std::ranges::all_of(corners, [&](const Place& corner) { return behind(corner) > 0; }))
                return false;
        }
        const WmfCells::Pixels& pixels = m_cells.pixelsOf(cell);
        if (std::max(std::ranges::min(corners, {}, &Place::z).z, box.low.z) > pixels.farthest)
            return false;
        if (cell.quarters != 0)
            return true;
        // A cell without depths is cut exactly. The polygon is clipped to the cell first, so that
        // pieces from neighbouring cells don't overlap.
        if (pixels.depths.empty()) {
            std::vector<Polygon> parts{polygon};
            for (const Side& side : rect.sides())
                parts[0] = split(parts[0], side).first;
            if (parts[0].size() < 3)
                return false;
            for (const WmfCells::Entry& entry : cell.faces)
                if (!parts.empty())
                    cutAway(m_cells.face(entry.face).sidesFor(thing), parts);
            std::ranges::move(parts, std::back_inserter(seen.polygons));
            return false;
        }
        const double width = (rect.right - rect.left) / kAcross, height = (rect.bottom - rect.top) / kAcross;
        // Joins seen pixels of a row into one rectangle; the step past the last pixel closes a run
        // that reaches the cell's border. With pixels 2 to 4 seen, first is 2 when x comes to 5,
        // and the rectangle spans these three.
        for (int y = 0; y < kAcross; ++y)
            for (int x = 0, first = 0; x <= kAcross; ++x) {
                const double left = rect.left + x * width, top = rect.top + y * height;
                const Place middle = put({left + width / 2, top + height / 2, 0});
                if (x < kAcross && middle.z <= double(pixels.depths[size_t(y * kAcross + x)]) &&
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

bool WmfFaces::hides(const Place& place, const Thing& thing) const {
    bool isHidden = false;
    const Box box{place, place};
    m_cells.visit(box, [&](const Cell& cell, const Rect&) {
        isHidden |= place.z > cell.hiddenFrom;
        if (isHidden || place.z < cell.nearest)
            return false;
        // A place exactly on a side of a face isn't hidden by it.
        m_cells.ask(cell, box, place.z, [&](const Face& face) {
            isHidden |= std::ranges::all_of(face.sidesFor(thing), [&](const Side& side) { return side(place) > 0; });
        });
        return true;
    });
    return isHidden;
}
