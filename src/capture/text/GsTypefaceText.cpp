#include "capture/text/GsTypefaceText.h"

#include "capture/text/itemizeTextScripts.h"
#include "capture/text/parseTextControlCodes.h"
#include "render/text/TextLayout.h"
#include "render/text/TextUtilities.h"
#include "windows/TextServices.h"

#include <cwchar>
#include <numbers>

GsTextPlace::GsTextPlace(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                         const ZxGiTextStyle& style)
    : origin(position), x(direction.normal()), y(normal.normal().crossProduct(x).normal()) {
    if (style.isBackward())
        x = x * -1.0;
    if (style.isUpsideDown())
        y = y * -1.0;
}

namespace {

VYR::Text::TextStyle renderStyle(const ZxGiTextStyle& style, const std::wstring& typeface, bool bold, bool italic) {
    VYR::Text::TextStyle made;
    made.FontName = typeface;
    made.Weight = bold ? 700 : 400;
    made.Italic = italic;
    made.WidthFactor = float(style.xScale());
    made.Tracking = float(style.trackingPercent());
    made.Oblique = float(style.obliquingAngle() * 180 / std::numbers::pi);
    made.StrikeOut = style.isThirdLineOn();
    made.Height = VYR::Text::TextUtilities::CapHeightToHeight(made, float(style.textSize()));
    return made;
}

} // namespace

GsCapturedText::GsCapturedText(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                               const wchar_t* text, int32_t length, bool raw, const ZxGiTextStyle& style,
                               const double* advances)
    : place(position, normal, direction, style), normal(normal),
      string(text, std::min(size_t(uint32_t(length)), std::wcslen(text))), raw(raw) {
    std::wstring name;
    uint8_t bold = 0, italic = 0;
    int32_t charset = 0;
    ZxGiFontPitch pitch = kPitchDefault;
    ZxGiFontFamily family = kFamilyDoNotCare;
    style.font(name, bold, italic, charset, pitch, family);
    if (name.empty())
        return;
    // The renderer places characters as they come.
    if (std::ranges::any_of(windows::ScriptItemize(string), &windows::ScriptItem::rightToLeft))
        itemizeTextScripts(string);
    typeface = GsTypefaceText{.place = place, .string = string, .font = renderStyle(style, name, bold, italic)};
    typeface->raw = raw;
    typeface->vertical = style.isVertical();
    typeface->underline = style.isUnderlined();
    typeface->overline = style.isOverlined();
    if (!(style.loadStyleRec(nullptr) & 1))
        typeface->string.clear();
    if (raw && advances) {
        float at = 0;
        for (size_t i = 0; i < string.size(); ++i) {
            typeface->starts.push_back(at);
            at += float(advances[i]);
        }
    }
}

std::vector<ZxGePoint3d> GsTypefaceText::triangles() const {
    std::vector<ZxGePoint3d> corners;
    std::wstring rest = string; // control codes are rewritten in place
    VYR::Text::TextStyle style = font;
    bool under = underline, over = overline;
    double along = 0;
    for (bool more = true; more && !rest.empty();) {
        style.Underline = under;
        style.Overline = over;
        auto count = int32_t(rest.size());
        uint32_t resume = 0;
        more = !raw && parseTextControlCodes(rest.data(), count, resume, vertical, under, over);
        std::vector<float> places = starts;
        const VYR::Text::TextLayout layout(style, rest.c_str(), more ? int32_t(std::wcslen(rest.c_str())) : count, true,
                                           true, 1, places.empty() ? nullptr : &places);
        for (const auto& glyph : layout.Glyphs())
            for (const auto& corner : glyph.Triangles)
                corners.push_back(place.at(along + corner.x, corner.y));
        along += layout.Advance();
        if (more)
            rest.erase(0, resume);
    }
    return corners;
}

std::vector<int32_t> GsTypefaceText::faceList(size_t corners) {
    std::vector<int32_t> faces;
    faces.reserve(corners / 3 * 4);
    for (int32_t i = 0; i + 2 < int32_t(corners); i += 3)
        faces.insert(faces.end(), {3, i, i + 1, i + 2});
    return faces;
}
