/*
 * Passes drawing on to a larger context, shifted to a rectangle of it and cut at its sides.
 * Callers draw in coordinates of the part; each call shifts its points, lends this context's state
 * to the whole one for its duration and then puts the whole one's state back. The cut is made by
 * the clip alone: clipOnWhole turns the current clip, or the bare rectangle, into one on the whole
 * context. Sizes and source rectangles are never shifted.
 */
#include "windows/DeviceContextPart.h"

#include "host/ZxGeClipBoundary2d.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace windows {
DeviceContextPart::DeviceContextPart(DeviceContext& whole, int left, int top, int width, int height)
    : m_whole(whole), m_left(left), m_top(top), m_width(std::max(width, 0)), m_height(std::max(height, 0)) {}

/// Contexts know a clip again by its pointer, so the same one always becomes the same.
std::shared_ptr<const DeviceContext::Outlines> DeviceContextPart::clipOnWhole() {
    // The result is tested too, since at first both clips may be null though nothing has been made
    // yet. Keeping m_clip also keeps the old clip alive, so that a new one can't turn up at the
    // same address and be taken for it.
    if (m_clipOnWhole && m_clip == state.clip)
        return m_clipOnWhole;
    // Without a clip the rectangle itself serves as one. The result is never null, as null would
    // let drawing run over the sides.
    const Outlines sides{{{0, 0}, {m_width, 0}, {m_width, m_height}, {0, m_height}}};
    const ZxGeClipBoundary2d border({0, 0}, {double(m_width), double(m_height)});
    auto placedClip = std::make_shared<Outlines>();
    // Corners count in steps of a pixel, while the border is in pixels. They are divided for the
    // cut, then shifted and multiplied again: with 4 steps and m_left 100, corner 10 is 2.5 pixels
    // and becomes 102.5 * 4 = 410.
    const int steps = placedClip->steps = state.clip ? state.clip->steps : 1;
    for (const std::vector<Point>& outline : state.clip ? *state.clip : sides) {
        ZxArray<ZxGePoint2d> corners, inside;
        for (const Point& p : outline)
            corners.append(ZxGePoint2d(double(p.x) / steps, double(p.y) / steps));
        border.clipPolygon(corners, inside);
        // Added even if nothing of the outline is left, so a clip wholly outside yields empty
        // outlines and not a missing clip.
        placedClip->emplace_back();
        for (const ZxGePoint2d& p : inside)
            placedClip->back().push_back(
                {int(std::lround((m_left + p.x) * steps)), int(std::lround((m_top + p.y) * steps))});
    }
    m_clip = state.clip;
    m_clipOnWhole = std::move(placedClip);
    return m_clipOnWhole;
}

template <typename F>
void DeviceContextPart::drawOnWhole(F draw) {
    // Puts back the whole one's state, its own clip included, when the call is done.
    const SavedState saved(m_whole);
    m_whole.state = state;
    m_whole.state.clip = clipOnWhole();
    draw(m_whole);
}

// The shift has to be in the unit of the points: m_left 100 is 100 for whole pixels, but 800 for
// corners at 8 steps a pixel.
std::vector<Point> DeviceContextPart::placed(const Point* points, int count, int steps) const {
    std::vector<Point> all(points, points + std::max(count, 0));
    for (Point& p : all)
        p = {p.x + m_left * steps, p.y + m_top * steps};
    return all;
}

void DeviceContextPart::Polyline(const Point* points, int count) {
    // Lines count in whole pixels, so cornerSteps isn't passed. The shifted points are a temporary
    // that lives until the call returns.
    drawOnWhole([&](DeviceContext& whole) { whole.Polyline(placed(points, count).data(), count); });
}
void DeviceContextPart::Polygon(const Point* points, int count) {
    drawOnWhole([&](DeviceContext& whole) { whole.Polygon(placed(points, count, state.cornerSteps).data(), count); });
}
void DeviceContextPart::PolyPolygon(const Point* points, const int* counts, int polygons) {
    // Shifting leaves the number of corners alone, so the counts go on unchanged.
    const std::vector<Point> all = placed(points, std::accumulate(counts, counts + polygons, 0), state.cornerSteps);
    drawOnWhole([&](DeviceContext& whole) { whole.PolyPolygon(all.data(), counts, polygons); });
}
void DeviceContextPart::SetPixel(int x, int y, uint32_t color) {
    drawOnWhole([&](DeviceContext& whole) { whole.SetPixel(m_left + x, m_top + y, color); });
}
// The position stays in coordinates of the part; LineTo goes through Polyline, which shifts it
// once.
void DeviceContextPart::MoveToEx(int x, int y) { state.position = {x, y}; }
void DeviceContextPart::LineTo(int x, int y) {
    const Point line[] = {state.position, {x, y}};
    Polyline(line, 2);
    state.position = {x, y};
}
void DeviceContextPart::FillRect(int x, int y, int width, int height, uint32_t color) {
    drawOnWhole([&](DeviceContext& whole) { whole.FillRect(m_left + x, m_top + y, width, height, color); });
}
void DeviceContextPart::ExtTextOutW(int x, int y, int options, const std::wstring& text) {
    drawOnWhole([&](DeviceContext& whole) { whole.ExtTextOutW(m_left + x, m_top + y, options, text); });
}
void DeviceContextPart::StretchDIBits(int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                                      int sourceHeight, const Bitmap& bitmap) {
    drawOnWhole([&](DeviceContext& whole) {
        whole.StretchDIBits(m_left + x, m_top + y, width, height, sourceX, sourceY, sourceWidth, sourceHeight, bitmap);
    });
}
} // namespace windows
