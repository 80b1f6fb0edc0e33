/*
 * Replays recorded calls on a target that takes only opaque colours, by working out beforehand
 * what each colour looks like through the others. Clear pictures are first merged with what lies
 * below them. The see-through areas, called veils here, are then split into regions that don't
 * overlap, each with the list of its veils. Finally the calls are drawn in order, but what lies
 * below a veil is put off until the last veil of its region is reached, and is then drawn on fresh
 * paper in blended colours. The index of a call is its height in the stack, so the list must not
 * change while regions refer to it.
 */
#include "windows/OpaqueDrawing.h"

#include "windows/DeviceContextPart.h"
#include "windows/DeviceText.h"
#include "windows/MemoryDeviceContext.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <polyclipping/clipper.hpp>

using ClipperLib::Paths;

namespace windows {
namespace {

using Call = DeviceCalls::Call;
using Calls = std::deque<Call>;
using Outlines = DeviceContext::Outlines;
constexpr int kSteps = 16; ///< a pixel: corners of regions lie between pixels
constexpr uint32_t kPaper = 0xFFFFFF;

// The top byte tells how clear a colour is, and zero means opaque: 0x00FF0000 covers all,
// 0x80FF0000 doesn't.
bool isClear(uint32_t colour) { return colour >> 24 != 0; }
/// What lies below shines through.
bool isVeil(const Call& call) {
    return call.kind == Call::kAreas && !call.state.areStrokes && isClear(call.state.brushColor);
}
/// Seen through, but too narrow to see something below.
bool isPale(const Call& call) {
    switch (call.kind) {
    case Call::kText:
        return isClear(call.state.textColor);
    case Call::kAreas:
        return call.state.areStrokes && isClear(call.state.brushColor);
    case Call::kPicture:
        return false;
    default:
        return isClear(call.state.penColor);
    }
}

struct Box {
    // An empty box is inside out, so the first point sets all four sides. It meets no other box,
    // but every box holds it.
    double left = HUGE_VAL, top = HUGE_VAL, right = -HUGE_VAL, bottom = -HUGE_VAL; ///< pixels

    void add(double x, double y) {
        left = std::min(left, x);
        top = std::min(top, y);
        right = std::max(right, x);
        bottom = std::max(bottom, y);
    }
    // Boxes that only touch count as meeting, so that nothing on an edge is missed.
    bool meets(const Box& other) const {
        return left <= other.right && right >= other.left && top <= other.bottom && bottom >= other.top;
    }
    bool holds(const Box& other) const {
        return left <= other.left && right >= other.right && top <= other.top && bottom >= other.bottom;
    }
    Box widened(double by) const { return {left - by, top - by, right + by, bottom + by}; }
};

Box boxOf(const Point* points, size_t count, double steps = 1) {
    Box box;
    for (size_t i = 0; i < count; ++i)
        box.add(points[i].x / steps, points[i].y / steps);
    return box;
}
// Half the pen and a pixel to spare. Widths below 1 count as 1: a width of 4 reaches 3 pixels, a
// width of 0 reaches 1.5.
double reachOfPen(const Call& call) { return std::max(call.state.penWidth, 1) / 2.0 + 1; }

Box boxOf(const Call& call) {
    switch (call.kind) {
    case Call::kLines:
    case Call::kPixel:
        return boxOf(call.points.data(), call.points.size()).widened(reachOfPen(call));
    case Call::kAreas:
        return boxOf(call.points.data(), call.points.size(), call.state.cornerSteps).widened(reachOfPen(call));
    case Call::kPicture: {
        // The size is negative in a mirrored picture. That does no harm, since the box sorts its
        // sides while corners are added.
        const Point &at = call.points[0], &size = call.points[1];
        const Point corners[] = {at, {at.x + size.x, at.y + size.y}};
        return boxOf(corners, 2);
    }
    case Call::kText:
        break;
    }
    const DeviceText text(call.state, call.text);
    const VYR::Objects::SBox2 ink = text.layout.Ink();
    Box box;
    // Takes in both the ink and the whole advance. Each corner goes through the placing of the
    // text, so the box also encloses text that is turned.
    for (const float x : {0.0f, ink.minX, ink.maxX, text.layout.Advance()})
        for (const float y : {ink.minY, ink.maxY}) {
            const auto [column, row] = text.place(call.points[0].x, call.points[0].y, double(x), double(y));
            box.add(column, row);
        }
    return box.widened(1);
}

Paths pathsOf(const Outlines& outlines) {
    Paths paths;
    for (const std::vector<Point>& outline : outlines) {
        paths.emplace_back();
        // Brings corners from the steps of the outline to sixteenths of a pixel: 5 in steps of 4
        // becomes 5 * 16 / 4 = 20. Multiplying first keeps the fraction that an early division
        // would lose.
        for (const Point& p : outline)
            paths.back().emplace_back(ClipperLib::cInt(p.x) * kSteps / outlines.steps,
                                      ClipperLib::cInt(p.y) * kSteps / outlines.steps);
    }
    return paths;
}

/// Without slivers, which are left where neighbours share a side.
Paths combined(ClipperLib::ClipType how, const Paths& all, const Paths& others,
               ClipperLib::PolyFillType filling = ClipperLib::pftEvenOdd) {
    // Two steps, an eighth of a pixel. Twice the area divided by the length around is about the
    // width of a long strip: one of 160 by 1 steps gives 320 < 2 * 322 and goes, one of 160 by 4
    // gives 1280 > 2 * 328 and stays.
    constexpr double kThinnest = kSteps / 8.0;
    ClipperLib::Clipper clipper;
    clipper.AddPaths(all, ClipperLib::ptSubject, true);
    clipper.AddPaths(others, ClipperLib::ptClip, true);
    Paths left;
    // The filling rule applies to the first paths only. The others are read as even-odd, which
    // suits the results of earlier calls.
    clipper.Execute(how, left, filling, ClipperLib::pftEvenOdd);
    std::erase_if(left, [](const ClipperLib::Path& path) {
        double around = 0;
        for (size_t i = 0; i < path.size(); ++i) {
            const auto &a = path[i], &b = path[(i + 1) % path.size()];
            around += std::hypot(double(b.X - a.X), double(b.Y - a.Y));
        }
        return 2 * std::abs(ClipperLib::Area(path)) < kThinnest * around;
    });
    return left;
}

/// A part of the page that the same veils cover.
struct Region {
    Paths paths;
    std::vector<size_t> veils; ///< ascending
    Box box;

    Region(Paths outline, std::vector<size_t> below) : paths(std::move(outline)), veils(std::move(below)) {
        for (const ClipperLib::Path& path : paths)
            for (const auto& p : path)
                box.add(double(p.X) / kSteps, double(p.Y) / kSteps);
    }
    std::shared_ptr<const Outlines> outlines() const {
        auto all = std::make_shared<Outlines>();
        all->steps = kSteps;
        for (const ClipperLib::Path& path : paths) {
            all->emplace_back();
            for (const auto& p : path)
                all->back().push_back({int(p.X), int(p.Y)});
        }
        return all;
    }
    // Across means that an edge of the region passes through the box, so the thing in it is partly
    // inside and has to be cut.
    enum Place { kOutside, kAcross, kInside };
    Place placeOf(const Box& other) const;
};

// If no edge passes through the box, it lies wholly on one side, and its middle decides for all of
// it. The middle is inside when a ray from it crosses the outlines an odd number of times, which
// also gets holes right.
Region::Place Region::placeOf(const Box& other) const {
    if (!box.meets(other))
        return kOutside;
    bool isInside = false; // its middle
    const double x = (other.left + other.right) / 2, y = (other.top + other.bottom) / 2;
    for (const ClipperLib::Path& path : paths)
        for (size_t i = 0; i < path.size(); ++i) {
            const auto &from = path[i], &to = path[i + 1 < path.size() ? i + 1 : 0];
            const double ax = double(from.X) / kSteps, ay = double(from.Y) / kSteps;
            const double bx = double(to.X) / kSteps, by = double(to.Y) / kSteps;
            // One end counts as above only if it is strictly greater, so a corner at the height of
            // the middle isn't counted twice, and level edges never reach the division by their
            // height.
            if ((ay > y) != (by > y))
                isInside ^= x < ax + (y - ay) * (bx - ax) / (by - ay);
            if (std::max(ax, bx) < other.left || std::min(ax, bx) > other.right || std::max(ay, by) < other.top ||
                std::min(ay, by) > other.bottom)
                continue;
            // An edge whose own box overlaps the other one cuts it when the four corners don't all
            // lie on the same side of the line through the edge. A sum of 0 or 4 means that they
            // do.
            const auto side = [&](double px, double py) { return (bx - ax) * (py - ay) - (by - ay) * (px - ax) > 0; };
            const int sides = side(other.left, other.top) + side(other.right, other.top) +
                              side(other.left, other.bottom) + side(other.right, other.bottom);
            if (sides != 0 && sides != 4)
                return kAcross;
        }
    return isInside ? kInside : kOutside;
}

// Adds veil after veil and splits the known regions where the new one overlaps them, so regions
// never overlap. Veils 2 and 5 that partly cover each other give three regions, with the veils
// {2}, {2, 5} and {5}. Since veils come in the order of calls, appending keeps each list
// ascending, as the search in Drawing::seen needs.
std::vector<Region> regionsOf(const Calls& calls) {
    std::vector<Region> regions;
    for (size_t i = 0; i < calls.size(); ++i) {
        const Call& call = calls[i];
        if (!isVeil(call))
            continue;
        Outlines outlines;
        outlines.steps = call.state.cornerSteps;
        const Point* corner = call.points.data();
        for (const int count : call.counts) {
            outlines.emplace_back(corner, corner + count);
            corner += count;
        }
        const auto filling = call.state.fillsOverlaps ? ClipperLib::pftNonZero : ClipperLib::pftEvenOdd;
        const Paths all = pathsOf(outlines);
        // Even without a clip the outlines pass through a union. It resolves the filling rule of
        // the call, so that later steps can read all paths as even-odd.
        Region rest(call.state.clip ? combined(ClipperLib::ctIntersection, all, pathsOf(*call.state.clip), filling)
                                    : combined(ClipperLib::ctUnion, all, {}, filling),
                    {i});
        // The count is taken beforehand, because the overlaps appended below already contain this
        // veil and must not be split by it again.
        for (size_t k = 0, known = regions.size(); k < known && !rest.paths.empty(); ++k) {
            if (!regions[k].box.meets(rest.box))
                continue;
            Region both(combined(ClipperLib::ctIntersection, rest.paths, regions[k].paths), regions[k].veils);
            if (both.paths.empty())
                continue;
            both.veils.push_back(i);
            // The rest has to lose the overlap while the known region is still whole. Once that
            // has been reduced in the next step, subtracting it would leave the overlap in the
            // rest.
            rest = Region(combined(ClipperLib::ctDifference, rest.paths, regions[k].paths), {i});
            regions[k] = Region(combined(ClipperLib::ctDifference, regions[k].paths, both.paths), regions[k].veils);
            regions.push_back(std::move(both));
        }
        if (!rest.paths.empty())
            regions.push_back(std::move(rest));
    }
    // Regions that were covered entirely have become empty. They stay until here so that indices
    // hold during the loop, and their empty boxes meet nothing.
    std::erase_if(regions, [](const Region& region) { return region.paths.empty(); });
    return regions;
}

/// Draws calls as they are seen in a region, or where there is none.
class Drawing {
public:
    Drawing(const Calls& calls, DeviceContext& paper) : m_calls(calls), m_paper(paper) {}

    // The region may be null only if isCut is false. isCut says that the call may reach beyond the
    // region and has to be clipped to it.
    void draw(size_t number, const Region* region, bool isCut);
    void drawPaper(const Region& region) {
        const auto outlines = region.outlines();
        Call ground{Call::kAreas, {}, {}, {}, {}, {}, {}};
        ground.state.penWidth = DeviceContext::State::kNoPen;
        ground.state.cornerSteps = kSteps;
        // Number 0 puts the paper below all veils of the region, so each of them tints it.
        ground.state.brushColor = seen(kPaper, 0, &region);
        for (const std::vector<Point>& outline : *outlines) {
            ground.counts.push_back(int(outline.size()));
            ground.points.insert(ground.points.end(), outline.begin(), outline.end());
        }
        ground.draw(m_paper);
    }

private:
    // The number of the call divides the veils: those with smaller indices lie below it, the
    // others above. An opaque colour is only covered by those above. A clear one is first laid
    // over the paper as tinted by those below. With veils {2, 5} and call 3, that is paper, veil
    // 2, the colour, veil 5. Other things below a clear colour don't count.
    uint32_t seen(uint32_t colour, size_t number, const Region* region) const {
        static const std::vector<size_t> kNone;
        const std::vector<size_t>& veils = region ? region->veils : kNone;
        const auto above = std::ranges::lower_bound(veils, number);
        const auto cover = [&](auto first, auto last, uint32_t below) {
            for (; first != last; ++first)
                below = colorOver(m_calls[*first].state.brushColor, below);
            return below;
        };
        return cover(above, veils.end(),
                     isClear(colour) ? colorOver(colour, cover(veils.begin(), above, kPaper)) : colour);
    }
    std::shared_ptr<const Outlines> clipOf(const Region& region, const std::shared_ptr<const Outlines>& own);

    const Calls& m_calls;
    DeviceContext& m_paper;
    // Clips are kept by the addresses of region and outline, so both must stay where they are for
    // as long as this object is used.
    std::map<std::pair<const Region*, const Outlines*>, std::shared_ptr<const Outlines>> m_clips;
};

std::shared_ptr<const Outlines> Drawing::clipOf(const Region& region, const std::shared_ptr<const Outlines>& own) {
    // A veil with the very same clip has already confined the region to it, so the outlines of the
    // region suffice. All such cases share the entry with a null outline.
    const bool isWithin =
        !own || std::ranges::any_of(region.veils, [&](size_t veil) { return m_calls[veil].state.clip == own; });
    auto& clip = m_clips[{&region, isWithin ? nullptr : own.get()}];
    if (!clip)
        clip = isWithin ? region.outlines()
                        : Region(combined(ClipperLib::ctIntersection, region.paths, pathsOf(*own)), {}).outlines();
    return clip;
}

/// The areas, or the pixels, that may show in a box.
Call partOf(const Call& call, const Box& box) {
    Call part{call.kind, call.state, {}, {}, {}, {}, {}};
    if (call.kind == Call::kAreas) {
        const Point* corner = call.points.data();
        for (const int count : call.counts) {
            // An outline whose box misses the region can be left out even if it is a hole, as it
            // changes the filling of no point in there.
            if (boxOf(corner, size_t(count), call.state.cornerSteps).widened(reachOfPen(call)).meets(box)) {
                part.counts.push_back(count);
                part.points.insert(part.points.end(), corner, corner + count);
            }
            corner += count;
        }
        return part;
    }
    if (call.kind != Call::kPicture)
        return call;
    struct Span {
        int from, count, place, size;
    };
    // Works along one axis: finds the source pixels that fall between low and high, and where they
    // land. With place 100, size 50 and 100 source pixels from 0, the scale is 0.5. For 110 to 120
    // this gives the pixels 20 to 40, placed at 110 with size 10.
    const auto shown = [](int place, int size, int from, int count, int limit, double low, double high) -> Span {
        const double scale = double(size) / count; // negative when mirrored
        const auto [first, last] = std::minmax({from + (low - place) / scale, from + (high - place) / scale});
        const int start = int(std::clamp<double>(std::floor(first), std::max(from, 0), limit));
        const int end = int(std::clamp<double>(std::ceil(last), start, std::min(from + count, limit)));
        const auto at = [&](int pixel) { return int(std::lround(place + (pixel - from) * scale)); };
        // The size is the difference of two rounded edges, not a rounded size, so the part ends
        // where the whole picture has that pixel edge.
        return {start, end - start, at(start), at(end) - at(start)};
    };
    const std::vector<Point>& p = call.points;
    const Span x = shown(p[0].x, p[1].x, p[2].x, p[3].x, call.bitmap.width, box.left, box.right);
    const Span y = shown(p[0].y, p[1].y, p[2].y, p[3].y, std::abs(call.bitmap.height), box.top, box.bottom);
    // A part without points tells draw() that there is nothing to show.
    if (x.count <= 0 || y.count <= 0 || call.bits.empty())
        return part;
    part.points = {{x.place, y.place}, {x.size, y.size}, {0, 0}, {x.count, y.count}};
    const int bytes = call.bitmap.bitsPerPixel / 8;
    // Rows are padded to a multiple of four bytes: 5 pixels of 3 bytes take 15, so 16. The part is
    // stored from the top down, whatever the source was.
    part.bitmap = {x.count, y.count, call.bitmap.bitsPerPixel, (x.count * bytes + 3) & ~3, true, nullptr};
    part.bits.resize(size_t(part.bitmap.rowBytes) * size_t(y.count));
    for (int row = 0; row < y.count; ++row) {
        // Rows stored from the bottom up are counted from the end: with a height of 10 and y.from
        // = 2, the first row is the stored row 7.
        const int stored = call.bitmap.topDown ? y.from + row : call.bitmap.height - 1 - y.from - row;
        std::copy_n(&call.bits[size_t(stored) * size_t(call.bitmap.rowBytes) + size_t(x.from * bytes)], x.count * bytes,
                    &part.bits[size_t(row) * size_t(part.bitmap.rowBytes)]);
    }
    return part;
}

void Drawing::draw(size_t number, const Region* region, bool isCut) {
    const Call& call = m_calls[number];
    // Outside regions an opaque call already has its final colours. Pictures always leave here
    // when there is no region.
    if (!region && !isPale(call)) {
        call.draw(m_paper);
        return;
    }
    // Takes a copy, because the recorded call may be needed again with other colours in another
    // region.
    const auto show = [&](Call part) {
        DeviceContext::State& state = part.state;
        for (uint32_t* colour : {&state.penColor, &state.brushColor, &state.textColor})
            *colour = seen(*colour, number, region);
        if (isCut)
            state.clip = clipOf(*region, state.clip);
        const auto bytes = size_t(part.bitmap.bitsPerPixel / 8), width = size_t(part.bitmap.width) * bytes;
        // Only pixels of three or more bytes are recoloured, as smaller ones hold no colour of
        // their own. Padding and a fourth byte stay as they are.
        for (size_t row = 0; bytes >= 3 && row < part.bits.size(); row += size_t(part.bitmap.rowBytes))
            for (size_t at = row; at < row + width; at += bytes) {
                uint8_t* const pixel = &part.bits[at];
                const uint32_t colour =
                    seen(uint32_t(pixel[0]) << 16 | uint32_t(pixel[1]) << 8 | pixel[2], number, region);
                pixel[0] = uint8_t(colour >> 16), pixel[1] = uint8_t(colour >> 8), pixel[2] = uint8_t(colour);
            }
        part.draw(m_paper);
    };
    if (!isCut) {
        show(call);
        return;
    }
    Call part = partOf(call, region->box);
    if (call.kind != Call::kLines) {
        if (!part.points.empty())
            show(std::move(part));
        return;
    }
    // A line is cut into runs of neighbouring segments that come near the region. If only the
    // segments 1-2 and 2-3 of a longer line do, the points 1, 2 and 3 are drawn together, so their
    // joint stays intact.
    part.points.clear();
    const Box near = region->box.widened(reachOfPen(call));
    for (size_t i = 0; i + 1 < call.points.size(); ++i) {
        if (boxOf(&call.points[i], 2).meets(near)) {
            if (part.points.empty())
                part.points.push_back(call.points[i]);
            part.points.push_back(call.points[i + 1]);
            // After the last segment no distant one follows to end the run, so control falls
            // through and draws it.
            if (i + 2 < call.points.size())
                continue;
        }
        if (!part.points.empty())
            show(part);
        part.points.clear();
    }
}

bool isClearPicture(const Call& call) { return call.kind == Call::kPicture && call.bitmap.isClear; }

/// Where nothing lies below.
Call onPaper(Call picture) {
    picture.bitmap.isClear = false;
    for (size_t i = 0; i + 4 <= picture.bits.size(); i += 4)
        for (size_t part = i; part < i + 3; ++part)
            picture.bits[part] = uint8_t(255 - (255 - picture.bits[part]) * picture.bits[i + 3] / 255);
    return picture;
}

/// With pictures that cover what lies below, and show it where it shone through.
Calls withoutClearPictures(const Calls& calls) {
    constexpr int kMostPixels = 1 << 24; // at once
    Calls all;
    std::vector<Box> boxes;
    for (const Call& call : calls) {
        const Box box = boxOf(call);
        if (!isClearPicture(call)) {
            all.push_back(call);
            boxes.push_back(box);
            continue;
        }
        if (std::ranges::none_of(boxes, [&](const Box& other) { return other.meets(box); })) {
            all.push_back(onPaper(call));
            boxes.push_back(box);
            continue;
        }
        const int left = std::max(int(box.left), 0), right = int(box.right) + 1, bottom = int(box.bottom) + 1;
        // Large pictures are done in strips to bound the memory: a width of 4096 allows 4096 rows
        // at once. At least 2 are needed, because each strip starts most - 1 rows after the last,
        // and with 1 the loop would never advance.
        const int width = std::max(right - left, 1), most = std::max(kMostPixels / width, 2);
        // Only calls before this picture belong below it. The strips are appended to the same list
        // and must not count.
        const size_t below = all.size();
        for (int top = std::max(int(box.top), 0); top < bottom; top += most - 1) { // no paper shows between the parts
            const int height = std::min(most, bottom - top);
            MemoryDeviceContext together(width, height);
            together.FillRect(0, 0, width, height, kPaper);
            DeviceContextPart page(together, -left, -top, right, top + height);
            const Box part{double(left), double(top), double(right), double(top + height)};
            for (size_t i = 0; i < below; ++i)
                if (boxes[i].meets(part))
                    all[i].draw(page);
            call.draw(page);
            // Place and source have the same size, so pixels are copied without scaling. The state
            // is that of the call and keeps its clip.
            Call picture{Call::kPicture,
                         call.state,
                         {{left, top}, {width, height}, {0, 0}, {width, height}},
                         {},
                         {},
                         {width, height, 32, width * 4, true},
                         std::vector<uint8_t>(together.pixels().size() * 4)};
            std::memcpy(picture.bits.data(), together.pixels().data(), picture.bits.size());
            all.push_back(std::move(picture));
            boxes.push_back(part);
        }
        // A clipped picture may leave things within its box uncovered, so nothing is dropped.
        if (call.state.clip)
            continue;
        // What it covers altogether needn't be drawn: photographs often lie on each other.
        const Box covered{double(left), std::max(std::floor(box.top), 0.0), double(right), double(bottom)};
        size_t kept = 0;
        for (size_t i = 0; i < all.size(); ++i)
            if (i >= below || !covered.holds(boxes[i])) {
                // Without this test an element would be moved onto itself, which may empty its
                // vectors.
                if (kept < i) {
                    all[kept] = std::move(all[i]);
                    boxes[kept] = boxes[i];
                }
                ++kept;
            }
        all.erase(all.begin() + ptrdiff_t(kept), all.end());
        boxes.resize(kept);
    }
    return all;
}

} // namespace

// Opaque calls are drawn at once even where a later veil covers part of them, since that region is
// painted anew afterwards.
void drawOpaque(const Calls& calls, DeviceContext& paper) {
    if (std::ranges::any_of(calls, isClearPicture)) {
        // Pictures come out of this opaque, so one step of recursion is enough. The new list lives
        // until the inner call returns.
        drawOpaque(withoutClearPictures(calls), paper);
        return;
    }
    const std::vector<Region> regions = regionsOf(calls);
    Drawing drawing(calls, paper);
    struct Below { // what a region shows through its veils
        std::vector<size_t> calls;
        // One call that crosses the edge is enough to have all calls of the region clipped.
        bool areCut = false;
    };
    std::vector<Below> below(regions.size());
    // Maps a veil to the regions in which it is the topmost. With {2}, {2, 5} and {5}, veil 2
    // finishes the first region and veil 5 the other two.
    std::map<size_t, std::vector<size_t>> lastVeils; // of regions
    for (size_t r = 0; r < regions.size(); ++r)
        lastVeils[regions[r].veils.back()].push_back(r);
    std::vector<size_t> parts; // the regions in which a pale thing looks otherwise
    for (size_t i = 0; i < calls.size(); ++i) {
        if (isVeil(calls[i])) {
            // For a veil that is topmost nowhere, the lookup adds an empty list and nothing is
            // drawn.
            for (const size_t r : lastVeils[i]) {
                drawing.drawPaper(regions[r]);
                for (const size_t call : below[r].calls)
                    drawing.draw(call, &regions[r], below[r].areCut);
            }
            continue;
        }
        bool isWhole = true; // outside regions, too
        parts.clear();
        const Box box = regions.empty() ? Box() : boxOf(calls[i]);
        // Once the call lies inside a region the search can end, because regions don't overlap.
        for (size_t r = 0; r < regions.size() && isWhole; ++r) {
            const Region::Place place = regions[r].placeOf(box);
            if (place == Region::kOutside)
                continue;
            isWhole = place == Region::kAcross;
            // A later veil still covers the call here, so it waits for that one.
            if (regions[r].veils.back() > i) {
                below[r].calls.push_back(i);
                below[r].areCut |= isWhole;
            } else if (isPale(calls[i])) {
                parts.push_back(r);
            } else {
                // An opaque call above all veils looks the same everywhere and is drawn normally,
                // even if it lies wholly inside.
                isWhole = true;
            }
        }
        if (isWhole)
            drawing.draw(i, nullptr, false);
        // If the call also shows outside, it has just been drawn whole. The blended opaque colour
        // now replaces it within the region.
        for (const size_t region : parts)
            drawing.draw(i, &regions[region], isWhole);
    }
}
} // namespace windows
