#include "capture/text/GsTextRuns.h"

#include "capture/text/GsFontLinker.h"
#include "capture/text/itemizeTextScripts.h"
#include "capture/text/parseTextControlCodes.h"
#include "drawables/primitives/GsTextDrawable.h"
#include "host/ZxGiTextStyle.h"
#include "render/text/TextGlobalSetting.h"
#include "render/text/TextUtilities.h"

#include <algorithm>
#include <cmath>
#include <cwchar>
#include <numbers>

using VYR::Text::TextStyle;
using VYR::Text::TextUtilities;

namespace {

/// What the style says about its typeface.
struct Typeface {
    explicit Typeface(const ZxGiTextStyle& style) {
        uint8_t bold = 0, italic = 0;
        int32_t charset = 0;
        ZxGiFontPitch pitch = kPitchDefault;
        ZxGiFontFamily family = kFamilyDoNotCare;
        style.font(font.faceName, bold, italic, charset, pitch, family);
        font.weight = bold ? 700 : 400;
        font.italic = italic != 0;
        font.charSet = normalizeFontCharset(charset);
        font.pitchAndFamily = getPitchAndFamilyValueFromEnum(pitch, family);
    }

    LOGFONTW font;
};

TextStyle renderStyle(const ZxGiTextStyle& style, const LOGFONTW& font) {
    TextStyle made;
    made.FontName = font.faceName;
    made.Weight = font.weight;
    made.Italic = font.italic;
    made.CharSet = font.charSet;
    made.WidthFactor = float(style.xScale());
    made.Tracking = float(style.trackingPercent());
    made.Oblique = float(style.obliquingAngle() * 180 / std::numbers::pi);
    made.StrikeOut = style.isThirdLineOn();
    if (style.isVertical())
        made.Rotation = 90;
    made.Height = TextUtilities::CapHeightToHeight(made, float(style.textSize()));
    return made;
}

bool mayRunRightToLeft(wchar_t c) { return c >= 0x590; }

} // namespace

std::optional<GsTextRuns> GsTextRuns::make(const ZxGePoint3d& position, const ZxGeVector3d& normal,
                                           const ZxGeVector3d& direction, const wchar_t* text, int32_t length, bool raw,
                                           const ZxGiTextStyle& style, const double* starts, uint32_t drawFlags) {
    const Typeface typeface(style);
    if (typeface.font.faceName.empty())
        return std::nullopt;
    GsTextRuns runs;
    if (!(style.loadStyleRec(nullptr) & 1))
        return runs;
    installFontAlternate();
    runs.m_position = position;
    runs.m_normal = normal;
    runs.m_direction = direction;
    runs.m_size = float(style.textSize());
    runs.m_style = renderStyle(style, typeface.font);
    runs.m_textFlags = (style.isUpsideDown() ? GsTextDrawable::kUpsideDown : 0) |
                       (style.isBackward() ? GsTextDrawable::kBackward : 0) |
                       (style.isVertical() ? GsTextDrawable::kVertical : 0);
    runs.m_drawFlags = drawFlags;

    std::wstring shown(text, wcsnlen(text, uint32_t(length)));
    bool underline = style.isUnderlined(), overline = style.isOverlined();
    if (raw && starts) {
        runs.m_starts.assign(starts, starts + shown.size());
        runs.m_runs.push_back({std::move(shown), underline, overline, {}});
        return runs;
    }
    // The renderer places characters as they come.
    if (std::ranges::any_of(shown, mayRunRightToLeft))
        itemizeTextScripts(shown);
    wchar_t* rest = shown.data();
    auto count = int32_t(shown.size());
    for (bool more = true; more;) {
        const bool under = underline, over = overline;
        int32_t left = count;
        uint32_t resume = 0;
        more = !raw && parseTextControlCodes(rest, left, resume, style.isVertical(), underline, overline);
        const wchar_t* run = rest;
        for (int remaining = more ? int(std::wcslen(run)) : left; remaining > 0;) {
            LOGFONTW font = typeface.font;
            int together = remaining;
            const bool isLinked = GsFontLinker::get().nextRun(fontContext(), run, remaining, together, font);
            runs.m_runs.push_back(
                {std::wstring(run, size_t(together)), under, over, isLinked ? font.faceName : std::wstring()});
            run += together;
            remaining -= together;
        }
        rest += resume;
        count -= int32_t(resume);
    }
    return runs;
}

void GsTextRuns::draw(const std::function<void(GsPtr<GsTextDrawable>)>& add) const {
    const bool vertical = m_textFlags & GsTextDrawable::kVertical;
    ZxGeVector3d along = m_direction.normal();
    if (vertical)
        along = m_normal.normal().crossProduct(along).normal() * -1.0;
    if (m_textFlags & (vertical ? GsTextDrawable::kUpsideDown : GsTextDrawable::kBackward))
        along = along * -1.0;
    ZxGePoint3d position = m_position;
    for (const Run& run : m_runs) {
        TextStyle style = m_style;
        style.Underline = run.underline;
        style.Overline = run.overline;
        if (!run.fontName.empty()) {
            style.FontName = run.fontName;
            style.Height = TextUtilities::CapHeightToHeight(style, m_size);
        }
        if (!m_starts.empty())
            add(new GsBoundTextDrawable(position, m_normal, m_direction, run.text, m_textFlags, style, m_drawFlags,
                                        m_starts));
        else
            add(new GsTextDrawable(position, m_normal, m_direction, run.text, m_textFlags, style, m_drawFlags));
        if (&run == &m_runs.back())
            break;
        VYR::Objects::SBox2 box;
        if (TextUtilities::GetTextExtents(style, false, false, !vertical, run.text.c_str(), 1, 0,
                                          VYR::Text::TextGlobalSetting::Misc[0] != 0, nullptr, &box))
            position = position + along * double(box.maxX);
    }
}

ZxGeMatrix3d shapeTextTransform(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                                const ZxGiTextStyle& style) {
    double height = style.textSize(), width = style.xScale() * height, slant = style.obliquingAngle();
    if (style.isUpsideDown()) {
        height = -height;
        slant = -slant;
    }
    if (style.isBackward()) {
        width = -width;
        slant = -slant;
    }
    ZxGeMatrix3d shear, place;
    shear.entry[0][0] = width;
    shear.entry[1][1] = height;
    shear.entry[0][1] = std::tan(slant) * height;
    const ZxGeVector3d x = direction.normal(), z = normal.normal();
    place.setCoordSystem(position, x, z.crossProduct(x).normal(), z);
    return place * shear;
}
