#pragma once

#include <string>

/// The host's text type; only the content counts.
using ZxString = std::wstring;
