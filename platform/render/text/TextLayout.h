// One run of text as placed characters with their outlines; measuring and drawing share it. Any thread.
#pragma once

#include <memory>
#include <vector>

#include "render/geometry/SBox.h"
#include "render/text/TextStyle.h"

namespace VYR::Text {

class FontFace;

class TextLayout {
public:
    struct Glyph {
        int Character = 0; ///< index of the first character that it stands for
        float X = 0, Advance = 0;
        std::vector<std::vector<float2>> Contours;
        std::vector<float2> Triangles; ///< the filled outline, three corners each
        bool Open = false;             ///< a stroke, not an outline
    };

    /// Without outlines only places and boxes are made. Positions, when given, are the starts of the characters.
    TextLayout(const TextStyle&, const wchar_t* text, int length, bool kerning, bool outlines = true,
               float widthFactor = 1, const std::vector<float>* positions = nullptr);

    bool HasFont() const { return mFont != nullptr; }
    const std::vector<Glyph>& Glyphs() const { return mGlyphs; }
    /// To where the next run starts.
    float Advance() const { return mAdvance; }
    float Top() const { return mTop; }
    float Bottom() const { return mBottom; }
    const SBox2& Ink() const { return mInk; }

private:
    void AddBar(float y, float thickness, bool outlines);

    std::shared_ptr<FontFace> mFont;
    std::vector<Glyph> mGlyphs;
    SBox2 mInk;
    float mAdvance = 0, mTop = 0, mBottom = 0;
};

} // namespace VYR::Text
