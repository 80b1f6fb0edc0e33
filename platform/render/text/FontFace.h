// Fonts of this machine by name, with their measures and outlines in units of the em square. Any thread.
#pragma once

#include <memory>
#include <vector>

#include "render/geometry/SBox.h"
#include "render/text/TextStyle.h"

namespace VYR::Text {

/// How closely outlines follow their curves, and how heavy their strokes are at least: for characters of a few pixels,
/// of some, and so on to large ones, which are as the font has them.
enum class Detail { Rough, Small, Medium, Large, Fine };
/// A pixel in the smallest characters of such detail, or strokes would fall between the pixels. In em squares.
constexpr float LeastStroke(Detail detail) {
    constexpr float least[] = {0.113f, 0.084f, 0.053f, 0.033f, 0};
    return least[static_cast<int>(detail)];
}

class FontFace {
public:
    /// The face for a style, or the best substitute; null when there are no fonts at all.
    static std::shared_ptr<FontFace> Find(const TextStyle&);
    /// The family most like the style's that has the character; empty when there is none.
    static KString FamilyWith(wchar_t, const TextStyle&);
    /// Accents, joiners and control characters are none: they go with the character before them.
    static bool IsSign(wchar_t);
    virtual ~FontFace() = default;

    struct Shape {
        std::vector<std::vector<float2>> Contours;
        std::vector<float2> Points;
        std::vector<std::uint32_t> Triangles; ///< the filled outline: three points each
    };
    struct Placed {
        std::uint32_t Glyph;
        int Character; ///< the first that it stands for
        float Advance, ShiftX, ShiftY;
    };
    /// Stays as long as the face.
    virtual const Shape& Outline(std::uint32_t glyph, Detail) = 0;
    /// Empty for a glyph without ink.
    virtual SBox2 Ink(std::uint32_t glyph) = 0;
    /// In the order in which they are shown; tabs and line feeds are gaps, other control characters nothing.
    virtual std::vector<Placed> Place(const wchar_t* text, int length, bool kerning) = 0;
    virtual bool HasGlyph(wchar_t) = 0;

    int UnitsPerEm = 2048;
    float Ascent = 0.8f, Descent = 0.2f, LineGap = 0, CapHeight = 0.7f;
    bool Italic = false, Bold = false;
};

} // namespace VYR::Text
