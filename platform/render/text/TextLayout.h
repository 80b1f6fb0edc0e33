// One run of text as placed characters; measuring and drawing share it. The writing begins at the origin and runs along
// x, or downwards with each character centred about the y axis. Any thread.
#pragma once

#include <memory>
#include <vector>

#include "render/geometry/SBox.h"
#include "render/text/FontFace.h"
#include "render/text/TextStyle.h"

namespace VYR::Text {

class TextLayout {
public:
    struct Glyph {
        std::uint32_t Number; ///< in its font
        int Character;        ///< index of the first character that it stands for
        float2 Place;
        float Advance;
    };
    using Contours = std::vector<std::vector<float2>>;

    /// Positions, when given, are the starts of the characters along the writing.
    TextLayout(const TextStyle&, const wchar_t* text, int length, bool kerning, float widthFactor = 1,
               const std::vector<float>* positions = nullptr);

    bool HasFont() const { return mFont != nullptr; }
    const std::vector<Glyph>& Glyphs() const { return mGlyphs; }
    /// To where the next run starts, along the writing.
    float Advance() const { return mAdvance; }
    float Top() const { return mTop; }
    float Bottom() const { return mBottom; }
    /// Of characters and lines.
    const SBox2& Ink() const { return mInk; }
    /// The lines under, through and over the characters that the style asks for, in this order.
    const std::vector<SBox2>& Bars() const { return mBars; }

    /// Closed outlines for each character and each line under, through or over them.
    std::vector<Contours> Outlines(Detail) const;
    /// The ink of each word.
    std::vector<SBox2> Words() const;
    /// Appends the filled outlines as triangles; three numbers a point.
    void AddFaces(Detail, std::vector<float>& points, std::vector<std::uint32_t>& triangles) const;

private:
    float2 Placed(const Glyph& glyph, const float2& p) const {
        return {glyph.Place.x + p.x * mWide + p.y * mEm * mSlant, glyph.Place.y + p.y * mEm};
    }
    void Include(const float2&);
    void AddBar(float y, float thickness);
    /// Of texts seen from afar, or it would fall between the pixels. What it gains lies away from the letters.
    SBox2 Widened(const SBox2& bar, Detail) const;

    std::shared_ptr<FontFace> mFont;
    std::vector<Glyph> mGlyphs;
    std::vector<SBox2> mBars;
    SBox2 mInk;
    float mEm = 0, mWide = 0, mSlant = 0, mAdvance = 0, mTop = 0, mBottom = 0;
};

} // namespace VYR::Text
