/*
 * Turns one run of text into placed glyphs and decoration bars, so that measuring and drawing read
 * the same result. The constructor does all the placing: it picks a face, scales it to the cell
 * height, moves a pen along the writing and gathers the ink box. Words, Outlines and AddFaces then
 * only read what it stored. The measuring functions build a short-lived layout or ask the font
 * directly. The process-wide text settings are defined here too.
 */
#include "render/text/TextLayout.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "render/text/TextGlobalSetting.h"
#include "render/text/TextUtilities.h"

namespace VYR::Text {

namespace {

std::vector<float2> Corners(const SBox2& box) {
    return {{box.minX, box.minY}, {box.maxX, box.minY}, {box.maxX, box.maxY}, {box.minX, box.maxY}};
}

/// Slanted and heavy faces of a family have fewer scripts than its plain one.
std::shared_ptr<FontFace> FaceFor(const TextStyle& style, const wchar_t* text, int length) {
    const auto face = FontFace::Find(style);
    // The first character at or above 0x370 stands as a sample for the whole run. Text without one
    // keeps the face that was found, as does upright text up to weight 400.
    const wchar_t* letter = std::find_if(text, text + std::max(length, 0), [](wchar_t c) { return c >= 0x370; });
    if (!face || letter == text + length || (!style.Italic && style.Weight <= 400) || face->HasGlyph(*letter))
        return face;
    TextStyle plainer = style;
    // Bold italic of weight 700 tries upright 700, then upright 400. The constructor slants an
    // upright face when the style is italic, so a swapped run still leans.
    for (const int weight : {style.Weight, 400}) {
        plainer.Italic = 0;
        plainer.Weight = weight;
        if (const auto other = FontFace::Find(plainer); other && other->HasGlyph(*letter))
            return other;
    }
    return face;
}

} // namespace

TextLayout::TextLayout(const TextStyle& style, const wchar_t* text, int length, bool kerning, float widthFactor,
                       const std::vector<float>* positions)
    : mFont(FaceFor(style, text, text ? length : 0)) {
    // With null text or a negative length the layout stays empty with zero advance, yet HasFont
    // can still be true.
    if (!mFont || !text || length < 0)
        return;
    const bool vertical = style.IsVertical();
    // The height is that of the character cell.
    mEm = style.Height / std::max(0.01f, mFont->Ascent + mFont->Descent);
    // With height 16, ascent 1 and descent 0.25, mEm is 12.8, the top 12.8 and the bottom -3.2,
    // which together span the cell again. Only the width factors set mWide apart from mEm.
    mWide = mEm * style.WidthFactor * widthFactor;
    // An italic style on an upright face adds 12 degrees to the oblique angle, about 0.21 units
    // sideways for each unit up.
    mSlant =
        std::tan((style.Oblique + (style.Italic && !mFont->Italic ? 12.0f : 0.0f)) * std::numbers::pi_v<float> / 180);
    mTop = mEm * mFont->Ascent;
    mBottom = -mEm * mFont->Descent;
    const std::vector<FontFace::Placed> placed = mFont->Place(text, length, kerning && !vertical);
    mGlyphs.reserve(placed.size());
    for (const FontFace::Placed& p : placed) {
        const float wide = p.Advance * mWide;
        // The pen position holds unless the caller gave a start for this character. Glyphs past
        // the end of a short list continue from the pen.
        float start = mAdvance;
        if (positions && p.Character < static_cast<int>(positions->size()))
            start = (*positions)[static_cast<std::size_t>(p.Character)];
        Glyph glyph{p.Glyph, p.Character, {start, 0}, wide * style.Tracking};
        if (!vertical) {
            mAdvance = start + glyph.Advance;
        } else if (wide == 0 && !mGlyphs.empty()) {
            // An accent stays with its letter.
            const Glyph& letter = mGlyphs.back();
            glyph.Place = {-letter.Place.x, letter.Place.y};
        } else {
            // Centres the character about the axis and puts its cell top at the start. With width
            // 10, top 12.8, start 16, height 16 and tracking 1, the place is (-5, -28.8) before
            // any shift and the next start is 32.
            glyph.Place = {-wide / 2, -start - mTop};
            glyph.Advance = style.Height * style.Tracking;
            mAdvance = start + glyph.Advance;
        }
        glyph.Place = glyph.Place + float2(p.ShiftX * mWide, p.ShiftY * mEm);
        // A blank has an inverted box and must not enlarge the ink. Which corners lie farthest out
        // depends on the sign of the slant, so all four are taken.
        if (const SBox2 ink = mFont->Ink(p.Glyph); ink.minX <= ink.maxX)
            for (const float2& corner : Corners(ink))
                Include(Placed(glyph, corner));
        mGlyphs.push_back(glyph);
    }
    if (vertical)
        return;
    const float thickness = 0.05f * mEm;
    if (style.Underline)
        AddBar(-0.12f * mEm, thickness);
    if (style.StrikeOut)
        AddBar(0.26f * mEm, thickness);
    if (style.Overline)
        AddBar(mTop, thickness);
}

void TextLayout::Include(const float2& p) {
    mInk = {std::min(mInk.minX, p.x), std::min(mInk.minY, p.y), std::max(mInk.maxX, p.x), std::max(mInk.maxY, p.y)};
}

// A glyph without ink ends the word, and the next one with ink opens a new box, so several blanks
// in a row yield no empty words.
std::vector<SBox2> TextLayout::Words() const {
    std::vector<SBox2> words;
    bool isBegun = false;
    for (const Glyph& glyph : mGlyphs) {
        const SBox2 ink = mFont->Ink(glyph.Number);
        if (ink.minX > ink.maxX) { // a blank
            isBegun = false;
            continue;
        }
        const float2 low = Placed(glyph, {ink.minX, ink.minY}), high = Placed(glyph, {ink.maxX, ink.maxY});
        const SBox2 own{low.x, low.y, high.x, high.y};
        if (!isBegun)
            words.push_back(own);
        SBox2& word = words.back();
        word = {std::min(word.minX, own.minX), std::min(word.minY, own.minY), std::max(word.maxX, own.maxX),
                std::max(word.maxY, own.maxY)};
        isBegun = true;
    }
    return words;
}

// Needs the final advance, so it is called after all glyphs are placed. The ink box takes in the
// bar at its normal thickness, without what Widened adds later.
void TextLayout::AddBar(float y, float thickness) {
    if (mAdvance <= 0)
        return;
    mBars.push_back({0, y - thickness / 2, mAdvance, y + thickness / 2});
    Include({mBars.back().minX, mBars.back().minY});
    Include({mBars.back().maxX, mBars.back().maxY});
}

std::vector<TextLayout::Contours> TextLayout::Outlines(Detail detail) const {
    std::vector<Contours> all;
    for (const Glyph& glyph : mGlyphs) {
        Contours& own = all.emplace_back(mFont->Outline(glyph.Number, detail).Contours);
        for (std::vector<float2>& contour : own)
            for (float2& p : contour)
                p = Placed(glyph, p);
    }
    for (const SBox2& bar : mBars)
        all.push_back({Corners(Widened(bar, detail))});
    return all;
}

SBox2 TextLayout::Widened(const SBox2& bar, Detail detail) const {
    // If LeastStroke gave 0.1 at mEm 12.8, the least thickness would be 1.28 and a bar of 0.64
    // would gain 0.64. A bar that is thick enough gains nothing.
    const float gain = std::max(0.0f, LeastStroke(detail) * mEm - (bar.maxY - bar.minY));
    return bar.minY < 0 ? SBox2{bar.minX, bar.minY - gain, bar.maxX, bar.maxY}
                        : SBox2{bar.minX, bar.minY, bar.maxX, bar.maxY + gain};
}

void TextLayout::AddFaces(Detail detail, std::vector<float>& points, std::vector<std::uint32_t>& triangles) const {
    const auto add = [&](std::span<const float2> corners, std::span<const std::uint32_t> numbers, const auto& place) {
        // The lists may already hold data, so the numbers are shifted by the points present. With
        // 12 floats there, base is 4 and the rectangle 0,1,2,0,2,3 becomes 4,5,6,4,6,7.
        const std::size_t base = points.size() / 3, first = triangles.size();
        points.resize(points.size() + 3 * corners.size());
        float* point = &points[3 * base];
        for (const float2& corner : corners) {
            const float2 p = place(corner);
            *point++ = p.x;
            *point++ = p.y;
            *point++ = 0;
        }
        triangles.resize(first + numbers.size());
        std::ranges::transform(numbers, triangles.begin() + static_cast<std::ptrdiff_t>(first),
                               [=](std::uint32_t i) { return static_cast<std::uint32_t>(base) + i; });
    };
    for (const Glyph& glyph : mGlyphs) {
        const FontFace::Shape& shape = mFont->Outline(glyph.Number, detail);
        if (!shape.Triangles.empty())
            add(shape.Points, shape.Triangles, [&](const float2& p) { return Placed(glyph, p); });
    }
    constexpr std::uint32_t rectangle[] = {0, 1, 2, 0, 2, 3};
    for (const SBox2& bar : mBars)
        add(Corners(Widened(bar, detail)), rectangle, [](const float2& p) { return p; });
}

std::atomic<int> TextGlobalSetting::Misc[4] = {2, 0, 0, 0};
std::vector<std::wstring>& TextGlobalSetting::SHFontDirectories() {
    static std::vector<std::wstring> folders;
    return folders;
}
FontDeviceSetting& TextGlobalSetting::GetFontDeviceSetting() {
    static FontDeviceSetting setting;
    return setting;
}
void FontDeviceSetting::FontAlternateFunction(AFontAlternate* alternate) { mAlternate = alternate; }
void TextGlobalSetting::InitializeDevice(AVirtualDevice*) {}
void TextGlobalSetting::ReleaseDevice() {}
const TextStyle& TextGlobalSetting::DefaultStyle() {
    static const TextStyle style{};
    return style;
}

bool TextUtilities::GetTextExtents(const TextStyle& style, bool, bool, bool horizontal, const TextString& text,
                                   float widthFactor, int mode, bool misc, SBox2* first, SBox2* second,
                                   double* advances) {
    TextStyle downwards;
    if (!horizontal && !style.IsVertical()) {
        downwards = style;
        downwards.Rotation = 90;
    }
    const TextLayout layout(horizontal || style.IsVertical() ? style : downwards, text.Data(), text.Length(), misc,
                            widthFactor);
    if (!layout.HasFont())
        return false;
    const SBox2& ink = layout.Ink();
    if (first)
        *first = ink;
    if (second)
        *second = mode == 1 && ink.minX <= ink.maxX ? ink : SBox2{0, layout.Bottom(), layout.Advance(), layout.Top()};
    if (advances) {
        // The array needs room for every character of the text. A glyph that stands for several
        // books its advance on the first: 9 units for two characters give 9 and 0.
        std::fill(advances, advances + text.Length(), 0.0);
        for (const TextLayout::Glyph& glyph : layout.Glyphs())
            advances[glyph.Character] += glyph.Advance;
    }
    return true;
}

float TextUtilities::GetCharWidthW(const TextStyle& style, bool, bool, wchar_t character, float widthFactor) {
    return TextLayout(style, &character, 1, false, widthFactor).Advance();
}

// Inverts the scaling of the layout. With ascent 1, descent 0.25 and capital height 0.7, capitals
// of 7 need a cell of 12.5, since the em is then 10. Without a font the input comes back
// unchanged.
float TextUtilities::CapHeightToHeight(const TextStyle& style, float capHeight) {
    const auto font = FontFace::Find(style);
    return font ? capHeight * (font->Ascent + font->Descent) / font->CapHeight : capHeight;
}

int TextUtilities::GetFontEmSquareSize(const TextStyle& style) {
    const auto font = FontFace::Find(style);
    return font ? font->UnitsPerEm : 2048;
}

bool TextUtilities::FontMetrics(const TextStyle& style, Metrics& metrics) {
    const auto font = FontFace::Find(style);
    if (!font)
        return false;
    // The same scale as in TextLayout, so ascent and first leading normally add up to the cell
    // height, and the line gap comes on top.
    const double em = style.Height / std::max(0.01f, font->Ascent + font->Descent);
    metrics = Metrics();
    metrics.Ascent = em * font->Ascent;
    metrics.ExternalLeading1 = em * font->Descent;
    metrics.ExternalLeading2 = em * font->LineGap;
    metrics.Third = style.Height;
    metrics.Fourth = em;
    metrics.Fifth = -em * font->Descent;
    return true;
}

// Asks the style's own face only. A layout may still show the character from a plainer face.
bool TextUtilities::HasGlyph(const TextStyle& style, wchar_t character) {
    const auto font = FontFace::Find(style);
    return font && font->HasGlyph(character);
}

} // namespace VYR::Text
