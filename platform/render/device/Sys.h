// Process-wide entry of the device layer. Draw thread unless a member says otherwise.
#pragma once

#include "render/device/ACreationParameters.h"
#include "render/device/DrawManager.h"
#include "render/objects/AutoPtr.h"

#include <functional>
#include <map>
#include <mutex>
#include <vector>

namespace VYR::Objects {
class AMemoryQueryHandler;
}

namespace VYR::Devices {

class VirtualDeviceList {
public:
    void Remove(AVirtualDevice* device);
    int Count() const { return static_cast<int>(mDevices.size()); }

private:
    friend class Sys;
    std::vector<AutoPtr<AVirtualDevice>> mDevices;
};

class DeviceCertification {
public:
    static const wchar_t* LongDeviceName(std::uint32_t kind) { return L"VirtualDeviceGL"; }
};

// Values that the system hands to every effect that has a parameter of the name.
class SystemShaderParameters {
public:
    using Callback = void (*)(ADrawContext&, AParameter& value);
    void Register(const wchar_t* name, Callback callback, int = 1);
    Callback Find(const UString* name) const;
    const std::map<const UString*, Callback>& All() const { return mCallbacks; }

private:
    std::map<const UString*, Callback> mCallbacks;
};

class SearchPathList {
public:
    int Count() const { return static_cast<int>(mPaths.size()); }
    void Add(const wchar_t* path) { mPaths.emplace_back(path); }
    void RemoveAt(int index);
    const std::wstring& At(int index) const { return mPaths.at(static_cast<std::size_t>(index)); }

private:
    std::vector<std::wstring> mPaths;
};

// Folders of the library; main thread at start.
class FileHandler {
public:
    std::wstring Folder() const; // with a trailing separator
    void AddImageSearchPath(const wchar_t* folder);
    // The file itself or its first match in the search paths; empty when there is none. Any thread.
    std::wstring FindImage(const std::wstring& file) const;
    // One that is missing is looked for beside this library. False when there is none, which stops nothing.
    bool LoadFragmentLibrary(const wchar_t* file);
    void PlugInDirectory(const wchar_t* folder) { mPlugIns = folder; }
    SearchPathList& ShaderPaths() { return mShaderPaths; }
    SearchPathList& EffectPaths() { return mEffectPaths; }

private:
    mutable std::mutex mMutex;
    std::vector<std::wstring> mImagePaths;
    std::wstring mPlugIns;
    SearchPathList mShaderPaths, mEffectPaths;
};

class Sys {
public:
    // Makes and lists the device; null when refused. "VirtualDeviceGL" is always served, "VirtualDeviceDx11" of type 3
    // by the same code; other classes are missing on this machine.
    static AutoPtr<AVirtualDevice> CreateVirtualDevice(const ACreationParameters& parameters);
    static VirtualDeviceList& VirtualDevices();
    static void Reset();
    static void Shutdown();

    static SysCacheManager* Caches();
    static Graphics::FragmentManager* DefaultFragmentManager(); // any thread
    static Graphics::StyleEngine* StyleEngine();
    static SystemShaderParameters& ShaderParameters();
    static FileHandler& Files();

    // Any thread; kept in a log, and told on stderr unless they still stand there.
    static void Error(const wchar_t* text, void* more = nullptr);
    static void Warning(const wchar_t* text, void* more = nullptr);
    static std::vector<std::wstring> Log();
    static void ClearLog();

    // For tests: refuses a device class and type from now on, or serves it again.
    static void Refuse(const UString* className, int deviceType, bool refuse = true);

    inline static DrawManager mDrawManager;
    static AMemoryQueryHandler* mMemoryQueryHandler; // may be null
};

} // namespace VYR::Devices
