// A light that doesn't shine on everything. Internal to the library; draw thread.
#pragma once

#include "render/effects/Lights.h"
#include "render/geometry/SBox.h"

namespace VYR::Devices {

struct GLLamp {
    int number; // in its scheme
    double3 place, way;
    double reach, angle; // half of its cone; pi: all around

    GLLamp(int number, LightInstance& light, float brightness);
    bool Reaches(const SBox3& box) const;
};

} // namespace VYR::Devices
