#include "capture/text/parseTextControlCodes.h"

#include <string_view>

namespace {

class ControlCodeParser {
public:
    ControlCodeParser(wchar_t* text, int32_t start, bool vertical, bool& underline, bool& overline)
        : m_text(text), m_write(start), m_vertical(vertical), m_underline(underline), m_overline(overline) {}

    /// False: the character belongs to the text behind a switch.
    bool take(wchar_t c, int32_t position) {
        if (c == L'%') {
            takePercent();
            return true;
        }
        const bool isSwitch = m_percents == 2 && m_digits == 0 && std::wstring_view(L"oOuU").find(c) != npos;
        if (m_switchAt >= 0 && !isSwitch)
            return false;
        if (c >= L'0' && c <= L'9' && m_percents == 2 && m_digits < 3) {
            m_code = 10 * m_code + (c - L'0');
            ++m_digits;
            return true;
        }
        if (m_percents == 2 && m_digits == 0) {
            m_percents = 0;
            if (isSwitch)
                change(c == L'u' || c == L'U' ? m_underline : m_overline, position + 1);
            else
                put(symbolFor(c));
            return true;
        }
        finishCode();
        put(c);
        return true;
    }
    /// Answers whether text stands behind the last switch.
    bool finish() {
        if (m_percents == 1 || m_digits > 0)
            finishCode();
        m_text[m_write] = 0;
        return m_switchAt >= 0 && m_write > m_switchAt + 1;
    }
    /// Of the text before the first switch, if there is one.
    int32_t length() const { return m_switchAt >= 0 ? m_firstSwitchAt : m_write; }
    uint32_t resume() const { return m_resume; }

private:
    static constexpr size_t npos = std::wstring_view::npos;

    static wchar_t symbolFor(wchar_t c) {
        switch (c) {
        case L'c':
        case L'C':
            return 0x2205;
        case L'd':
        case L'D':
            return 0xB0;
        case L'p':
        case L'P':
            return 0xB1;
        default:
            return c;
        }
    }
    void put(wchar_t c) { m_text[m_write++] = c; }
    void takePercent() {
        if (m_digits > 0) {
            finishCode();
            m_percents = 1;
        } else if (m_percents == 2) {
            m_percents = 0;
            put(L'%');
        } else {
            ++m_percents;
        }
    }
    /// Writes what was held back: a single percent sign, or the character of a number.
    void finishCode() {
        if (m_digits > 0)
            put(wchar_t(m_code));
        else if (m_percents == 1)
            put(L'%');
        m_percents = m_digits = m_code = 0;
    }
    void change(bool& setting, int32_t next) {
        if (m_vertical)
            return;
        setting = !setting;
        if (m_switchAt < 0)
            m_firstSwitchAt = m_write;
        m_switchAt = m_write;
        put(0);
        m_resume = uint32_t(next);
    }

    wchar_t* const m_text;
    int32_t m_write;
    const bool m_vertical;
    bool& m_underline;
    bool& m_overline;
    int m_percents = 0; // seen in a row
    int m_digits = 0;   // behind two of them
    int m_code = 0;
    int32_t m_switchAt = -1;
    int32_t m_firstSwitchAt = -1;
    uint32_t m_resume = 0;
};

} // namespace

bool parseTextControlCodes(wchar_t* text, int32_t& length, uint32_t& resume, bool vertical, bool& underline,
                           bool& overline) {
    int32_t start = 0;
    if (!underline && !overline) {
        while (start + 1 < length && text[start] && !(text[start] == L'%' && text[start + 1] == L'%'))
            ++start;
        if (start + 1 >= length || !text[start])
            return false;
    }
    ControlCodeParser parser(text, start, vertical, underline, overline);
    for (int32_t read = start; read < length && text[read]; ++read)
        if (!parser.take(text[read], read)) {
            resume = parser.resume();
            return true;
        }
    if (parser.finish()) {
        resume = parser.resume();
        return true;
    }
    length = parser.length();
    return false;
}
