#include "capture/text/measureText.h"

#include "capture/text/GsFontLinker.h"
#include "capture/text/GsTextRuns.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGiTextEngine.h"
#include "host/ZxGiTextStyle.h"
#include "render/text/TextGlobalSetting.h"
#include "render/text/TextUtilities.h"
#include "windows/PlainText.h"
#include "windows/TextServices.h"

#include <algorithm>
#include <numbers>
#include <numeric>
#include <string_view>

using VYR::Text::TextGlobalSetting;
using VYR::Text::TextStyle;
using VYR::Text::TextUtilities;

namespace {
constexpr double kShapeFontWidth = 4.0 / 3.0;

void setPitchAndFamily(TextStyle& style, int word) {
    style.Pitch = word & 3;
    style.Family = word >> 4 & 15;
}

/// Takes the properties off the end of a coded face: bold, italic, three digits of character set, three of pitch and
/// family.
void decodeFace(TextStyle& style) {
    constexpr size_t kDigits = 8;
    const std::wstring face = style.FontName;
    if (face.size() <= kDigits)
        return;
    const std::wstring_view code = std::wstring_view(face).substr(face.size() - kDigits);
    // Ordinary faces may end in a digit as well.
    if (!std::ranges::all_of(code, [](wchar_t c) { return c >= L'0' && c <= L'9'; }))
        return;
    const auto number = [&](size_t at) {
        return (code[at] - L'0') * 100 + (code[at + 1] - L'0') * 10 + (code[at + 2] - L'0');
    };
    style.FontName = face.substr(0, face.size() - kDigits);
    style.Weight = code[0] == L'1' ? 700 : 400;
    style.Italic = code[1] == L'1';
    style.CharSet = normalizeFontCharset(number(2));
    setPitchAndFamily(style, number(5));
}

TextStyle styleOf(const ZxGsFontRecord& font) {
    TextStyle style;
    style.FontName = font.face;
    style.Weight = font.weight == 700 ? 700 : 400;
    style.Italic = font.italic != 0;
    style.CharSet = normalizeFontCharset(font.charset);
    setPitchAndFamily(style, font.pitchAndFamily);
    style.Height = 1;
    return style;
}

/// What stands in for a font that can't be used; answers its width factor.
double useFallback(TextStyle& style) {
    const ZxDbHostApplicationServices* services = zxdbHostApplicationServices();
    const std::wstring file = services ? services->alternateFont() : std::wstring();
    if (file.empty()) {
        const TextStyle& standard = TextGlobalSetting::DefaultStyle();
        style.FontName = standard.FontName;
        return standard.ShapeFont ? kShapeFontWidth : 1.0;
    }
    const size_t name = file.find_last_of(L"\\/") + 1, dot = std::min(file.find(L'.', name), file.size());
    style.FontName = file.substr(name, dot - name);
    return windows::lowerCase(file.substr(dot)) == L".shx" ? kShapeFontWidth : 1.0;
}

using Box = VYR::Objects::SBox2;

/// Runs lie side by side.
void appendRun(Box& whole, const Box& run, float start) {
    if (run.minX <= run.maxX)
        whole = {std::min(whole.minX, start + run.minX), std::min(whole.minY, run.minY),
                 std::max(whole.maxX, start + run.maxX), std::max(whole.maxY, run.maxY)};
}

/// Shape fonts are drawn by the host's text engine, so that it alone knows how large they are.
void measureShapeText(const std::wstring& text, const ZxGiTextStyle& style, bool withInk, Box& ink, Box& cells,
                      double* advances) {
    const ZxGeMatrix3d size = shapeTextTransform({}, ZxGeVector3d::kZAxis, {1, 0, 0}, style);
    const auto strokesOf = [&](const std::wstring& characters) {
        std::vector<ZxGePoint3d> points;
        ZxGiTextEngine::create()->tessellate(
            style, characters.c_str(), int32_t(characters.size()), true, 0.0, &points,
            [](int32_t contours, const int32_t* counts, const ZxGePoint3d* strokes, void* context) {
                static_cast<std::vector<ZxGePoint3d>*>(context)->assign(
                    strokes, strokes + std::accumulate(counts, counts + contours, 0));
            });
        for (ZxGePoint3d& point : points)
            point.transformBy(size);
        return points;
    };
    // Where the next character would stand.
    const auto endOf = [&](const std::wstring& characters) {
        constexpr wchar_t kNext[] = L"I";
        const std::vector<ZxGePoint3d> alone = strokesOf(kNext), behind = strokesOf(characters + kNext);
        return alone.empty() || behind.empty() ? 0.0 : behind.back().x - alone.back().x;
    };
    for (const ZxGePoint3d& point : strokesOf(text))
        ink = {std::min(ink.minX, float(point.x)), std::min(ink.minY, float(point.y)),
               std::max(ink.maxX, float(point.x)), std::max(ink.maxY, float(point.y))};
    const double end = text.empty() ? 0 : endOf(text);
    cells = withInk || text.empty() ? ink : Box{0, std::min(ink.minY, 0.0f), float(end), std::max(ink.maxY, 0.0f)};
    double begin = 0;
    for (size_t i = 0; advances && i < text.size(); ++i) {
        const double next = i + 1 < text.size() ? endOf(text.substr(0, i + 1)) : end;
        advances[i] = next - begin;
        begin = next;
    }
}

void writeCorners(ZxGePoint3d* corners, const Box& box) {
    if (!corners)
        return;
    corners[0] = {box.minX, box.minY, 0};
    corners[1] = {box.maxX, box.minY, 0};
    corners[2] = {box.maxX, box.maxY, 0};
    corners[3] = {box.minX, box.maxY, 0};
}
} // namespace

void measureText(const wchar_t* text, const wchar_t* fontName, bool trueType, const ZxGsTextStyleRecord& record,
                 double widthFactor, bool withInk, int32_t count, ZxGePoint3d* inkBox, ZxGePoint3d* box,
                 double* advances) {
    constexpr uint32_t kUnderline = 0x8, kOverline = 0x10;
    const std::wstring_view whole = text ? text : L"";
    const std::wstring run(whole.substr(0, size_t(std::max(count, 0))));
    TextStyle style;
    style.FontName = fontName ? fontName : L"";
    style.CharSet = 0;
    const Box empty{2e30f, 2e30f, -2e30f, -2e30f};
    Box ink = empty, cells = empty;
    if (!trueType) {
        ZxGiTextStyle shapes;
        shapes.setFileName(style.FontName);
        shapes.setTextSize(record.values[0]);
        shapes.setXScale(widthFactor);
        shapes.setTrackingPercent(record.values[1]);
        shapes.setObliquingAngle(record.values[4] * std::numbers::pi / 180);
        measureShapeText(run, shapes, withInk, ink, cells, advances);
        writeCorners(inkBox, ink);
        writeCorners(box, cells);
        return;
    }
    decodeFace(style);
    style.Height = float(record.values[0]);
    style.Oblique = float(record.values[4]);
    style.Underline = (record.flags & kUnderline) != 0;
    style.Overline = (record.flags & kOverline) != 0;

    std::wstring shown;
    std::vector<size_t> places;
    for (const windows::ShownRun& part : windows::shownRuns(run)) {
        shown += part.text;
        places.insert(places.end(), part.places.begin(), part.places.end());
    }
    std::vector<double> widths(shown.size());
    float end = 0;
    for (int begin = 0, together = 0; begin < int(shown.size()); begin += together) {
        TextStyle runStyle = style;
        together = splitTextByFontLink(shown.c_str() + begin, int(shown.size()) - begin, runStyle);
        const VYR::Text::TextString string(shown.c_str() + begin, together);
        Box runInk = empty, runCells = empty;
        const auto measure = [&](double width) {
            return TextUtilities::GetTextExtents(runStyle, false, false, true, string, float(width), 0,
                                                 TextGlobalSetting::Misc[0], &runInk, &runCells,
                                                 &widths[size_t(begin)]);
        };
        if (!measure(widthFactor))
            measure(useFallback(runStyle));
        appendRun(ink, runInk, end);
        appendRun(cells, runCells, end);
        end += std::max(0.0f, runCells.maxX);
    }
    if (withInk && ink.minX <= ink.maxX)
        cells = ink;
    for (size_t i = 0; advances && i < places.size(); ++i)
        advances[places[i]] = widths[i];
    if (advances)
        advances[run.size()] = TextUtilities::GetFontEmSquareSize(style);
    writeCorners(inkBox, ink);
    writeCorners(box, cells);
}

void measureFont(const ZxGsFontRecord& font, ZxGsFontMetrics& metrics) {
    const TextStyle style = styleOf(font);
    TextUtilities::Metrics values;
    TextUtilities::FontMetrics(style, values);
    metrics.ascent = values.Ascent;
    metrics.lineHeight = values.Ascent + values.ExternalLeading1 + values.ExternalLeading2;
    metrics.ratio = values.Third != 0 ? values.Ascent / values.Third : 1.0;
    metrics.value4 = values.Fourth;
    metrics.value5 = -values.Fifth;
    std::ranges::copy(values.Words, metrics.values);
    constexpr wchar_t kDiameter[] = {0x2205, 0x00D8, 0x03C6};
    const auto* found = std::ranges::find_if(kDiameter, [&](wchar_t c) { return TextUtilities::HasGlyph(style, c); });
    metrics.diameterSymbol = found == std::end(kDiameter) ? kDiameter[0] : *found;
}

double measureCharacter(const ZxGsFontRecord& font, wchar_t character, double height, double widthFactor) {
    TextStyle style = styleOf(font);
    style.Height = float(height);
    return TextUtilities::GetCharWidthW(style, false, false, character, float(widthFactor));
}
