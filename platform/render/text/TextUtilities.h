// Measures text; agrees with what text nodes draw. Any thread.
#pragma once

#include "render/geometry/SBox.h"
#include "render/text/TextStyle.h"

namespace VYR::Text {

class TextUtilities {
public:
    /// One run from its insertion point, y up. `second`: x from 0 to the advance along the writing, y from the lowest
    /// to the highest part of a character; in mode 1 the ink, if there is any. `first`: always the ink. False only when
    /// the font can't be used.
    static bool GetTextExtents(const TextStyle&, bool, bool, bool horizontal, const TextString&, float widthFactor,
                               int mode, bool misc, SBox2* first, SBox2* second, double* advances = nullptr);
    static float GetCharWidthW(const TextStyle&, bool, bool, wchar_t, float widthFactor);
    /// Cell height whose capitals are that high.
    static float CapHeightToHeight(const TextStyle&, float capHeight);
    /// 2048 when unknown.
    static int GetFontEmSquareSize(const TextStyle&);

    /// Line height = ascent + both leadings; third: cell height; fifth: descent, below zero.
    struct Metrics {
        double Ascent = 0, ExternalLeading1 = 0, ExternalLeading2 = 0, Third = 0, Fourth = 0, Fifth = 0;
        std::uint16_t Words[4] = {};
    };
    static bool FontMetrics(const TextStyle&, Metrics&);
    static bool HasGlyph(const TextStyle&, wchar_t);
};

} // namespace VYR::Text
