#pragma once

#include <string>

/// A diagnostic command: SW, DX10, DX11, GL or HW. Answers "Unchanged", the new device's name, or nothing when the
/// device isn't of the type asked for. Main thread.
std::wstring switchVirtualDevice(const std::wstring& keyword);
