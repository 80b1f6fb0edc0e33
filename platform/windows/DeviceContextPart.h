#pragma once

#include "windows/DeviceContext.h"

namespace windows {
/// A rectangle of another device context, which has a beginning of its own in the upper left corner and is cut at its
/// sides: where a viewport lies on the paper of its sheet.
class DeviceContextPart : public DeviceContext {
public:
    DeviceContextPart(DeviceContext& whole, int left, int top, int width, int height);
    int bitsPerPixel() const override { return m_whole.bitsPerPixel(); }
    bool hasPalette() const override { return m_whole.hasPalette(); }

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
    /// Calls draw(whole) with this context's state.
    template <typename F>
    void drawOnWhole(F draw);
    std::vector<Point> placed(const Point* points, int count, int steps = 1) const;
    std::shared_ptr<const Outlines> clipOnWhole();

    DeviceContext& m_whole;
    const int m_left, m_top, m_width, m_height;
    std::shared_ptr<const Outlines> m_clip, m_clipOnWhole; ///< the last one, and what it is there
};
} // namespace windows
