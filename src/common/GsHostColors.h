#pragma once

#include "common/GsColorValue.h"

class ZxCmColor;
class ZxCmEntityColor;

/// The host's two colour forms as the system's colour value, and back. Any thread.
void convertEntityColor(GsColorValue& out, const ZxCmEntityColor& color);
/// Unlike the packed form, index 0 means by block and 256 by layer.
void convertCmColor(GsColorValue& out, const ZxCmColor& color);
ZxCmEntityColor entityColor(const GsColorValue& color);
void colorValueToCmColor(const GsColorValue& value, ZxCmColor& out);
