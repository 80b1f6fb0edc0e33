// How many plain areas lie over each other in each part of the picture. Tilted areas in one plane have nearly the same
// depths, so that each needs its own small distance from those below. Owned by the device, draw thread.
#pragma once

#include <array>
#include <cstdint>

#include "render/geometry/Matrix4.h"

namespace VYR::Devices {

class AreaLayers {
public:
    void Clear() { mTop = {}; }
    // Puts an area with that box (minimum, maximum) on top and answers how many layers lie below. Areas that face the
    // viewer squarely have equal depths and need no layer: 0.
    int Add(const float box[6], const Matrix4<double>& toClip);

private:
    static constexpr int kCells = 128; // across the picture
    std::array<std::uint8_t, kCells * kCells> mTop{};
};

} // namespace VYR::Devices
