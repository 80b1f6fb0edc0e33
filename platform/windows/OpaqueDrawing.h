#pragma once

#include "windows/DeviceCalls.h"

namespace windows {
/// Draws calls onto white paper that knows only colours which cover all, so that it looks as if something shone through
/// some. Below see-through areas all is drawn in the colours that it has there; lines and texts stay what they are.
/// See-through pictures are drawn together with what lies below.
void drawOpaque(const std::deque<DeviceCalls::Call>& calls, DeviceContext& paper);
} // namespace windows
