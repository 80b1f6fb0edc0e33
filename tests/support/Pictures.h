#pragma once

#include <cstdint>
#include <string>
#include <vector>

/// What a window showed: 0xAARRGGBB from the upper left corner on.
struct Picture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;

    uint32_t& at(int x, int y) { return pixels[size_t(y) * size_t(width) + size_t(x)]; }
    uint32_t at(int x, int y) const { return pixels[size_t(y) * size_t(width) + size_t(x)]; }
    void save(const std::string& path) const;
};

bool isAlike(uint32_t p, uint32_t q, int tolerance = 12);

/// Whether a user could tell two pictures of one size apart within that square. Roundings at the border of a shape are
/// no difference: round things stay as smooth as they once had to be.
bool differ(const Picture& a, const Picture& b, int x0, int y0, int size);
