// Blocks of wood and marble that surfaces are cut from. Any thread.
#pragma once

#include "render/geometry/Vec.h"

namespace VYR::Devices {

using Objects::float3;
using Objects::float4;

struct SolidPattern {
    enum Kind { kNone, kWood, kMarble };

    // Wood: how uneven the rings are around the tree (the block's z axis) and along it, and their thickness. Marble:
    // the distance between the veins and their width.
    static SolidPattern Make(Kind kind, const float3& values, const float3& first, const float3& second,
                             float opacity) {
        return {{static_cast<float>(kind), values.x, values.y, values.z}, {first, opacity}, {second, opacity}};
    }
    explicit operator bool() const { return Values.x != 0; }
    bool operator==(const SolidPattern&) const = default;
    // The size of what repeats.
    float Unit() const { return Values.x == float(kWood) ? Values.w : Values.y; }
    // At a place in the block.
    float4 At(const float3& place) const;
    // Tone(kind, x, y, z, values...) for programs of the device: 0 for the first colour, 1 for the second.
    static const char* Text();

    float4 Values, First, Second;
};

} // namespace VYR::Devices
