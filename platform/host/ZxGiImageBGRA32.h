/// Borrowed pixels, bytes blue, green, red, alpha.
#pragma once
#include <cstdint>

struct ZxGiImageBGRA32 {
    uint32_t width = 0, height = 0;
    const uint32_t* pixels = nullptr;
};
