#pragma once

#include <string>
#include <string_view>

/// Names and numbers in files and settings: they are the same for all users, whatever the locale says of their
/// language. Any thread.
namespace windows {
wchar_t lowerCase(wchar_t letter);
std::wstring lowerCase(std::wstring text);
std::wstring upperCase(std::wstring text);
/// Takes away the number, with a point, with which the text begins behind its blanks. False: there is none.
bool takeNumber(std::wstring_view& text, double& number);
} // namespace windows
