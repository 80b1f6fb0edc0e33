#pragma once

#include <array>
#include <cstdint>

class GsAttributeBundle;

// What dimmed content is drawn in instead of its own material. Main thread.

/// The transparency runs from 0 to 1.
void setDimmingMaterialValue(const std::array<uint8_t, 3>& color, float transparency);
/// Puts it into force; false while the host hasn't set one.
bool applyDimmingMaterial(GsAttributeBundle& bundle);
