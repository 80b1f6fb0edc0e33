#pragma once

#include <cstdint>

/// Rewrites the first `length` characters of a host text in place: codes that begin with two percent signs become the
/// characters that they stand for. Stops at the first change of underlining or overlining that more text follows: then
/// the answer is true, the text is cut there, the settings are those of the rest, and `resume` is where it begins.
/// Otherwise the length becomes that of the rewritten text. Vertical texts have no such lines. Any thread.
bool parseTextControlCodes(wchar_t* text, int32_t& length, uint32_t& resume, bool vertical, bool& underline,
                           bool& overline);
