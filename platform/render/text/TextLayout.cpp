#include "render/text/TextLayout.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "render/text/FontFace.h"
#include "render/text/TextGlobalSetting.h"
#include "render/text/TextUtilities.h"

namespace VYR::Text {

TextLayout::TextLayout(const TextStyle& style, const wchar_t* text, int length, bool kerning, bool outlines,
                       float widthFactor, const std::vector<float>* positions)
    : mFont(FontFace::Find(style)) {
    if (!mFont || !text || length < 0)
        return;
    // The height is that of the character cell.
    const float em = style.Height / std::max(0.01f, mFont->Ascent + mFont->Descent);
    const float wide = em * style.WidthFactor * widthFactor;
    const float slant =
        std::tan((style.Oblique + (style.Italic && !mFont->Italic ? 12.0f : 0.0f)) * std::numbers::pi_v<float> / 180);
    mTop = em * mFont->Ascent;
    mBottom = -em * mFont->Descent;
    for (const FontFace::Placed& placed : mFont->Place(text, length, kerning)) {
        Glyph glyph;
        glyph.Character = placed.Character;
        glyph.Advance = placed.Advance * wide * style.Tracking;
        glyph.X = mAdvance;
        if (positions && placed.Character < static_cast<int>(positions->size()))
            glyph.X = (*positions)[static_cast<std::size_t>(placed.Character)];
        glyph.Open = style.ShapeFont != 0;
        mAdvance = glyph.X + glyph.Advance;
        const FontFace::Shape& shape = mFont->Outline(placed.Glyph);
        const auto place = [&](const float2& p) {
            const float y = (p.y + placed.ShiftY) * em;
            return float2(glyph.X + (p.x + placed.ShiftX) * wide + y * slant, y);
        };
        if (shape.Box.minX <= shape.Box.maxX)
            for (const float2& corner :
                 {float2(shape.Box.minX, shape.Box.minY), float2(shape.Box.maxX, shape.Box.minY),
                  float2(shape.Box.minX, shape.Box.maxY), float2(shape.Box.maxX, shape.Box.maxY)}) {
                const float2 p = place(corner);
                mInk.minX = std::min(mInk.minX, p.x);
                mInk.minY = std::min(mInk.minY, p.y);
                mInk.maxX = std::max(mInk.maxX, p.x);
                mInk.maxY = std::max(mInk.maxY, p.y);
            }
        if (outlines) {
            for (const std::vector<float2>& contour : shape.Contours) {
                std::vector<float2>& out = glyph.Contours.emplace_back();
                for (const float2& p : contour)
                    out.push_back(place(p));
                if (glyph.Open && !out.empty())
                    out.push_back(out.front());
            }
            if (!glyph.Open)
                for (const float2& p : shape.Triangles)
                    glyph.Triangles.push_back(place(p));
        }
        mGlyphs.push_back(std::move(glyph));
    }
    const float thickness = 0.05f * em;
    if (style.Underline)
        AddBar(-0.12f * em, thickness, outlines);
    if (style.StrikeOut)
        AddBar(0.26f * em, thickness, outlines);
    if (style.Overline)
        AddBar(mTop, thickness, outlines);
}

void TextLayout::AddBar(float y, float thickness, bool outlines) {
    if (mAdvance <= 0)
        return;
    const float2 a(0, y - thickness / 2), b(mAdvance, y - thickness / 2), c(mAdvance, y + thickness / 2),
        d(0, y + thickness / 2);
    mInk.minX = std::min(mInk.minX, a.x);
    mInk.minY = std::min(mInk.minY, a.y);
    mInk.maxX = std::max(mInk.maxX, c.x);
    mInk.maxY = std::max(mInk.maxY, c.y);
    if (!outlines)
        return;
    Glyph bar;
    bar.Character = -1;
    bar.Contours = {{a, b, c, d}};
    bar.Triangles = {a, b, c, a, c, d};
    mGlyphs.push_back(std::move(bar));
}

int TextGlobalSetting::Misc[4] = {2, 0, 0, 0};
std::vector<std::wstring>& TextGlobalSetting::SHFontDirectories() {
    static std::vector<std::wstring>& folders = *new std::vector<std::wstring>;
    return folders;
}
FontDeviceSetting& TextGlobalSetting::GetFontDeviceSetting() {
    static FontDeviceSetting& setting = *new FontDeviceSetting;
    return setting;
}
void FontDeviceSetting::FontAlternateFunction(AFontAlternate* alternate) { mAlternate = alternate; }
void TextGlobalSetting::InitializeDevice(AVirtualDevice*) {}
void TextGlobalSetting::ReleaseDevice() {}
const TextStyle& TextGlobalSetting::DefaultStyle() {
    static const TextStyle& style = *new TextStyle;
    return style;
}

bool TextUtilities::GetTextExtents(const TextStyle& style, bool, bool, bool vertical, const TextString& text,
                                   float widthFactor, int mode, bool misc, SBox2* first, SBox2* second,
                                   double* advances) {
    const TextLayout layout(style, text.Data(), text.Length(), misc, false, widthFactor);
    if (!layout.HasFont())
        return false;
    const SBox2& ink = layout.Ink();
    if (first)
        *first = ink;
    if (second) {
        *second = {0, layout.Bottom(), layout.Advance(), layout.Top()};
        if (vertical) {
            // Characters stand below each other.
            const float cell = layout.Top() - layout.Bottom();
            *second = {0, -cell * static_cast<float>(text.Length()), cell, 0};
        } else if (mode == 1 && ink.minX <= ink.maxX) {
            second->minX = std::min(second->minX, ink.minX);
            second->minY = std::min(second->minY, ink.minY);
            second->maxX = std::max(second->maxX, ink.maxX);
            second->maxY = std::max(second->maxY, ink.maxY);
        }
    }
    if (advances) {
        std::fill(advances, advances + text.Length(), 0.0);
        for (const TextLayout::Glyph& glyph : layout.Glyphs())
            if (glyph.Character >= 0 && glyph.Character < text.Length())
                advances[glyph.Character] += glyph.Advance;
    }
    return true;
}

float TextUtilities::GetCharWidthW(const TextStyle& style, bool, bool, wchar_t character, float widthFactor) {
    return TextLayout(style, &character, 1, false, false, widthFactor).Advance();
}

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

bool TextUtilities::HasGlyph(const TextStyle& style, wchar_t character) {
    const auto font = FontFace::Find(style);
    return font && font->HasGlyph(character);
}

} // namespace VYR::Text
