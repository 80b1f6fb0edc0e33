#pragma once

#include "render/text/TextLayout.h"
#include "windows/LogFont.h"

namespace windows {
/// A text in a device context's font: pixels from the start of its baseline, y upwards, before it is turned.
VYR::Text::TextLayout layoutOf(const LOGFONTW& font, const std::wstring& text);
} // namespace windows
