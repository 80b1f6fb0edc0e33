/*
 * Turns each drawing call into an entry with its name, its numbers and a copy of the state at that
 * moment. All methods go through record(), and some add text or pixels to the entry that it
 * returns.
 */
#include "windows/RecordingDeviceContext.h"

#include <cmath>
#include <cstdlib>
#include <numeric>

namespace windows {
// The reference is good only until the next call is recorded, as the vector may then move its
// entries.
RecordingDeviceContext::Call& RecordingDeviceContext::record(const char* name, std::vector<int> numbers,
                                                             const Point* points, int count, int steps) {
    Call& call = calls.emplace_back(Call{name, std::move(numbers), {}, {}, {}, state});
    // Rounds down also below zero: in steps of 16, 24 becomes 1 and -1 becomes -1, where integer
    // division would give 0.
    const auto pixel = [=](int at) { return int(std::floor(double(at) / steps)); };
    for (int i = 0; i < count; ++i)
        call.points.push_back({pixel(points[i].x), pixel(points[i].y)});
    return call;
}

void RecordingDeviceContext::Polyline(const Point* points, int count) { record("Polyline", {count}, points, count); }
void RecordingDeviceContext::Polygon(const Point* points, int count) {
    record("Polygon", {count}, points, count, state.cornerSteps);
}
void RecordingDeviceContext::PolyPolygon(const Point* points, const int* counts, int polygons) {
    // The points of all polygons lie one after another, so their number is the sum of the counts.
    record("PolyPolygon", std::vector<int>(counts, counts + polygons), points,
           std::accumulate(counts, counts + polygons, 0), state.cornerSteps);
}
void RecordingDeviceContext::SetPixel(int x, int y, uint32_t color) { record("SetPixel", {x, y, int(color)}); }
void RecordingDeviceContext::MoveToEx(int x, int y) {
    record("MoveToEx", {x, y});
    // Set after recording, so the entry holds the old position. For LineTo that is where the line
    // starts.
    state.position = {x, y};
}
void RecordingDeviceContext::LineTo(int x, int y) {
    record("LineTo", {x, y});
    state.position = {x, y};
}
void RecordingDeviceContext::FillRect(int x, int y, int width, int height, uint32_t color) {
    record("FillRect", {x, y, width, height, int(color)});
}
void RecordingDeviceContext::ExtTextOutW(int x, int y, int options, const std::wstring& text) {
    record("ExtTextOutW", {x, y, options}).text = text;
}
void RecordingDeviceContext::StretchDIBits(int x, int y, int width, int height, int sourceX, int sourceY,
                                           int sourceWidth, int sourceHeight, const Bitmap& bitmap) {
    Call& call = record("StretchDIBits", {x, y, width, height, sourceX, sourceY, sourceWidth, sourceHeight,
                                          bitmap.width, bitmap.height, bitmap.bitsPerPixel});
    // Copies all rows of the bitmap, not just the source rectangle. Without bits the entry stays
    // empty.
    if (bitmap.bits)
        call.bits.assign(bitmap.bits, bitmap.bits + size_t(bitmap.rowBytes) * size_t(std::abs(bitmap.height)));
}
} // namespace windows
