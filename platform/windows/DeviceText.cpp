/*
 * Lays out a text in the font of a device state and places points of the layout on the device. The
 * constructor splits the text into runs, lays out their joined text and works out the turn; place
 * then maps layout coordinates, y up, to device ones, y down.
 */
#include "windows/DeviceText.h"

#include "render/text/FontFace.h"

#include <cmath>
#include <cstdlib>
#include <numbers>

using VYR::Text::TextLayout;

static TextLayout layoutOf(const LOGFONTW& font, double length, const std::vector<windows::ShownRun>& runs) {
    std::wstring text;
    for (const windows::ShownRun& run : runs)
        text += run.text;
    constexpr int kUsual = 12;
    VYR::Text::TextStyle style;
    style.FontName = font.faceName;
    style.Weight = font.weight;
    style.Italic = font.italic;
    style.Underline = font.underline;
    style.StrikeOut = font.strikeOut;
    style.Height = float(font.height ? std::abs(font.height) : kUsual);
    // Positive heights are those of the character cell already.
    if (const auto face = VYR::Text::FontFace::Find(style); face && font.height <= 0)
        style.Height *= face->Ascent + face->Descent;
    // Measured first at its usual width, to learn the stretch: length 200 over an advance of 160
    // gives 1.25. An advance of 0 can't be stretched and returns early.
    const TextLayout usual(style, text.c_str(), int(text.size()), true);
    if (length <= 0 || usual.Advance() <= 0)
        return usual;
    return {style, text.c_str(), int(text.size()), true, float(length) / usual.Advance()};
}

namespace windows {
// The layout is made from the runs, so runs must be declared before it in the class.
DeviceText::DeviceText(const DeviceContext::State& state, const std::wstring& text)
    : runs(shownRuns(text)), layout(layoutOf(state.font, state.textLength, runs)) {
    constexpr int kBaseline = 24;
    origin = state.textAlign & kBaseline ? 0 : double(layout.Top());
    // The escapement is in tenths of a degree: 900 gives pi / 2.
    const double angle = state.font.escapement * std::numbers::pi / 1800;
    m_cosine = std::cos(angle);
    m_sine = std::sin(angle);
}

// A point at height origin and across 0 lands on (x, y). At 90 degrees and origin 0, going 10
// across from (100, 100) leads to (100, 90), up the device.
std::pair<double, double> DeviceText::place(int x, int y, double across, double up) const {
    up -= origin;
    return {x + across * m_cosine - up * m_sine, y - across * m_sine - up * m_cosine};
}
} // namespace windows
