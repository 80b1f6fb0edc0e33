#include "host/PAL.h"

#include "windows/SystemServices.h"

#include <cstdlib>

namespace Veltrane::Tessaro::PAL {

namespace Settings {

std::optional<std::wstring> Container::find(const wchar_t* name) const {
    {
        std::lock_guard lock(m_mutex);
        if (const auto found = m_entries.find(name); found != m_entries.end())
            return found->second;
    }
    std::string narrow;
    for (const wchar_t* c = name; *c; ++c) {
        if (*c > 127)
            return std::nullopt;
        narrow.push_back(char(*c));
    }
    const char* text = std::getenv(narrow.c_str());
    if (!text)
        return std::nullopt;
    std::wstring wide;
    windows::toWide(text, wide);
    return wide;
}

bool Container::exists(const wchar_t* name) const { return find(name).has_value(); }

std::wstring Container::getString(const wchar_t* name, const wchar_t* fallback) const {
    return find(name).value_or(fallback ? fallback : L"");
}

void Container::set(const wchar_t* name, std::optional<std::wstring> value) {
    std::lock_guard lock(m_mutex);
    m_entries[name] = std::move(value);
}

Container& envVars() {
    static Container container;
    return container;
}

} // namespace Settings

namespace {
std::atomic<bool> multiThreading = true;
}

bool Process::supportsMultiThreading() { return multiThreading; }
void Process::setSupportsMultiThreading(bool value) { multiThreading = value; }

constinit std::atomic<int> SEH::failAt = -1;

bool SEH::shouldFail() {
    int left = failAt.load();
    while (left >= 0)
        if (failAt.compare_exchange_weak(left, left - 1))
            return left == 0;
    return false;
}

FontProvider* FontProvider::get() {
    static FontProvider provider;
    return &provider;
}

} // namespace Veltrane::Tessaro::PAL
