/*
 * Declares a device context that draws nothing and appends an entry to a public list for each
 * call, so that callers can read afterwards what was drawn and in which state.
 */
#pragma once

#include "windows/DeviceContext.h"

namespace windows {
/// Keeps every drawing call in order: what a metafile would hold, but for corners between pixels.
class RecordingDeviceContext : public DeviceContext {
public:
    // The numbers follow the order of the parameters. Colours among them are converted to int, and
    // points are in whole pixels.
    struct Call {
        std::string name;
        std::vector<int> numbers;
        std::vector<Point> points;
        std::wstring text;
        std::vector<uint8_t> bits;
        // A copy from before the call took effect, so later changes don't reach it.
        State state;
    };
    std::vector<Call> calls;

    void Polyline(const Point* points, int count) override;
    void Polygon(const Point* points, int count) override;
    void PolyPolygon(const Point* points, const int* counts, int polygons) override;
    void SetPixel(int x, int y, uint32_t color) override;
    void MoveToEx(int x, int y) override;
    void LineTo(int x, int y) override;
    void FillRect(int x, int y, int width, int height, uint32_t color) override;
    void ExtTextOutW(int x, int y, int options, const std::wstring& text) override;
    void StretchDIBits(int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth, int sourceHeight,
                       const Bitmap& bitmap) override;

private:
    // Steps is how many units of the given points make a pixel.
    Call& record(const char* name, std::vector<int> numbers, const Point* points = nullptr, int count = 0,
                 int steps = 1);
};
} // namespace windows
