/// The host's platform layer: environment entries, process matters, guarded calls, fonts. Any thread.
#pragma once
#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <string>

namespace Veltrane::Tessaro::PAL {

namespace Settings {

class Container {
public:
    /// True for an entry that was set, else for one of the process environment.
    bool exists(const wchar_t* name) const;
    std::wstring getString(const wchar_t* name, const wchar_t* fallback = L"") const;
    /// For tests; nullopt hides the entry, also one of the process environment.
    void set(const wchar_t* name, std::optional<std::wstring> value);

private:
    std::optional<std::wstring> find(const wchar_t* name) const;

    mutable std::mutex m_mutex;
    std::map<std::wstring, std::optional<std::wstring>> m_entries;
};

Container& envVars();

} // namespace Settings

class Process {
public:
    static bool supportsMultiThreading();
    static void setSupportsMultiThreading(bool value);
};

class SEH {
public:
    /// True when the call returned, false when it threw.
    template <class F>
    static bool callWithSEH(F&& call) {
        if (shouldFail())
            return false;
        try {
            call();
            return true;
        } catch (...) {
            return false;
        }
    }
    /// For tests: -1 is off; n makes the n-th next call answer false without running, then it is off again.
    static std::atomic<int> failAt;

private:
    static bool shouldFail();
};

class FontProvider {
public:
    static FontProvider* get();
};

} // namespace Veltrane::Tessaro::PAL
