/*
 * Turns text into polylines with a built-in stroke font. Reader hands out one character at a time,
 * resolving control characters and percent codes and keeping the state of the lines;
 * StrokeTextEngine looks up each character's strokes and gathers them in two buffers, which go to
 * the callback together at the end. The buffers belong to the engine and are emptied only after
 * the callback returns, so the callback must not start another text on the same engine.
 */
#include "host/ZxGiTextEngine.h"

#include "host/ZxGePoint3d.h"
#include "host/ZxGiTextStyle.h"

#include <cwchar>
#include <string_view>
#include <vector>

namespace {

/// Strokes on a grid 4 wide and 6 high: pairs of digits are points, "a" and "b" lie one and two below the line, a space
/// begins a new stroke.
struct Glyph {
    wchar_t character;
    // The first digit of a pair is x, the second y: "060040" for L runs from (0,6) down to (0,0)
    // and on to (4,0). Pairs must be complete, as addStrokes always reads two characters for a
    // point.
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
    {L'a', "4440 4334140301103041"},
    {L'b', "0600 0314344341301001"},
    {L'c', "4334140301103041"},
    {L'd', "4640 4334140301103041"},
    {L'e', "02424334140301103041"},
    {L'f', "10152636 0434"},
    {L'g', "444a3b1b0a 4334140301103041"},
    {L'h', "0600 0314344340"},
    {L'i', "2420 2526"},
    {L'j', "242a1b0b 2526"},
    {L'k', "0600 4401 2240"},
    {L'l', "262130"},
    {L'm', "0400 03142320 23344340"},
    {L'n', "0400 0314344340"},
    {L'o', "100103143443413010"},
    {L'p', "040b 0314344341301001"},
    {L'q', "444b 4334140301103041"},
    {L'r', "0400 031434"},
    {L's', "4414031232413000"},
    {L't', "16112030 0434"},
    {L'u', "0401103041 4440"},
    {L'v', "042044"},
    {L'w', "0410233044"},
    {L'x', "0044 0440"},
    {L'y', "0420 441b"},
    {L'z', "04440040"},
    {L'0', "100105162635312010"},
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
    {L'%', "0046 0506161505 3031414030"},
    {L'&', "40141526350201102042"},
    {L'$', "453616050413334241301001 2620"},
    {L'^', "042644"},
    {L'`', "1625"},
    {L'{', "36252413222130"},
    {L'}', "16252433222110"},
    {L'~', "03143243"},
    {L'\u00B2', "1526351333"},
    {L'\u00B3', "163625342313"},
    {L'\u00D7', "1133 1331"},
    {L'\u00B5', "040b 01103041 4440"},
    {L'\u2013', "0343"},
    {L'\u2014', "0343"},
    {L'\u2019', "2625"},
    {L'\u20AC', "4536160501103041 0232 0434"},
    {L'\u00B0', "1405162514"},
    {L'\u00B1', "0444 2226 0040"},
    {L'\u2205', "100105163645413010 0046"},
    {L'\u00D8', "100105163645413010 0046"},
    {L'\u00F8', "100103143443413010 0044"},
    {L'\u00DF', "000516263534233342413010"},
    {L'\u0131', "2420"},
    {L'\u00C7', "4536160501103041 202a1b"},
    {L'\u00E7', "4334140301103041 202a1b"},
    {L'@', "30100105163645423122233444"},
    {L' ', ""},
};

/// Letters with a mark, each by its letter and the mark's strokes, which are those over a small one.
struct Accented {
    // Parallel strings: the character at an index is drawn as the letter at the same index, so
    // both need the same length and order.
    const wchar_t *characters, *letters;
    const char* mark;
};
constexpr Accented accented[] = {
    {L"\u00C0\u00C8\u00CC\u00D2\u00D9\u00E0\u00E8\u00EC\u00F2\u00F9", L"AEIOUae\u0131ou", "1625"},
    {L"\u00C1\u00C9\u00CD\u00D3\u00DA\u00DD\u00E1\u00E9\u00ED\u00F3\u00FA\u00FD", L"AEIOUYae\u0131ouy", "2536"},
    {L"\u00C2\u00CA\u00CE\u00D4\u00DB\u00E2\u00EA\u00EE\u00F4\u00FB", L"AEIOUae\u0131ou", "152635"},
    {L"\u00C3\u00D1\u00D5\u00E3\u00F1\u00F5", L"ANOano", "05163546"},
    {L"\u00C4\u00CB\u00CF\u00D6\u00DC\u00E4\u00EB\u00EF\u00F6\u00FC\u00FF", L"AEIOUae\u0131ouy", "1516 3536"},
    {L"\u00C5\u00E5", L"Aa", "15352615"},
};
// A closed box, the full 4 by 6 of the grid.
constexpr const char* unknownGlyph = "0006464000";

// Scales the grid so that a capital is 1 high. A character is 4 units wide and the next begins
// after 6, which leaves a gap of 2; lines of vertical text lie 1.5 apart. The style's text size
// isn't applied here.
constexpr double unit = 1.0 / 6, advance = 6 * unit, lineHeight = 9 * unit;

/// Takes a text apart, with its codes of two per cent signs.
class Reader {
public:
    // Only refers to the text, which must outlive the reader. With raw set, percent codes are left
    // as plain characters.
    Reader(std::wstring_view text, bool raw) : m_text(text), m_raw(raw) {}

    // Public, because the engine sets them from the style before the first call of next, which
    // then switches them at the codes.
    bool underline = false, overline = false;

    /// 0 for what shows nothing, as a change of the lines.
    bool next(wchar_t& character) {
        if (m_at >= m_text.size())
            return false;
        character = m_text[m_at++];
        // A line feed or tab becomes a space and takes a place in the row; no new line begins.
        // Other control characters become 0 and take none.
        if (character < L' ')
            character = character == L'\n' || character == L'\t' ? L' ' : 0;
        // m_at is already behind the first percent sign. A code needs a second sign and at least
        // one character after it, so a text ending in "%%" shows both signs.
        if (m_raw || character != L'%' || m_at + 1 >= m_text.size() || m_text[m_at] != L'%')
            return true;
        character = m_text[++m_at];
        if (character >= L'0' && character <= L'9') {
            character = 0;
            // Reads a decimal character number of at most three digits: "%%065" gives A, while
            // "%%1234" gives character 123 and then a plain 4.
            for (int digits = 0; digits < 3 && m_at < m_text.size() && m_text[m_at] >= L'0' && m_text[m_at] <= L'9';
                 ++digits)
                character = wchar_t(10 * character + m_text[m_at++] - L'0');
            return true;
        }
        ++m_at;
        switch (character) {
        case L'c':
        case L'C':
            character = L'\u2205';
            break;
        case L'd':
        case L'D':
            character = L'\u00B0';
            break;
        case L'p':
        case L'P':
            character = L'\u00B1';
            break;
        case L'u':
        case L'U':
            // Switches rather than sets: in a style that is underlined from the start, the first
            // code turns the line off.
            underline = !underline;
            character = 0;
            break;
        case L'o':
        case L'O':
            overline = !overline;
            character = 0;
            break;
        // An unknown code shows its own character, so "%%%" gives a single percent sign.
        default:
            break;
        }
        return true;
    }

private:
    const std::wstring_view m_text;
    const bool m_raw;
    size_t m_at = 0;
};

/// Draws letters, digits and common signs as strokes, all others as a box.
class StrokeTextEngine : public ZxGiTextEngine {
public:
    // Answers how many characters took a place, spaces and boxes included. Coordinates start at
    // the origin and grow along x, or down y for vertical text.
    int32_t tessellate(const ZxGiTextStyle& style, const wchar_t* text, int32_t length, bool raw, double, void* context,
                       ContourCallback callback) override {
        if (!text || !callback)
            return 0;
        // A length of -1 becomes 4294967295 in the cast, so the text is then read up to its
        // terminator.
        Reader reader({text, wcsnlen(text, uint32_t(length))}, raw); // pieces of texts needn't end
        reader.underline = style.isUnderlined();
        reader.overline = style.isOverlined();
        // Used as a factor in spite of its name: 1.5 widens the step from 1 to 1.5. Zero and
        // negative values count as 1.
        const double tracking = style.trackingPercent() > 0 ? style.trackingPercent() : 1;
        const double step = tracking * (style.isVertical() ? lineHeight : advance);
        int32_t drawn = 0;
        // Reads on until the text ends; a 0 must not reach addCharacter, where wcschr would find
        // it as the terminator of each accented list and draw the marks.
        for (wchar_t character; reader.next(character);) {
            if (character == 0)
                continue;
            // Counts only what takes a place, so in "A%%uB" the B stands at 1 step, right after
            // the A.
            const double along = drawn++ * step;
            if (style.isVertical()) {
                // Moves the 4 wide character half its width to the left, which centres the column
                // on x = 0, and one capital height down, so the first capital's top lies at y = 0.
                // At normal tracking the baselines are at -1, -2.5, -4. Vertical text gets no
                // lines.
                addCharacter(character, -2 * unit, -along - 1);
                continue;
            }
            addCharacter(character, along, 0);
            // Each character draws its own piece, a whole step long, so neighbouring pieces meet
            // at any tracking and the line can begin or end at a code within the text. At -2.5
            // units it clears the letters' tails, which reach down to -2.
            if (reader.underline)
                addLine(along, step, -2.5 * unit);
            if (reader.overline)
                addLine(along, step, 7.5 * unit);
            if (style.isThirdLineOn())
                addLine(along, step, 2.5 * unit);
        }
        // One call for the whole text, and none without strokes: three spaces in a style without
        // lines answer 3 but never reach the callback.
        if (!m_counts.empty())
            callback(int32_t(m_counts.size()), m_counts.data(), m_points.data(), context);
        m_counts.clear();
        m_points.clear();
        return drawn;
    }

private:
    void addCharacter(wchar_t character, double x, double y) {
        // Replaces an accented character by its plain letter after adding the mark. Going on
        // through the other groups is harmless, since no plain letter used here is itself listed
        // as accented.
        for (const Accented& group : accented)
            if (const wchar_t* found = std::wcschr(group.characters, character)) {
                character = group.letters[found - group.characters];
                addStrokes(group.mark, x, y + (character < L'a' ? 2 * unit : 0));
            }
        // The box stays unless the table has the character. That is why the space has an entry
        // with no strokes: without it, each space would show as a box.
        const char* strokes = unknownGlyph;
        for (const Glyph& glyph : glyphs)
            if (glyph.character == character)
                strokes = glyph.strokes;
        addStrokes(strokes, x, y);
    }
    void addStrokes(const char* strokes, double x, double y) {
        // Maps '0' to '6' to heights or widths on the grid and 'a' and 'b' to -1 and -2: "0b" is
        // the point (0, -2), scaled to (0, -0.33).
        const auto place = [](char c) { return (c >= 'a' ? 'a' - 1 - c : c - '0') * unit; };
        bool begin = true;
        for (const char* c = strokes; *c; ++c) {
            if (*c == ' ') {
                begin = true;
                continue;
            }
            // A stroke is counted from its first point and not from the space before it, so an
            // empty glyph or a stray space leaves no polyline without points.
            if (begin)
                m_counts.push_back(0);
            begin = false;
            m_points.emplace_back(x + place(c[0]), y + place(c[1]), 0);
            ++m_counts.back();
            // Skips the pair's second character; the loop's own step skips the first.
            ++c;
        }
    }
    /// Under, over or through one character, up to the next.
    void addLine(double x, double length, double y) {
        m_counts.push_back(2);
        m_points.emplace_back(x, y, 0);
        m_points.emplace_back(x + length, y, 0);
    }

    // Points per stroke, with the strokes' points lying one after another in m_points. The counts
    // must add up to the size of m_points, as this is all the callback has to tell the strokes
    // apart: a T gives 2 and 2 for four points.
    std::vector<int32_t> m_counts;
    std::vector<ZxGePoint3d> m_points;
};

} // namespace

// Every call makes a new engine with buffers of its own, owned by the caller.
std::unique_ptr<ZxGiTextEngine> ZxGiTextEngine::create() { return std::make_unique<StrokeTextEngine>(); }
