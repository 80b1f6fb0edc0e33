/*
 * Makes the shared render device, puts it into GsGlobals and fits the settings that depend on it.
 * The order is select, store, configure, because configureVirtualDevice works on the device it
 * finds in GsGlobals. Creation itself is sent to frameThread, first with what the host's settings
 * ask for and, failing that, with software Direct3D 11. The global holds a counted reference as a
 * plain pointer, so a device is replaced through storeVirtualDevice, which releases the old one.
 */
#include "frame/GsVirtualDevice.h"

#include "common/GsGlobals.h"
#include "frame/GsFrameThread.h"
#include "host/Spanlet.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/text/TextGlobalSetting.h"
#include "windows/SystemServices.h"

#include <algorithm>
#include <array>
#include <string_view>

using namespace VYR::Devices;
using VYR::Objects::Intern;

namespace {
enum DeviceType { kHardware = 1, kReference = 2, kSoftware = 3 };

constexpr std::wstring_view kClassPrefix = L"VirtualDevice";

const VYR::Objects::UString* dx11() {
    static const auto* const name = Intern(L"VirtualDeviceDx11");
    return name;
}

// Cuts by length alone: VirtualDeviceDx11 gives Dx11. A class name shorter than the prefix would
// make substr throw.
std::wstring shortName(AVirtualDevice& device) { return device.ClassName()->Text().substr(kClassPrefix.size()); }

/// The folder of the device's own files is searched last. One path of each list is ours and is replaced.
void updateSearchPaths(const std::wstring& folder) {
    // Index of our path in each list, -1 before the first call. It is kept between calls, so the
    // paths in front of ours must stay in place.
    static std::array<int, 2> own{-1, -1};
    FileHandler& files = Sys::Files();
    const std::array<SearchPathList*, 2> lists{&files.ShaderPaths(), &files.EffectPaths()};
    for (size_t i = 0; i < lists.size(); ++i) {
        if (own[i] >= 0 && own[i] < lists[i]->Count())
            lists[i]->RemoveAt(own[i]);
        lists[i]->Add(folder.c_str());
        own[i] = lists[i]->Count() - 1;
    }
}
} // namespace

void ensureVirtualDevice(HWND window) {
    if (GsGlobals::get().virtualDevice || !window)
        return;
    if (auto device = selectVirtualDevice(window)) {
        storeVirtualDevice(std::move(device));
        configureVirtualDevice();
    }
}

VYR::Objects::AutoPtr<AVirtualDevice> createVirtualDevice(ACreationParameters& parameters,
                                                          const VYR::Objects::UString* className, bool exact) {
    GsRequestBasedThread* thread = frameThread;
    if (!thread)
        return nullptr;
    return thread->send("createVirtualDevice", [&]() -> VYR::Objects::AutoPtr<AVirtualDevice> {
        parameters.ClassName = className;
        auto device = Sys::CreateVirtualDevice(parameters);
        // A refused device also leaves the library's list. The null makes selectVirtualDevice try
        // software, or give up if it already has.
        if (device && !exact && (device->FeatureLevel() == 40 || device->FeatureLevel() == 41)) {
            Sys::VirtualDevices().Remove(device);
            return nullptr;
        }
        return device;
    });
}

void storeVirtualDevice(VYR::Objects::AutoPtr<AVirtualDevice> device) {
    // Detach hands the caller's reference to the global. The old device is released only after the
    // exchange, when the global no longer points to it.
    if (AVirtualDevice* old = GsGlobals::get().virtualDevice.exchange(device.Detach()))
        old->ReleaseRef();
}

VYR::Objects::AutoPtr<AVirtualDevice> selectVirtualDevice(HWND window) {
    Spanlet::Config& config = *Spanlet::global()->config();
    const uint32_t preferred = config.hardwareInfo.preferredDeviceKind;
    ACreationParameters parameters(window);
    parameters.Flags = 0x100;
    const VYR::Objects::UString* className = dx11();
    if (preferred == 10) {
        parameters.DeviceType = config.hardwareAcceleration ? kHardware : kSoftware;
    } else {
        parameters.DeviceType = config.hardwareSupported && config.hardwareAcceleration ? kHardware : kSoftware;
        className = Intern(DeviceCertification::LongDeviceName(preferred == 3 ? 2 : preferred == 7 ? 6 : preferred));
    }
    auto device = createVirtualDevice(parameters, className, false);
    const bool fallback = !device;
    if (fallback) {
        parameters.DeviceType = kSoftware;
        device = createVirtualDevice(parameters, dx11(), false);
        if (!device)
            return nullptr;
    }
    virtualDeviceDisplayName(*device, 1);
    device->Caches()->AddDefaults();
    VYR::Text::TextGlobalSetting::InitializeDevice(device);
    // Switched off only once the software device exists, so later calls ask for software at once.
    // When both attempts fail, the setting stays as it was.
    if (fallback)
        config.hardwareAcceleration = false;
    GsGlobals::get().failedFrames = 0;
    return device;
}

void configureVirtualDevice() {
    GsGlobals& globals = GsGlobals::get();
    AVirtualDevice* device = globals.virtualDevice;
    if (!device)
        return;
    const std::wstring name = shortName(*device);
    globals.openGl = name == L"GL";
    if (GsRequestBasedThread* thread = frameThread)
        globals.compatibleTextureFormat = thread->send("GetCompatibleTextureFormat", [device] {
            return device->Caps() ? int32_t(device->Caps()->GetCompatibleFormat(kBgra8, kUseTexture, 1, 0)) : 0;
        });
    // Dx11 gives Direct3D11: the first two letters go, and min keeps substr in range for shorter
    // names. SW is cut below, so Dx11SW would share that folder.
    std::wstring folder = globals.openGl ? L"OpenGL" : L"Direct3D" + name.substr(std::min<size_t>(2, name.size()));
    for (size_t at; (at = folder.find(L"SW")) != folder.npos;)
        folder.erase(at, 2);
    const auto fragments = globals.systemFolders.find(GsGlobals::kFragmentFolder);
    // Joined without a separator, so the fragment folder has to bring its own at the end.
    updateSearchPaths((fragments == globals.systemFolders.end() ? L"" : fragments->second) + folder);
}

std::wstring virtualDeviceDisplayName(AVirtualDevice& device, int samples) {
    const int type = device.CreationParameters().DeviceType;
    // A software Dx11 device with 4 samples becomes "swDx11 (x4)"; a hardware Dx10 one of level 41
    // with 1 sample becomes "Dx10.01".
    std::wstring name = type == kReference ? L"ref" : type == kSoftware ? L"sw" : L"";
    name += shortName(device);
    if (device.ClassName()->Text() == L"VirtualDeviceDx10")
        name += device.FeatureLevel() == 41 ? L".01" : device.FeatureLevel() == 45 ? L".1" : L"";
    if (samples != 1)
        name += L" (x" + std::to_wstring(samples) + L")";
    static std::wstring published;
    if (name != published) {
        // Each wide character is cut to a char, so only an ASCII name arrives whole.
        windows::setEnvironment("GsDevice", std::string(name.begin(), name.end()));
        published = name;
    }
    return name;
}
