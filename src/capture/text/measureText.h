#pragma once

#include "host/QorInternalServices.h"

// The host's questions about fonts, answered as texts are drawn. Main thread.

/// The box of a text, written as its four corners, and where its characters end. A font file is named by its name, a
/// typeface by its face, with its properties behind it in eight digits where the host has coded them so.
void measureText(const wchar_t* text, const wchar_t* fontName, bool trueType, const ZxGsTextStyleRecord& style,
                 double widthFactor, bool withInk, int32_t count, ZxGePoint3d* inkBox, ZxGePoint3d* box,
                 double* advances);
void measureFont(const ZxGsFontRecord& font, ZxGsFontMetrics& metrics);
double measureCharacter(const ZxGsFontRecord& font, wchar_t character, double height, double widthFactor);
