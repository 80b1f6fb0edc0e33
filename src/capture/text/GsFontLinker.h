#pragma once

#include "render/text/TextStyle.h"

#include <cstdint>

/// Tells how many characters of a text one font shows next. When the style's own lacks them, the style gets one that
/// has them, with capitals as high as those around. Any thread.
int splitTextByFontLink(const wchar_t* text, int length, VYR::Text::TextStyle& style);
/// Unknown ones become the default.
uint8_t normalizeFontCharset(int32_t charset);

/// From now on the text engine asks the host for the font that stands in for a missing one, unless it has folders of
/// shape fonts of its own. Main thread.
void installFontAlternate();
