/*
 * Changes case and reads numbers without regard to the locale where plain ASCII is concerned:
 * those letters are shifted by hand, and only others go to the library, whose answer may depend on
 * the locale.
 */
#include "windows/PlainText.h"

#include <algorithm>
#include <charconv>
#include <cwctype>

namespace windows {

// Turkish has other counterparts of i and I than the rest of the world.
wchar_t lowerCase(wchar_t letter) {
    if (letter < 128)
        return letter >= L'A' && letter <= L'Z' ? wchar_t(letter + (L'a' - L'A')) : letter;
    return wchar_t(std::towlower(std::wint_t(letter)));
}
static wchar_t upperCase(wchar_t letter) {
    if (letter < 128)
        return letter >= L'a' && letter <= L'z' ? wchar_t(letter - (L'a' - L'A')) : letter;
    return wchar_t(std::towupper(std::wint_t(letter)));
}

std::wstring lowerCase(std::wstring text) {
    std::ranges::transform(text, text.begin(), [](wchar_t letter) { return lowerCase(letter); });
    return text;
}
std::wstring upperCase(std::wstring text) {
    std::ranges::transform(text, text.begin(), [](wchar_t letter) { return upperCase(letter); });
    return text;
}

// From " +1.5pt" it takes 1.5 and leaves "pt". The text stays untouched on failure.
bool takeNumber(std::wstring_view& text, double& number) {
    std::wstring_view rest = text.substr(std::min(text.find_first_not_of(L" \t\r\n"), text.size()));
    // from_chars accepts a minus but no plus.
    if (rest.starts_with(L'+'))
        rest.remove_prefix(1);
    char digits[64];
    size_t count = 0;
    // Copying ends at the first character beyond ASCII or after 64, so positions in digits and
    // rest agree.
    for (; count < std::min(rest.size(), sizeof digits) && rest[count] < 128; ++count)
        digits[count] = char(rest[count]);
    const auto [end, error] = std::from_chars(digits, digits + count, number);
    if (error == std::errc::invalid_argument)
        return false;
    text = rest.substr(size_t(end - digits));
    return true;
}

} // namespace windows
