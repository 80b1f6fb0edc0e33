/*
 * Paints in software: shapes are broken down into rows of pixels, which reach put one pixel at a
 * time. Lines are walked with a round pen, while areas, letters and the bars of texts go through
 * the scan lines of fill. Both hand their spans to fillRect; single pixels and bitmaps go to put
 * directly, where the clip and see-through colours are applied. A public drawing call first counts
 * m_thing up, so that overlapping parts of one shape are blended once. The private helpers must
 * not count, or these overlaps would be blended again.
 */
#include "windows/MemoryDeviceContext.h"

#include "windows/DeviceText.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace windows {
namespace {
// Swapping twice gives the first value again, so it serves both ways. The top byte and green stay:
// 0x00112233 becomes 0x00332211.
constexpr uint32_t exchanged(uint32_t color) { // 0xTTBBGGRR and pixel words with blue lowest
    return (color & 0xFF) << 16 | (color & 0xFF00FF00) | (color >> 16 & 0xFF);
}
} // namespace

// A negative size gives an empty bitmap. The sizes are declared before the pixels, so they are
// ready when the product is taken.
MemoryDeviceContext::MemoryDeviceContext(int width, int height)
    : m_width(std::max(width, 0)), m_height(std::max(height, 0)), m_pixels(size_t(m_width) * size_t(m_height)) {}

void MemoryDeviceContext::put(size_t pixel, uint32_t word) {
    // The mask is rebuilt only when another clip object is set. Holding the pointer in m_maskIs
    // keeps the old outlines alive, so a new clip can't turn up at the same address and be taken
    // for the old one.
    if (state.clip && m_maskIs != state.clip) {
        MemoryDeviceContext inside(m_width, m_height);
        std::vector<Loop> loops;
        for (const std::vector<Point>& outline : *state.clip)
            for (loops.emplace_back(); const Point& p : outline)
                loops.back().emplace_back(double(p.x) / state.clip->steps, double(p.y) / state.clip->steps);
        // White has an empty top byte, so the inner put stores it as it is. Pixels that the
        // outlines miss keep 0 and count as outside.
        inside.fill(loops, 0xFFFFFF);
        m_mask = inside.m_pixels;
        m_maskIs = state.clip;
    }
    if (state.clip && !m_mask[pixel])
        return;
    if (word >> 24 == 0) {
        m_pixels[pixel] = word;
        return;
    }
    // New entries are 0 while things count from 1, so the first see-through colour on a pixel is
    // blended. A second visit within the same thing finds its own number and leaves the pixel
    // alone.
    m_lastThings.resize(m_pixels.size());
    if (std::exchange(m_lastThings[pixel], m_thing) != m_thing)
        m_pixels[pixel] = colorOver(word, m_pixels[pixel]);
}

void MemoryDeviceContext::SetPixel(int x, int y, uint32_t color) {
    beginThing();
    if (x >= 0 && x < m_width && y >= 0 && y < m_height)
        put(size_t(y) * size_t(m_width) + size_t(x), exchanged(color));
}

void MemoryDeviceContext::FillRect(int x, int y, int width, int height, uint32_t color) {
    beginThing();
    fillRect(x, y, width, height, color);
}
void MemoryDeviceContext::fillRect(int x, int y, int width, int height, uint32_t color) {
    // The sums are taken in 64 bits, since x + width may pass the range of int. A width or height
    // below 1 leaves the loops empty.
    const int64_t right = std::min<int64_t>(int64_t(x) + width, m_width);
    const int64_t bottom = std::min<int64_t>(int64_t(y) + height, m_height);
    for (int64_t row = std::max(y, 0); row < bottom; ++row)
        for (int64_t column = std::max(x, 0); column < right; ++column)
            put(size_t(row * m_width + column), exchanged(color));
}

void MemoryDeviceContext::line(Point from, Point to) {
    const int width = std::max(state.penWidth, 1);
    // Only the part that can touch the bitmap is walked, however far the ends lie outside.
    const double dx = double(to.x) - from.x, dy = double(to.y) - from.y;
    double first = 0, last = 1;
    // Narrows the share of the line between first and last to what lies from low to high on one
    // axis. From 0 to 100 with the limits -1 and 51, last becomes 0.51. A line that doesn't move
    // on this axis is kept or dropped whole: first never falls below 0, so last = -1 rejects it
    // for good.
    const auto cut = [&](double start, double step, double low, double high) {
        if (step == 0) {
            if (start < low || start > high)
                last = -1;
            return;
        }
        const double a = (low - start) / step, b = (high - start) / step;
        first = std::max(first, std::min(a, b));
        last = std::min(last, std::max(a, b));
    };
    // The margin of a pen width keeps lines whose middle runs outside but whose edge reaches in.
    cut(from.x, dx, -width, m_width + width);
    cut(from.y, dy, -width, m_height + width);
    if (first > last)
        return;
    // One step per pixel of the longer axis leaves no gaps: from (0, 0) to (10, 5), step 4 gives t
    // = 0.4 and the pixel (4, 2). A line without a length has 0 steps and paints one dot.
    const double steps = std::max(std::abs(dx), std::abs(dy));
    for (double step = std::floor(first * steps); step <= std::ceil(last * steps); ++step) {
        const double t = steps > 0 ? step / steps : 0;
        const int x = int(std::lround(from.x + dx * t)), y = int(std::lround(from.y + dy * t));
        for (int row = 0; row < width; ++row) { // pens are round
            // The root is half the width of the disc at this row. A pen of 5 gives rows of 3, 5,
            // 5, 5 and 3 pixels: in the first, up is -2, the root 1.5 and left 1.
            const double middle = width / 2.0, up = row + 0.5 - middle;
            const int left = int(std::lround(middle - std::sqrt(middle * middle - up * up)));
            fillRect(x - width / 2 + left, y - width / 2 + row, width - 2 * left, 1, state.penColor);
        }
    }
}

void MemoryDeviceContext::Polyline(const Point* points, int count) {
    beginThing();
    for (int i = 1; i < count; ++i)
        line(points[i - 1], points[i]);
}

void MemoryDeviceContext::Polygon(const Point* points, int count) { PolyPolygon(points, &count, 1); }

void MemoryDeviceContext::PolyPolygon(const Point* points, const int* counts, int polygons) {
    beginThing();
    const bool isOutlined = state.penWidth != State::kNoPen;
    // Corners count in parts of a pixel: with 2 steps, a corner at 7 lies at 3.5, or at 4 when
    // there is a pen.
    const double steps = state.cornerSteps, middle = isOutlined ? 0.5 : 0; // through which the outline runs
    std::vector<Loop> loops(static_cast<size_t>(polygons));
    for (int k = 0; k < polygons; points += counts[k++])
        for (int i = 0; i < counts[k]; ++i)
            loops[size_t(k)].emplace_back(points[i].x / steps + middle, points[i].y / steps + middle);
    fill(loops, state.brushColor);
    if (!isOutlined)
        return;
    const auto pixel = [](const std::pair<double, double>& corner) {
        // Rounding down also holds left of 0, where a cast would go towards 0: with 1 step, a
        // corner at -1 lies at -0.5 and comes back as -1.
        return Point{int(std::floor(corner.first)), int(std::floor(corner.second))};
    };
    for (const Loop& loop : loops)
        for (size_t i = 0; i < loop.size(); ++i)
            line(pixel(loop[i]), pixel(loop[(i + 1) % loop.size()]));
}

/// Pixels whose middles lie inside.
void MemoryDeviceContext::fill(const std::vector<Loop>& loops, uint32_t color) {
    double top = m_height, bottom = 0;
    for (const Loop& loop : loops)
        for (const auto& [x, y] : loop) {
            top = std::min(top, y);
            bottom = std::max(bottom, y);
        }
    std::vector<std::pair<double, int>> crossings; // and the way that the loop goes there
    for (int y = std::max(0, int(top)); y < std::min<double>(m_height, bottom); ++y) {
        crossings.clear();
        const double middle = y + 0.5;
        for (const Loop& loop : loops)
            for (size_t i = 0; i < loop.size(); ++i) {
                const auto& [ax, ay] = loop[i];
                const auto& [bx, by] = loop[(i + 1) % loop.size()];
                // An end that lies just on the middle counts as one side only, so a loop that
                // passes through a corner there is crossed once. Level edges never get here, so by
                // - ay isn't 0.
                if ((ay > middle) != (by > middle))
                    crossings.emplace_back(ax + (middle - ay) * (bx - ax) / (by - ay), ay > middle ? 1 : -1);
            }
        std::sort(crossings.begin(), crossings.end());
        int winding = 0;
        for (size_t i = 0; i + 1 < crossings.size(); ++i) {
            winding += crossings[i].second;
            // Squares from 0 to 4 and from 2 to 6 that run the same way have windings 1, 2, 1, 0.
            // With fillsOverlaps 0 to 6 is filled, otherwise only 0 to 2 and 4 to 6.
            if (state.fillsOverlaps ? winding == 0 : i % 2 != 0)
                continue;
            // A pixel belongs to the span when its middle is at or after the start and before the
            // end: from 1.2 to 3.5 these are pixels 1 and 2. Spans that meet share no pixel.
            const int left = int(std::clamp<double>(std::ceil(crossings[i].first - 0.5), 0, m_width));
            const int right = int(std::clamp<double>(std::ceil(crossings[i + 1].first - 0.5), 0, m_width));
            fillRect(left, y, right - left, 1, color);
        }
    }
}

void MemoryDeviceContext::MoveToEx(int x, int y) { state.position = {x, y}; }
void MemoryDeviceContext::LineTo(int x, int y) {
    beginThing();
    line(state.position, {x, y});
    state.position = {x, y};
}

void MemoryDeviceContext::ExtTextOutW(int x, int y, int, const std::wstring& text) {
    beginThing();
    const DeviceText shown(state, text);
    const VYR::Text::TextLayout& layout = shown.layout;
    const auto place = [&](double across, double up) { return shown.place(x, y, across, up); };
    if (state.opaqueText)
        fill({{place(0, layout.Bottom()), place(layout.Advance(), layout.Bottom()),
               place(layout.Advance(), layout.Top()), place(0, layout.Top())}},
             0x00FFFFFF);
    using VYR::Text::Detail; // small letters have strokes that don't fall between pixels
    const float height = layout.Top() - layout.Bottom();
    const Detail detail = height < 14 ? Detail::Rough : height < 56 ? Detail::Medium : Detail::Fine;
    // The contours of one outline must go to fill together, since an inner one can only leave a
    // hole within the same call.
    for (const VYR::Text::TextLayout::Contours& outline : layout.Outlines(detail)) {
        std::vector<Loop> loops;
        for (const auto& contour : outline) {
            Loop& loop = loops.emplace_back();
            for (const auto& p : contour)
                loop.push_back(place(double(p.x), double(p.y)));
        }
        fill(loops, state.textColor);
    }
    for (const VYR::Objects::SBox2& bar : layout.Bars()) { // however thin they are
        const double middle = double(bar.minY + bar.maxY) / 2, half = std::max(double(bar.maxY - bar.minY), 1.0) / 2;
        fill({{place(double(bar.minX), middle - half), place(double(bar.maxX), middle - half),
               place(double(bar.maxX), middle + half), place(double(bar.minX), middle + half)}},
             state.textColor);
    }
}

void MemoryDeviceContext::StretchDIBits(int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                                        int sourceHeight, const Bitmap& bitmap) {
    const int bytes = bitmap.bitsPerPixel / 8;
    if (!bitmap.bits || (bytes != 3 && bytes != 4) || width == 0 || height == 0)
        return;
    beginThing();
    const int64_t columns = std::abs(int64_t(width)), rows = std::abs(int64_t(height));
    // With a negative width x is the rightmost column: x = 10 and width = -4 cover columns 7 to
    // 10.
    const int64_t left = width < 0 ? int64_t(x) + width + 1 : x, top = height < 0 ? int64_t(y) + height + 1 : y;
    for (int64_t row = std::max<int64_t>(0, -top); row < rows && top + row < m_height; ++row)
        for (int64_t column = std::max<int64_t>(0, -left); column < columns && left + column < m_width; ++column) {
            const int64_t across = width < 0 ? columns - 1 - column : column;
            const int64_t down = height < 0 ? rows - 1 - row : row;
            // Takes the nearest source pixel without mixing: 3 source columns over 6 are read as
            // 0, 0, 1, 1, 2, 2.
            const int64_t fromX = sourceX + across * sourceWidth / columns;
            const int64_t fromY = sourceY + down * sourceHeight / rows;
            if (fromX < 0 || fromX >= bitmap.width || fromY < 0 || fromY >= bitmap.height)
                continue;
            const int64_t stored = bitmap.topDown ? fromY : bitmap.height - 1 - fromY;
            const uint8_t* pixel = bitmap.bits + stored * bitmap.rowBytes + fromX * bytes;
            // Alpha says how much covers, the top byte how much shines through, so 255 becomes 0.
            // The fourth byte is read for clear bitmaps only, which therefore need 32 bits a
            // pixel.
            const uint32_t through = bitmap.isClear ? 255u - pixel[3] : 0;
            put(size_t((top + row) * m_width + left + column),
                through << 24 | uint32_t(pixel[2]) << 16 | uint32_t(pixel[1]) << 8 | pixel[0]);
        }
}
} // namespace windows
