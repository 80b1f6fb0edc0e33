/*
 * Saves a picture as PNG and compares pictures with some tolerance, both per colour channel and
 * per place.
 */
#include "support/Pictures.h"

#include "imaging/Image.h"
#include "imaging/PictureFile.h"

#include <algorithm>
#include <cstdlib>

void Picture::save(const std::string& path) const {
    const Imvo::Image picture(const_cast<uint32_t*>(pixels.data()), pixels.size() * 4, width * 4, {width, height},
                              std::make_shared<Imvo::RgbModel>(1, 2));
    PictureFile::write(path, PictureFile::Format::png, picture, false);
}

bool isAlike(uint32_t p, uint32_t q, int tolerance) {
    // The shifts cover blue, green and red; the top byte, alpha, is left out.
    for (const int shift : {0, 8, 16})
        if (std::abs(int(p >> shift & 0xFF) - int(q >> shift & 0xFF)) > tolerance)
            return false;
    return true;
}

bool differ(const Picture& a, const Picture& b, int x0, int y0, int size) {
    constexpr int kFewPixels = 4;
    const auto hasBeside = [&](const Picture& picture, int x, int y, uint32_t color) {
        for (int j = std::max(y - 1, 0); j <= std::min(y + 1, a.height - 1); ++j)
            for (int i = std::max(x - 1, 0); i <= std::min(x + 1, a.width - 1); ++i)
                if (isAlike(picture.at(i, j), color))
                    return true;
        return false;
    };
    int count = 0;
    for (int y = y0; y < y0 + size; ++y)
        for (int x = x0; x < x0 + size; ++x) {
            const uint32_t p = a.at(x, y), q = b.at(x, y);
            // A pixel counts when the colours are unlike and at least one of them is missing
            // around that place in the other picture; a straight edge shifted by one pixel thus
            // does not count.
            count += !isAlike(p, q) && !(hasBeside(b, x, y, p) && hasBeside(a, x, y, q));
        }
    return count > kFewPixels;
}
