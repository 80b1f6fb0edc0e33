#pragma once

#include <cstdint>
#include <string>

/// Holds memory of the device, to see how the system does with what is left: so many megabytes more, with a negative
/// number all but so many, with 0 none any more. Answers what came of it. Main thread.
std::wstring stealDeviceMemory(int32_t megabytes);
