/// Device pixels: a point with its origin at the bottom left, and an inclusive rectangle that is empty by default.
#pragma once
#include <cstdint>

struct ZxGsDCPoint {
    int32_t x = 0, y = 0;
};

struct ZxGsDCRect {
    int32_t left = 2147483647, bottom = 2147483647;
    int32_t right = -2147483647 - 1, top = -2147483647 - 1;
};
