// What a virtual device is made from; a device keeps its copy.
#pragma once

#include "render/objects/UString.h"

namespace windows {
class Window;
class DeviceContext;
} // namespace windows
using HWND = windows::Window*;

namespace VYR::Devices {

class ACreationParameters {
public:
    ACreationParameters(HWND window, const UString* className = nullptr) : Window(window), ClassName(className) {}

    HWND Window;              // null: off-screen
    const UString* ClassName; // null: "VirtualDeviceGL"
    int DeviceType = 1;       // 1 hardware, 2 reference, 3 software
    std::uint32_t Flags = 0;
};

} // namespace VYR::Devices
