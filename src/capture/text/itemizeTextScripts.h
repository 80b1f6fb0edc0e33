#pragma once

#include <string>

/// Brings a text with right-to-left scripts into the order in which it is shown. False when it is left as it was. Any
/// thread.
bool itemizeTextScripts(std::wstring& text);
