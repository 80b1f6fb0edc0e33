/*
 * Holds the process-wide services of the graphics system: devices, caches, shader callbacks, file
 * lookup and the message log. They are statics inside functions, built on the first call, so they
 * don't depend on the start-up order of source files. CreateVirtualDevice checks the request and
 * the refusals, asks for a GLDevice and enters the new device in the list that Shutdown walks. Log
 * entries and refusals share one mutex, which isn't recursive, so code that holds it mustn't call
 * Error or Warning.
 */
#include "render/device/Sys.h"

#include "render/device/ADrawContext.h"
#include "render/device/AParameter.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/fragments/FragmentManager.h"
#include "render/lines/StyleEngine.h"
#include "render/objects/ObjModel.h"
#include "render/opengl/GLDevice.h"

#include "windows/SystemServices.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <set>

namespace VYR::Devices {

namespace {

struct Journal {
    std::mutex mutex;
    std::vector<std::wstring> entries;
    // Class names count by address here, so Refuse needs the same interned pointer that
    // CreateVirtualDevice looks up.
    std::set<std::pair<const UString*, int>> refused;
};
Journal& TheLog() {
    static Journal log;
    return log;
}
constexpr std::size_t kMostEntries = 1000;

AMemoryQueryHandler& MachineMemory() {
    static AMemoryQueryHandler handler;
    return handler;
}

} // namespace

AMemoryQueryHandler* Sys::mMemoryQueryHandler = &MachineMemory();

void VirtualDeviceList::Remove(AVirtualDevice* device) {
    // Drops only the list's reference; a device held elsewhere lives on.
    std::erase_if(mDevices, [&](const AutoPtr<AVirtualDevice>& entry) { return entry.Get() == device; });
}

void SystemShaderParameters::Register(const wchar_t* name, Callback callback, int) {
    // Interned because Find looks up a UString, not a text. Registering a name again replaces its
    // callback.
    mCallbacks[Intern(name)] = callback;
}
SystemShaderParameters::Callback SystemShaderParameters::Find(const UString* name) const {
    auto found = mCallbacks.find(name);
    return found == mCallbacks.end() ? nullptr : found->second;
}

void SearchPathList::RemoveAt(int index) {
    if (index >= 0 && index < Count())
        mPaths.erase(mPaths.begin() + index);
}

// Appending an empty path leaves a separator at the end.
std::wstring FileHandler::Folder() const { return windows::toText(windows::executableFolder() / ""); }

void FileHandler::AddImageSearchPath(const wchar_t* folder) {
    std::lock_guard lock(mMutex);
    // Folders are compared as text, and a repeated one keeps its first place in the search order.
    if (std::find(mImagePaths.begin(), mImagePaths.end(), folder) == mImagePaths.end())
        mImagePaths.emplace_back(folder);
}

std::wstring FileHandler::FindImage(const std::wstring& file) const {
    // Given an error code, the file checks return false for a place that can't be read instead of
    // throwing.
    std::error_code error;
    const std::filesystem::path path = windows::toPath(file);
    if (path.is_absolute())
        return std::filesystem::is_regular_file(path, error) ? file : std::wstring();
    std::lock_guard lock(mMutex);
    // The earliest folder that has the file wins. After them the path is tried as given, from the
    // working directory; an empty string means not found.
    for (const std::wstring& folder : mImagePaths)
        if (const auto place = windows::toPath(folder) / path; std::filesystem::is_regular_file(place, error))
            return windows::toText(place);
    return std::filesystem::is_regular_file(path, error) ? file : std::wstring();
}

bool FileHandler::LoadFragmentLibrary(const wchar_t* file) {
    if (!file)
        return false;
    std::error_code error;
    const std::filesystem::path asked = windows::toPath(file), own = windows::libraryFolder() / asked.filename();
    // The file in the library folder steps in only when the asked path is missing and this one
    // exists. Otherwise the asked path goes on unchanged, even if it is missing too.
    const bool isOwnWanted = !std::filesystem::exists(asked, error) && std::filesystem::exists(own, error);
    return Sys::DefaultFragmentManager()->LoadLibrary(isOwnWanted ? windows::toText(own) : file);
}

AutoPtr<AVirtualDevice> Sys::CreateVirtualDevice(const ACreationParameters& asked) {
    static const UString* const gl = Intern(L"VirtualDeviceGL");
    static const UString* const fallback = Intern(L"VirtualDeviceDx11");
    ACreationParameters parameters = asked;
    // Filled in before the refusals are checked, so a request without a name is refused under
    // VirtualDeviceGL.
    if (!parameters.ClassName)
        parameters.ClassName = gl;
    // The second name passes only with device type 3, and it gets a GLDevice as well.
    if (parameters.ClassName != gl && !(parameters.ClassName == fallback && parameters.DeviceType == 3))
        return nullptr;
    {
        // The lock has to end with this block, because Error further down takes the same mutex.
        std::lock_guard lock(TheLog().mutex);
        if (TheLog().refused.contains({parameters.ClassName, parameters.DeviceType}))
            return nullptr;
    }
    std::unique_ptr<GLDevice> context = GLDevice::Create();
    if (!context) {
        Error(L"OpenGL 4.5 is not available");
        return nullptr;
    }
    AutoPtr<AVirtualDevice> device = new AVirtualDevice(parameters, std::move(context));
    // The list keeps its own reference until Remove or Shutdown, so the device outlives the
    // caller's pointer.
    VirtualDevices().mDevices.push_back(device);
    return device;
}

VirtualDeviceList& Sys::VirtualDevices() {
    // Devices that nobody shut down are left to the end of the process.
    static VirtualDeviceList list;
    return list;
}

// Nothing here outlives its device.
void Sys::Reset() {}
void Sys::Shutdown() {
    // The loop walks the list itself, so ShutDown mustn't add or remove entries. References are
    // dropped only after the last device has shut down.
    for (const AutoPtr<AVirtualDevice>& device : VirtualDevices().mDevices)
        device->ShutDown();
    VirtualDevices().mDevices.clear();
}

SysCacheManager* Sys::Caches() {
    static SysCacheManager caches;
    return &caches;
}
Graphics::FragmentManager* Sys::DefaultFragmentManager() {
    static Graphics::FragmentManager manager;
    return &manager;
}
Graphics::StyleEngine* Sys::StyleEngine() {
    static AutoPtr<Graphics::StyleEngine> engine(new Graphics::StyleEngine);
    return engine;
}
SystemShaderParameters& Sys::ShaderParameters() {
    static SystemShaderParameters parameters;
    return parameters;
}
FileHandler& Sys::Files() {
    static FileHandler files;
    return files;
}

void Sys::Error(const wchar_t* text, void*) {
    Journal& log = TheLog();
    std::lock_guard lock(log.mutex);
    // A text still in the log isn't printed again, though it is stored each time. Null is stored
    // as an empty entry and not printed.
    if (text && std::find(log.entries.begin(), log.entries.end(), text) == log.entries.end())
        std::fprintf(stderr, "Graphics system: %s\n", windows::toPath(text).c_str());
    // The oldest entry goes before the new one comes, so the log never exceeds 1000.
    if (log.entries.size() == kMostEntries)
        log.entries.erase(log.entries.begin());
    log.entries.emplace_back(text ? text : L"");
}
void Sys::Warning(const wchar_t* text, void* more) { Error(text, more); }
std::vector<std::wstring> Sys::Log() {
    // The copy is made under the lock, so the caller can read it while other threads log.
    std::lock_guard lock(TheLog().mutex);
    return TheLog().entries;
}
void Sys::ClearLog() {
    std::lock_guard lock(TheLog().mutex);
    TheLog().entries.clear();
}
void Sys::Refuse(const UString* className, int deviceType, bool refuse) {
    std::lock_guard lock(TheLog().mutex);
    // Affects only later calls of CreateVirtualDevice; existing devices stay. Refusing a pair
    // twice counts once, so one call with false lifts it.
    if (refuse)
        TheLog().refused.emplace(className, deviceType);
    else
        TheLog().refused.erase({className, deviceType});
}

} // namespace VYR::Devices
