/*
 * Records drawing calls instead of carrying them out. Each call is kept with a full copy of the
 * state at that moment and of its points, text and pixels, so it can be drawn later on another
 * context, whatever has become of the caller's data. Compound calls are first reduced to the few
 * kinds that Call::draw knows: a rectangle becomes an area, LineTo a line of two points.
 * Everything passes through keep, which a derived class may override.
 */
#include "windows/DeviceCalls.h"

#include <cstdlib>
#include <numeric>

namespace windows {
void DeviceCalls::Call::draw(DeviceContext& context) const {
    // The context keeps this state afterwards; a caller that needs its own back has to save it.
    context.state = state;
    const auto count = int(points.size());
    switch (kind) {
    case kLines:
        return context.Polyline(points.data(), count);
    case kAreas:
        return context.PolyPolygon(points.data(), counts.data(), int(counts.size()));
    case kPixel:
        return context.SetPixel(points[0].x, points[0].y, state.penColor);
    case kText:
        return context.ExtTextOutW(points[0].x, points[0].y, counts[0], text);
    case kPicture:
        break;
    }
    // The recorded bitmap still has the caller's pointer, which may be long dead, so a copy is
    // pointed at the bytes kept here. Without bytes it stays null.
    Bitmap own = bitmap;
    own.bits = bits.empty() ? nullptr : bits.data();
    context.StretchDIBits(points[0].x, points[0].y, points[1].x, points[1].y, points[2].x, points[2].y, points[3].x,
                          points[3].y, own);
}

void DeviceCalls::Polyline(const Point* points, int count) {
    keep({Call::kLines, state, {points, points + count}, {}, {}, {}, {}});
}
void DeviceCalls::Polygon(const Point* points, int count) { PolyPolygon(points, &count, 1); }
void DeviceCalls::PolyPolygon(const Point* points, const int* counts, int polygons) {
    // The points of all areas stand in one array: counts 3 and 4 mean 7 points.
    const int count = std::accumulate(counts, counts + polygons, 0);
    keep({Call::kAreas, state, {points, points + count}, {counts, counts + polygons}, {}, {}, {}});
}
// The colour travels as the pen colour of a copied state, where draw looks for it; the current pen
// stays as it is.
void DeviceCalls::SetPixel(int x, int y, uint32_t color) {
    State own = state;
    own.penColor = color;
    keep({Call::kPixel, std::move(own), {{x, y}}, {}, {}, {}, {}});
}
// Nothing is recorded, as LineTo puts the start into its own line.
void DeviceCalls::MoveToEx(int x, int y) { state.position = {x, y}; }
void DeviceCalls::LineTo(int x, int y) {
    const Point line[] = {state.position, {x, y}};
    Polyline(line, 2);
    state.position = {x, y};
}
void DeviceCalls::FillRect(int x, int y, int width, int height, uint32_t color) {
    if (width <= 0 || height <= 0)
        return;
    // The pen, steps and brush are changed for this one area only. Without a pen it ends at its
    // sides, so x 10 and width 5 give corners at 10 and 15; these are whole pixels, whatever
    // cornerSteps was.
    const SavedState saved(*this);
    state.penWidth = State::kNoPen;
    state.cornerSteps = 1;
    state.brushColor = color;
    const Point corners[] = {{x, y}, {x + width, y}, {x + width, y + height}, {x, y + height}};
    Polygon(corners, 4);
}
void DeviceCalls::ExtTextOutW(int x, int y, int options, const std::wstring& text) {
    keep({Call::kText, state, {{x, y}}, {options}, text, {}, {}});
}
void DeviceCalls::StretchDIBits(int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                                int sourceHeight, const Bitmap& bitmap) {
    std::vector<uint8_t> bits;
    // The height may be negative, but the size in bytes may not. Three pixels of 24 bits take 9
    // bytes, padded to 12, so two rows copy 24.
    if (bitmap.bits)
        bits.assign(bitmap.bits, bitmap.bits + size_t(bitmap.rowBytes) * size_t(std::abs(bitmap.height)));
    keep({Call::kPicture,
          state,
          {{x, y}, {width, height}, {sourceX, sourceY}, {sourceWidth, sourceHeight}},
          {},
          {},
          bitmap,
          std::move(bits)});
}
} // namespace windows
