/*
 * Breaks a text into runs with one font and one set of lines each, and places them behind each
 * other. make cuts the text at control codes, brings the parts into the order in which they are
 * shown and then splits them by font; draw later makes one drawable for each run. Styles without a
 * typeface get no runs, and shapeTextTransform gives the matrix for shape text.
 */
#include "capture/text/GsTextRuns.h"

#include "capture/text/GsFontLinker.h"
#include "capture/text/parseTextControlCodes.h"
#include "drawables/primitives/GsTextDrawable.h"
#include "host/ZxGiTextStyle.h"
#include "render/text/TextGlobalSetting.h"
#include "render/text/TextUtilities.h"
#include "windows/TextServices.h"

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
        // The host's number may be anything; unknown ones become 1 here, before they reach the
        // renderer.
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
    // The host has radians and the renderer degrees: 0.2618 becomes 15.
    made.Oblique = float(style.obliquingAngle() * 180 / std::numbers::pi);
    made.StrikeOut = style.isThirdLineOn();
    if (style.isVertical())
        made.Rotation = 90;
    // Comes last, because the conversion from the height of capitals reads the font fields set
    // above.
    made.Height = TextUtilities::CapHeightToHeight(made, float(style.textSize()));
    return made;
}

// A coarse filter: right-to-left scripts start with Hebrew at 0x590. Chinese passes as well, which
// costs only a needless reordering.
bool mayRunRightToLeft(wchar_t c) { return c >= 0x590; }

} // namespace

/// The renderer places characters as they come.
std::vector<GsTextRuns::Run> GsTextRuns::inShownOrder(std::vector<Run> written) {
    std::wstring text;
    std::vector<const Run*> partOf;
    for (const Run& part : written) {
        text += part.text;
        // Resizing fills just the new places, so each character points to its part: "ab" and "c"
        // give the first part twice, then the second. The parts mustn't move while these pointers
        // are in use.
        partOf.resize(text.size(), &part);
    }
    if (std::ranges::none_of(text, mayRunRightToLeft))
        return written;
    std::vector<Run> shown;
    for (const windows::ShownRun& run : windows::shownRuns(text))
        for (size_t i = 0; i < run.text.size(); ++i) {
            // The place leads from a shown character back to the written one, whose part knows its
            // lines.
            const Run& part = *partOf[size_t(run.places[i])];
            // Parts differ only in underline and overline, so other fields needn't be compared.
            // Starts are dropped, which is why placed texts don't come here.
            if (shown.empty() || shown.back().style.Underline != part.style.Underline ||
                shown.back().style.Overline != part.style.Overline)
                shown.push_back({{}, part.style, {}});
            shown.back().text += run.text[i];
        }
    return shown;
}

std::optional<GsTextRuns> GsTextRuns::make(const ZxGePoint3d& position, const ZxGeVector3d& normal,
                                           const ZxGeVector3d& direction, const wchar_t* text, int32_t length, bool raw,
                                           const ZxGiTextStyle& style, const double* starts, uint32_t drawFlags) {
    const Typeface typeface(style);
    if (typeface.font.faceName.empty())
        return std::nullopt;
    GsTextRuns runs;
    // Returns runs without content and not nullopt: the text counts as handled, and the caller
    // doesn't turn to shapes.
    if (!(style.loadStyleRec(nullptr) & 1))
        return runs;
    // Done before renderStyle, the first step that may need a font.
    installFontAlternate();
    runs.m_position = position;
    runs.m_normal = normal;
    runs.m_direction = direction;
    runs.m_textFlags = (style.isUpsideDown() ? GsTextDrawable::kUpsideDown : 0) |
                       (style.isBackward() ? GsTextDrawable::kBackward : 0) |
                       (style.isVertical() ? GsTextDrawable::kVertical : 0);
    runs.m_drawFlags = drawFlags;

    // A copy, because the parser works on a buffer it may write to. A length of -1 becomes the
    // largest bound, and the null ends the text.
    std::wstring shown(text, wcsnlen(text, uint32_t(length)));
    TextStyle look = renderStyle(style, typeface.font);
    bool underline = style.isUnderlined(), overline = style.isOverlined();
    std::vector<Run> parts;
    wchar_t* rest = shown.data();
    auto count = int32_t(shown.size());
    for (bool more = true; more;) {
        // Taken over before the parser runs, as that changes the two flags for the part that
        // follows. If a code between "ab" and "cd" turns underline on, only "cd" gets it.
        look.Underline = underline;
        look.Overline = overline;
        int32_t left = count;
        uint32_t resume = 0;
        more = !raw && parseTextControlCodes(rest, left, resume, style.isVertical(), underline, overline);
        // If more follows, the part ends at a null in the buffer; the last part is measured by the
        // count left over.
        parts.push_back({std::wstring(rest, more ? std::wcslen(rest) : size_t(left)), look, {}});
        rest += resume;
        count -= int32_t(resume);
    }
    // Starts belong to characters by number, which holds only for raw text, where no codes are
    // removed.
    const bool isPlaced = raw && starts;
    if (!isPlaced)
        parts = inShownOrder(std::move(parts));
    for (const Run& part : parts)
        for (int begin = 0, together = 0; begin < int(part.text.size()); begin += together) {
            Run& run = runs.m_runs.emplace_back();
            // Every piece begins with the part's own style, since splitTextByFontLink may have
            // given the piece before another font and height.
            run.style = part.style;
            together = splitTextByFontLink(part.text.c_str() + begin, int(part.text.size()) - begin, run.style);
            run.text = part.text.substr(size_t(begin), size_t(together));
            // Raw text is a single part, so begin counts from the start of the whole text and fits
            // the array.
            if (isPlaced)
                run.starts.assign(starts + begin, starts + begin + together);
        }
    return runs;
}

void GsTextRuns::draw(const std::function<void(GsPtr<GsTextDrawable>)>& add) const {
    const bool vertical = m_textFlags & GsTextDrawable::kVertical;
    ZxGeVector3d along = m_direction.normal();
    // Vertical text runs downwards: normal (0,0,1) and direction (1,0,0) give (0,1,0), turned
    // round to (0,-1,0).
    if (vertical)
        along = m_normal.normal().crossProduct(along).normal() * -1.0;
    if (m_textFlags & (vertical ? GsTextDrawable::kUpsideDown : GsTextDrawable::kBackward))
        along = along * -1.0;
    ZxGePoint3d position = m_position;
    for (const Run& run : m_runs) {
        if (!run.starts.empty()) {
            // The position isn't moved on here, as the starts of later runs are passed on
            // unchanged, counted from the beginning of the text.
            add(new GsBoundTextDrawable(position, m_normal, m_direction, run.text, m_textFlags, run.style, m_drawFlags,
                                        run.starts));
            continue;
        }
        add(new GsTextDrawable(position, m_normal, m_direction, run.text, m_textFlags, run.style, m_drawFlags));
        // Nothing follows the last run, so its extents needn't be measured.
        if (&run == &m_runs.back())
            break;
        VYR::Objects::SBox2 box;
        // If measuring fails, the next run starts at the same place.
        if (TextUtilities::GetTextExtents(run.style, false, false, !vertical, run.text.c_str(), 1, 0,
                                          VYR::Text::TextGlobalSetting::Misc[0] != 0, nullptr, &box))
            position = position + along * double(box.maxX);
    }
}

ZxGeMatrix3d shapeTextTransform(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                                const ZxGiTextStyle& style) {
    double height = style.textSize(), width = style.xScale() * height, slant = style.obliquingAngle();
    // Height and slant change sign together, so the letters are mirrored, lean included. With
    // height 2 and a slant of 15 degrees, the point (0,1) goes to (0.536,2), upside down to
    // (0.536,-2) and backward to (-0.536,2).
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
    // The shear applies first, in the plane of the letters; the placement then turns and moves the
    // result.
    return place * shear;
}
