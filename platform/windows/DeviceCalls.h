#pragma once

#include "windows/DeviceContext.h"

#include <deque>

namespace windows {
/// Keeps what is drawn, so that it can be drawn elsewhere.
class DeviceCalls : public DeviceContext {
public:
    struct Call {
        enum Kind : uint8_t { kLines, kAreas, kPixel, kText, kPicture };
        Kind kind;
        State state;
        std::vector<Point> points; ///< of pictures: the corner and the size, there and in the bitmap
        std::vector<int> counts;   ///< of the corners of each area; of texts: the options
        std::wstring text;
        Bitmap bitmap = {};
        std::vector<uint8_t> bits; ///< of the bitmap

        void draw(DeviceContext& context) const;
    };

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

protected:
    virtual void keep(Call&& call) { m_calls.push_back(std::move(call)); }
    std::deque<Call> m_calls; ///< there may be millions: they aren't moved
};
} // namespace windows
