/*
 * Cuts contours into the dashes, dots and symbols of their line styles and collects these as
 * contours of a new buffer. Lay picks style, colours and segment number for each contour; LayAlong
 * measures its points and repeats the pattern from end to end, and the Put methods clip or drop
 * what does not fit. They share the members that describe the line being laid, so Segment and
 * Place work only once LayAlong has set points and lengths, and one object cannot serve two
 * threads at once. Contours without a usable pattern are copied.
 */
#include "render/lines/LineDashes.h"

#include <algorithm>
#include <cmath>

#include "render/device/Sys.h"
#include "render/device/VertexMemory.h"
#include "render/lines/StyleEngine.h"

namespace VYR::Graphics {

namespace {

constexpr double kRounded = 1e-6; ///< points and scales are of single precision

bool IsPattern(const LineStyle* style) { return style && !style->Whole().IsEmpty() && style->Period() > 0; }

} // namespace

AutoPtr<LineBuffer> LineDashes::Lay(const LineBuffer& lines, double distance) {
    if (std::ranges::none_of(mPatterns, [](const auto& style) { return IsPattern(style.Get()); }))
        return nullptr;
    mOut = new LineBuffer;
    // One budget for all contours of the call: LayAlong takes its estimate off it, and a contour
    // that needs more than is left is copied plain.
    mRoom = static_cast<double>(Devices::VertexRoom() / 4);
    for (int c = 0; c <= lines.CurrentContour(); ++c) {
        const std::span<const double3> points = lines.Contour(c);
        mColours = lines.Colours(c);
        mFirst = lines.SegmentOf(c);
        mOut->Follow(lines, c);
        mStyle = mPatterns[mPatterns.size() == 1 ? 0 : lines.PenOf(c)].Get();
        if (!IsPattern(mStyle)) {
            Copy(points);
            continue;
        }
        if (mStyle->WrapMode() != WrapWorldFit) {
            LayAlong(points, distance);
            continue;
        }
        // The pattern begins anew on each segment here. Colours and segment number move along, as
        // the helpers count from the first point they are given: for i = 3 they get points 2 and 3
        // as their 0 and 1.
        for (std::size_t i = 1; i < points.size(); ++i) {
            if (!mColours.empty())
                mColours = lines.Colours(c).subspan(i - 1, 2);
            mFirst = lines.SegmentOf(c, i - 1);
            LayAlong(points.subspan(i - 1, 2), distance);
        }
    }
    return mOut;
}

void LineDashes::LayAlong(std::span<const double3> points, double distance) {
    const LineStyle::Pattern& pattern = mStyle->Seen(mGrain);
    const double period = mStyle->Period();
    mPoints = points;
    mLengths.assign(1, 0);
    for (std::size_t i = 1; i < points.size(); ++i)
        mLengths.push_back(mLengths.back() + Measure(points[i] - points[i - 1]));
    mLength = mLengths.back();
    // A pattern that takes too much memory is a plain line, as one too fine to be seen.
    constexpr double kMostPeriods = 200'000, kMostPoints = 20 * kMostPeriods;
    // Counts one period more than fits, as the pattern may be cut at both ends: length 100, period
    // 10 and 4 points give 11 * 4 = 44.
    const double periods = mLength / period, count = (periods + 1) * static_cast<double>(pattern.PointCount());
    // Negated so that a length that is not a number is copied too. Past this check there are at
    // least two points.
    if (!(mLength > 0) || pattern.IsEmpty() || periods > kMostPeriods || count > std::min(kMostPoints, mRoom)) {
        Copy(points);
        return;
    }
    mRoom -= count;
    if (distance != 0) {
        // Comes in units of the points; the scale of the first segment turns it into pixels for
        // screen patterns and is 1 for others.
        distance *= Measure(points[1] - points[0]) / Length(points[1] - points[0]);
    } else if (mStyle->IsScreen() && !pattern.Marks.empty()) {
        // Edges of bodies often lie behind one another, drawn to and fro and of different lengths, but with one middle:
        // with a dash there they leave each other's gaps free.
        const std::vector<double2>& dash = pattern.Marks.front().Points;
        // Puts the middle of the dash on that of the line: a dash from 0 to 6 on a length of 20
        // gives -7, which a period of 10 makes 3 below, so patterns start at -3, 7 and 17 and one
        // dash runs from 7 to 13.
        distance = (dash.front().x + dash.back().x - mLength) / 2;
    }
    distance = std::fmod(distance, period);
    distance += distance < 0 ? period : 0;
    // Grows with the distance from the origin as well, since single precision gets coarser there.
    // Half the length is the limit, so that mLast stays on the line.
    mRounding = std::min(mLength / 2, kRounded * (mLength + Measure(points[0])));
    mLast = mLength - mRounding;
    for (double start = -distance; start < mLast; start += period) {
        const auto lacksRoom = [&](const LineStyle::Symbol& symbol) {
            return start + symbol.From < mLast && start + symbol.To > 2 * mLength - mLast;
        };
        const auto last = std::ranges::find_if(pattern.Symbols, lacksRoom);
        if (last == pattern.Symbols.end()) {
            LayPattern(pattern, start);
            continue;
        }
        // The line goes on to its end instead.
        const double end = last->DashBefore;
        // Starts with the dash that ends there, so that both become one stroke: with a dash from 0
        // to 5, a symbol from 6 to 9 and the pattern starting at 12 on a length of 20, it runs
        // from 12 to 20.
        double from = end;
        for (const LineStyle::Mark& mark : pattern.Marks)
            if (mark.Points.back().x < end)
                Put(mark, start);
            else if (mark.Points.back().x == end)
                from = mark.Points.front().x;
        for (auto symbol = pattern.Symbols.begin(); symbol != last; ++symbol)
            Put(*symbol, start);
        PutDash(start + from, mLength);
        return;
    }
}

/// In the order in which they stand along the line.
void LineDashes::LayPattern(const LineStyle::Pattern& pattern, double start) {
    auto symbol = pattern.Symbols.begin();
    for (const LineStyle::Mark& mark : pattern.Marks) {
        for (; symbol != pattern.Symbols.end() && symbol->From < mark.Points.front().x; ++symbol)
            Put(*symbol, start);
        Put(mark, start);
    }
    for (; symbol != pattern.Symbols.end(); ++symbol)
        Put(*symbol, start);
}

void LineDashes::Copy(std::span<const double3> points) {
    for (std::size_t i = 0; i < points.size(); ++i) {
        Follow(i);
        i ? mOut->LineTo(points[i]) : mOut->MoveTo(points[i]);
    }
}

void LineDashes::Follow(std::size_t segment, bool isSymbol) {
    if (!mColours.empty())
        mOut->Colour(mColours[segment]);
    mOut->Segment(mFirst + static_cast<std::uint32_t>(segment), isSymbol);
}

// The search leaves out the first and the last length, so a point always follows the segment, even
// at the line's end: with lengths 0, 4, 10 both 4 and 10 give segment 1.
std::size_t LineDashes::Segment(double at) const {
    // At a corner it is the one that begins there, however the points were rounded: symbols turn with it.
    const auto next = std::upper_bound(mLengths.begin() + 1, mLengths.end() - 1, at + mRounding / 2);
    return static_cast<std::size_t>(next - mLengths.begin()) - 1;
}

double3 LineDashes::Side(const double3& way) const {
    double3 side = Cross(double3(0, 0, 1), way);
    if (side == double3())
        side = Cross(double3(0, 1, 0), way);
    // Of length 1 in units of the pattern, so that offsets across count in pixels for screen
    // patterns.
    return side * (1 / Measure(side));
}

double3 LineDashes::Place(double along, double across) const {
    const std::size_t i = Segment(along);
    const double3 &a = mPoints[i], d = mPoints[i + 1] - a;
    const double size = mLengths[i + 1] - mLengths[i];
    const double3 place = size > 0 ? a + d * ((along - mLengths[i]) / size) : a;
    return across == 0 ? place : place + Side(d) * across;
}

void LineDashes::Put(const LineStyle::Mark& mark, double start) {
    const std::vector<double2>& points = mark.Points;
    if (points.size() == 1)
        return PutDot(start + points[0].x, points[0].y);
    if (points.size() == 2 && points[0].y == 0 && points[1].y == 0)
        return PutDash(start + std::min(points[0].x, points[1].x), start + std::max(points[0].x, points[1].x));
    // Other shapes bend point by point but are not cut: one point off the line drops the whole
    // mark.
    for (const double2& p : points)
        if (const double at = start + p.x; at < 0 || at > mLength)
            return;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const double3 place = Place(start + points[i].x, points[i].y);
        if (i == 0)
            Follow(Segment(start + points[0].x));
        i ? mOut->LineTo(place) : mOut->MoveTo(place);
    }
}

void LineDashes::PutDot(double at, double across) {
    if (at < 0 || at >= mLast)
        return;
    const std::size_t i = Segment(at);
    Follow(i);
    mOut->MoveTo(Place(at, across));
    const double3 way = mPoints[i + 1] - mPoints[i];
    const StyleEngine& engine = *Sys::StyleEngine();
    const double pixels = mSpace.Length(way) * (engine.PixelSize() / engine.DotSize()) / mSpace.DotLength(way);
    // A dot is a short line: where a segment that measures 40 counts 8 pixels, it goes on for 5,
    // though not past the end.
    mOut->LineTo(Place(std::min(mLength, at + (pixels > 0 ? Measure(way) / pixels : 0)), across));
}

void LineDashes::PutDash(double from, double to) {
    from = std::max(0.0, from);
    to = std::min(mLength, to);
    if (from >= std::min(to, mLast))
        return;
    std::size_t i = Segment(from);
    Follow(i);
    mOut->MoveTo(Place(from, 0));
    // Corners within the dash become points of their own, with their own segment and colour: with
    // lengths 0, 4, 10 a dash from 2 to 7 gets one at 4.
    for (++i; i + 1 < mPoints.size() && mLengths[i] < to; ++i) {
        Follow(i);
        mOut->LineTo(mPoints[i]);
    }
    mOut->LineTo(Place(to, 0));
}

void LineDashes::Put(const LineStyle::Symbol& symbol, double start) {
    const double at = start + symbol.From;
    if (at < 0 || at >= mLast)
        return;
    const std::size_t i = Segment(at);
    const double3 way = mPoints[i + 1] - mPoints[i];
    const double3 place = Place(at, 0), along = way * (1 / Measure(way)), side = Side(way);
    Follow(i, true);
    for (const LineStyle::Mark& stroke : symbol.Strokes)
        for (const double2& point : stroke.Points) {
            // From is taken off because the place already includes it.
            const double3 corner = place + along * (point.x - symbol.From) + side * point.y;
            &point == &stroke.Points.front() ? mOut->MoveTo(corner) : mOut->LineTo(corner);
        }
}

} // namespace VYR::Graphics
