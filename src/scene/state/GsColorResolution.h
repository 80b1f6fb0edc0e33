#pragma once

#include "common/GsColorValue.h"

#include <array>
#include <cstdint>

class GsViewState;
class ZxCmColor;

// Colours as entities give them become colours of the device: 0xAARRGGBB. What can't be resolved is white. By block and
// by layer follow the current attributes of the view's walk. Main thread.

constexpr uint32_t kDeviceWhite = 0xFFFFFFFF;

uint32_t colorIndexToRgba(const GsViewState& view, uint32_t index);
uint32_t resolveColor(GsViewState& view, const GsColorValue& color);
/// Red, green and blue from 0 to 1; unchanged for a colour of no known kind.
void cmColorToFloats(GsViewState& view, const ZxCmColor& color, std::array<float, 3>& rgb);
