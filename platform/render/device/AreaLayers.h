// How many bodies lie over each other in each part of the picture. Where faces of two coincide, rounding would decide
// which one shows, so that each body needs its own small distance from those below. Owned by the device, draw thread.
#pragma once

#include <array>
#include <cstdint>

#include "render/geometry/Matrix4.h"

namespace VYR::Devices {

class AreaLayers {
public:
    void Clear() { mTop = {}; }
    // Puts a body with that box (minimum, maximum) on top and answers how many lie below. What is seen in one depth
    // needs no distance: 0.
    int Add(const float box[6], const Matrix4<double>& toClip);

private:
    static constexpr int kCells = 128; // across the picture
    std::array<std::uint8_t, kCells * kCells> mTop{};
};

} // namespace VYR::Devices
