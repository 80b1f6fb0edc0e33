#pragma once

#include "windows/DeviceContext.h"

namespace windows {
/// Paints into its own bitmap and clips to it.
class MemoryDeviceContext : public DeviceContext {
public:
    MemoryDeviceContext(int width, int height);
    /// Top-down words, blue in the lowest byte; alpha is undefined.
    const std::vector<uint32_t>& pixels() const { return m_pixels; }
    /// Lets the reading of the pixels fail from now on.
    void failReading(bool fail) { m_readable = !fail; }
    bool readable() const { return m_readable; }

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
    void line(Point from, Point to);
    using Loop = std::vector<std::pair<double, double>>;
    void fill(const std::vector<Loop>& loops, uint32_t color);

    void fillRect(int x, int y, int width, int height, uint32_t color);
    /// Unless it lies outside the clip.
    void put(size_t pixel, uint32_t word);
    /// Colours that are seen through lie once on each pixel of what is drawn next.
    void beginThing() { ++m_thing; }

    int m_width, m_height;
    std::shared_ptr<const Outlines> m_maskIs;
    std::vector<uint32_t> m_mask; ///< of the clip, 0 outside
    std::vector<uint32_t> m_pixels;
    uint32_t m_thing = 0;
    std::vector<uint32_t> m_lastThings; ///< that were seen through, by pixels
    bool m_readable = true;
};
} // namespace windows
