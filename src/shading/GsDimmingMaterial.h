#pragma once

#include "common/GsPtr.h"
#include "shading/GsMaterial.h"

#include <array>
#include <cstdint>

/// What dimmed content is drawn in instead of its own material; null until the host has set it. Any thread.
GsPtr<GsMaterial> dimmingMaterial();
void setDimmingMaterialValue(const std::array<uint8_t, 3>& color, float transparency);
