#include "host/ZxGiTextEngine.h"

#include "host/ZxGePoint3d.h"

#include <cwchar>
#include <string_view>
#include <vector>

namespace {

/// Strokes on a grid 4 wide and 6 high: pairs of digits are points, a space begins a new stroke.
struct Glyph {
    wchar_t character;
    const char* strokes;
};

constexpr Glyph glyphs[] = {
    {L'A', "0004264440 0343"},
    {L'B', "00063645443303 3342413000"},
    {L'C', "4536160501103041"},
    {L'D', "00063645413000"},
    {L'E', "46060040 0333"},
    {L'F', "460600 0333"},
    {L'G', "45361605011030414323"},
    {L'H', "0006 4046 0343"},
    {L'I', "1030 2026 1636"},
    {L'J', "4641301001"},
    {L'K', "0006 4602 1340"},
    {L'L', "060040"},
    {L'M', "0006234640"},
    {L'N', "00064046"},
    {L'O', "100105163645413010"},
    {L'P', "00063645443303"},
    {L'Q', "100105163645413010 2240"},
    {L'R', "00063645443303 2340"},
    {L'S', "453616050413334241301001"},
    {L'T', "0646 2620"},
    {L'U', "060110304146"},
    {L'V', "062046"},
    {L'W', "0610243046"},
    {L'X', "0046 0640"},
    {L'Y', "062346 2320"},
    {L'Z', "06460040"},
    {L'0', "100105163645413010 0145"},
    {L'1', "152620 1030"},
    {L'2', "05163645440040"},
    {L'3', "05163645443313 334241301001"},
    {L'4', "30360242"},
    {L'5', "460604344341301001"},
    {L'6', "453616050110304142331302"},
    {L'7', "064610"},
    {L'8', "13040516364544331302011030414233"},
    {L'9', "011030414536160504133344"},
    {L'.', "2021"},
    {L',', "2110"},
    {L':', "2122 2425"},
    {L';', "2110 2425"},
    {L'!', "2622 2021"},
    {L'?', "05163645442322 2021"},
    {L'+', "1333 2224"},
    {L'-', "1333"},
    {L'=', "1232 1434"},
    {L'/', "0046"},
    {L'\\', "0640"},
    {L'(', "36242230"},
    {L')', "16242210"},
    {L'[', "36161030"},
    {L']', "16363010"},
    {L'<', "450341"},
    {L'>', "054301"},
    {L'\'', "2625"},
    {L'"', "1615 3635"},
    {L'*', "1135 1531 0343"},
    {L'#', "1016 3036 0242 0444"},
    {L'_', "0040"},
    {L'|', "2026"},
    {L' ', ""},
};
constexpr const char* unknownGlyph = "0006464000";

constexpr double unit = 1.0 / 6, advance = 6 * unit, smallLetters = 0.7;

/// Draws letters, digits and common signs as strokes, all others as a box.
class StrokeTextEngine : public ZxGiTextEngine {
public:
    int32_t tessellate(const ZxGiTextStyle&, const wchar_t* text, int32_t length, bool raw, double, void* context,
                       ContourCallback callback) override {
        if (!text || !callback)
            return 0;
        const size_t whole = std::wcslen(text);
        const std::wstring_view string(text, length < 0 ? whole : std::min(size_t(length), whole));
        int32_t drawn = 0;
        for (size_t i = 0; i < string.size(); ++i) {
            // "%%" and a letter is a control code: none of them shows here but the per cent sign.
            if (!raw && string.substr(i, 2) == L"%%" && i + 2 < string.size()) {
                i += 2;
                if (string[i] != L'%')
                    continue;
            }
            addCharacter(string[i], drawn++ * advance);
        }
        if (!m_counts.empty())
            callback(int32_t(m_counts.size()), m_counts.data(), m_points.data(), context);
        m_counts.clear();
        m_points.clear();
        return drawn;
    }

private:
    void addCharacter(wchar_t character, double x) {
        const bool small = character >= L'a' && character <= L'z';
        const double scale = small ? unit * smallLetters : unit;
        const wchar_t wanted = small ? wchar_t(character - L'a' + L'A') : character;
        const char* strokes = unknownGlyph;
        for (const Glyph& glyph : glyphs)
            if (glyph.character == wanted)
                strokes = glyph.strokes;
        bool begin = true;
        for (const char* c = strokes; *c; ++c) {
            if (*c == ' ') {
                begin = true;
                continue;
            }
            if (begin)
                m_counts.push_back(0);
            begin = false;
            m_points.emplace_back(x + (c[0] - '0') * scale, (c[1] - '0') * scale, 0);
            ++m_counts.back();
            ++c;
        }
    }

    std::vector<int32_t> m_counts;
    std::vector<ZxGePoint3d> m_points;
};

} // namespace

std::unique_ptr<ZxGiTextEngine> ZxGiTextEngine::create() { return std::make_unique<StrokeTextEngine>(); }
