/*
 * Cuts pictures along clip polygons, row by row in pixels. Each polygon clears what it hides from
 * what the ones before it left, so a pixel survives only if all of them let it through. The
 * yes-or-no question is answered by the same cut, made on a mask.
 */
#include "ownerdraw/GsOwnerDrawClip.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

/// Where the polygon's border crosses a row, from left to right: the inside lies between each two.
void crossings(const std::vector<ZxGePoint2d>& polygon, double y, std::vector<double>& places) {
    places.clear();
    for (size_t i = 0; i < polygon.size(); ++i) {
        const ZxGePoint2d &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        // Half open: a corner lying exactly on the row counts once, and a level edge not at all,
        // so the division is never by zero and the crossings come in pairs.
        if ((a.y <= y) != (b.y <= y))
            places.push_back(a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x));
    }
    std::ranges::sort(places);
}

} // namespace

void GsOwnerDrawClip::cut(KV_Shared_Image& picture, int x, int y, const Projection& toPixels) const {
    if (isEmpty() || !picture || !picture->pixels())
        return;
    KV_Image_Data& pixels = picture.writable();
    const int width = pixels.width();
    std::vector<double> places;
    std::vector<ZxGePoint2d> border;
    for (const Polygon& polygon : m_polygons) {
        border.clear();
        std::ranges::transform(polygon.points, std::back_inserter(border), toPixels);
        for (int row = 0; row < pixels.height(); ++row) {
            // Rows are sampled at their pixel centres.
            crossings(border, y + row + 0.5, places);
            auto* words = reinterpret_cast<uint32_t*>(pixels.row(row));
            int done = 0;
            bool isCut = !polygon.isInverted;
            const auto goTo = [&](double place) {
                // With x 0, width 10 and crossings at 2.4 and 7.6, pixels 2 to 7 stay. The lower
                // bound keeps runs from going backwards.
                const int end = int(std::clamp(std::round(place - x), double(done), double(width)));
                if (isCut)
                    std::fill(words + done, words + end, 0);
                done = end;
                isCut = !isCut;
            };
            for (const double place : places)
                goTo(place);
            // Closes the last run; a row without crossings is cleared whole, or kept whole if
            // inverted.
            goTo(x + width);
        }
    }
}

bool GsOwnerDrawClip::leaves(const Box& box, const Projection& toPixels) const {
    if (isEmpty())
        return true;
    // Rounded outwards: 2.3 to 4.1 covers pixels 2 to 4.
    const int left = int(std::floor(box.left)), top = int(std::floor(box.top));
    const int width = int(std::ceil(box.right)) - left, height = int(std::ceil(box.bottom)) - top;
    if (width < 1 || height < 1)
        return false;
    const std::vector<uint32_t> all(size_t(width) * size_t(height), 1);
    constexpr int kWords = 2;
    KV_Shared_Image mask(width, height, kWords, 1, all.data());
    cut(mask, left, top, toPixels);
    const auto* words = reinterpret_cast<const uint32_t*>(mask->pixels());
    return std::any_of(words, words + all.size(), [](uint32_t word) { return word != 0; });
}
