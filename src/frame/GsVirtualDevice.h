#pragma once

#include "host/Forward.h"
#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

#include <string>

namespace VYR::Devices {
class ACreationParameters;
}

/// The render library's one device, which all display devices share. It is made when the first of them has a window;
/// the host's settings choose the class, and a software device stands in for one that can't be made.

/// Makes the device in GsGlobals::virtualDevice when there is none. Main thread.
void ensureVirtualDevice(HWND window);
/// A new device, or null. Main or draw thread; the caller puts it into GsGlobals and calls configureVirtualDevice.
VYR::Objects::AutoPtr<VYR::Devices::AVirtualDevice> selectVirtualDevice(HWND window);
/// Made on the draw thread; null without one. Unless `exact`, a device of feature level 40 or 41 is refused.
VYR::Objects::AutoPtr<VYR::Devices::AVirtualDevice>
createVirtualDevice(VYR::Devices::ACreationParameters& parameters, const VYR::Objects::UString* className, bool exact);
/// Puts the device into GsGlobals in place of the present one; may be null.
void storeVirtualDevice(VYR::Objects::AutoPtr<VYR::Devices::AVirtualDevice> device);
/// Brings up to date what depends on the device in GsGlobals.
void configureVirtualDevice();

/// Short name of the device, also written into the process environment.
std::wstring virtualDeviceDisplayName(VYR::Devices::AVirtualDevice& device, int samples);
