#pragma once

#include "windows/LogFont.h"
#include "windows/Window.h"

#include <memory>
#include <string>
#include <vector>

namespace windows {
struct Point {
    int x = 0, y = 0;
};

/// Device-independent bitmap: bytes blue, green, red (alpha), rows padded to 4 bytes.
struct Bitmap {
    int width = 0, height = 0, bitsPerPixel = 24, rowBytes = 0;
    bool topDown = false;
    const uint8_t* bits = nullptr;
    bool isClear = false; ///< what lies below shines through, as alpha says; else alpha means nothing
};

/// Drawing surface. Colours are 0xTTBBGGRR, where T tells how much of what lies below shines through: mostly nothing.
/// Pens, brushes and fonts are values in `state`. One thread at a time.
class DeviceContext {
public:
    struct Outlines : std::vector<std::vector<Point>> {
        using std::vector<std::vector<Point>>::vector;
        int steps = 1; ///< a pixel, in which the corners count
    };
    struct State {
        static constexpr int kNoPen = -1;
        int penWidth = 0;    ///< 0: one pixel; none: areas end where their sides are
        int cornerSteps = 1; ///< corners of areas count in so many steps a pixel
        uint32_t penColor = 0, brushColor = 0x00FFFFFF, textColor = 0;
        bool opaqueText = true;
        bool fillsOverlaps = false; ///< areas are filled wherever a loop winds around, not by the even-odd rule
        bool areStrokes = false;    ///< areas are parts of lines
        int textAlign = 0;
        LOGFONTW font;
        double textLength = 0; ///< its characters are put so that it has this length; 0: as the font does
        Point position;
        std::shared_ptr<const Outlines> clip; ///< only what lies inside is drawn, by the even-odd rule; null: all
    };
    State state;

    virtual ~DeviceContext() = default;
    virtual int bitsPerPixel() const { return 32; }
    virtual bool hasPalette() const { return false; }

    /// Lines are drawn with the pen; areas are filled with the brush and outlined.
    virtual void Polyline(const Point* points, int count) = 0;
    virtual void Polygon(const Point* points, int count) = 0;
    virtual void PolyPolygon(const Point* points, const int* counts, int polygons) = 0;
    virtual void SetPixel(int x, int y, uint32_t color) = 0;
    virtual void MoveToEx(int x, int y) = 0;
    virtual void LineTo(int x, int y) = 0;
    virtual void FillRect(int x, int y, int width, int height, uint32_t color) = 0;
    virtual void ExtTextOutW(int x, int y, int options, const std::wstring& text) = 0;
    /// Source copy; a negative width or height mirrors.
    virtual void StretchDIBits(int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                               int sourceHeight, const Bitmap& bitmap) = 0;
};

/// What is seen where a colour lies over another one, which covers all.
constexpr uint32_t colorOver(uint32_t color, uint32_t below) {
    const uint32_t through = color >> 24;
    uint32_t seen = 0;
    for (const int shift : {0, 8, 16})
        seen |= ((color >> shift & 255) * (255 - through) + (below >> shift & 255) * through + 127) / 255 << shift;
    return seen;
}

/// Scope that puts a context's state back.
class SavedState {
public:
    explicit SavedState(DeviceContext& context) : context(context), saved(context.state) {}
    ~SavedState() { context.state = saved; }
    SavedState(const SavedState&) = delete;

    DeviceContext& context;
    DeviceContext::State saved;
};
} // namespace windows
