/*
 * Supplies time, random numbers, folders and conversion between UTF-8 and wide text. The clock can
 * be replaced by a set time and the executable's folder by a given one. The first is kept in an
 * atomic and the second behind a mutex, so threads may share them.
 */
#include "windows/SystemServices.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <dlfcn.h>
#include <mutex>

namespace windows {
namespace {
// Marks that no time is set, so setting -1 milliseconds also brings back the real clock.
constexpr int64_t realClock = -1;
std::atomic<int64_t> setTime{realClock};

std::mutex folderMutex;
std::filesystem::path folder;
} // namespace

int64_t ticksPerSecond() { return 10'000'000; }

int64_t ticks() {
    // Read once, so that a change by another thread can't come between the test and the use. A set
    // time of 5 milliseconds gives 50,000 ticks.
    const int64_t time = setTime;
    if (time != realClock)
        return time * (ticksPerSecond() / 1000);
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::duration<int64_t, std::ratio<1, 10'000'000>>>(now).count();
}

int64_t milliseconds() { return ticks() / (ticksPerSecond() / 1000); }
void setMilliseconds(int64_t value) { setTime = value; }
void useRealClock() { setTime = realClock; }

int random15() {
    static std::atomic<uint32_t> state{1};
    // fetch_add returns the old value, so the step is added again. Each thread thus gets a number
    // of its own, and every run of the process yields the same sequence, from 0 to 32767.
    const uint32_t next = state.fetch_add(0x9E3779B9u) + 0x9E3779B9u;
    uint32_t mixed = (next ^ (next >> 16)) * 0x85EBCA6Bu;
    mixed = (mixed ^ (mixed >> 13)) * 0xC2B2AE35u;
    return int((mixed ^ (mixed >> 16)) & 0x7FFF);
}

std::filesystem::path executableFolder() {
    std::lock_guard lock(folderMutex);
    // Looked up once and kept. If the link can't be read the folder stays empty, and the next call
    // tries again.
    if (folder.empty()) {
        std::error_code error;
        folder = std::filesystem::read_symlink("/proc/self/exe", error).parent_path();
    }
    return folder;
}

void setExecutableFolder(const std::filesystem::path& value) {
    std::lock_guard lock(folderMutex);
    folder = value;
}

/// Found while the library is loaded: its name may be relative, and hosts change their folder.
static const std::filesystem::path ownFolder = [] {
    Dl_info found;
    std::error_code error;
    // Asks which loaded file contains the address of libraryFolder. The path is empty if that
    // isn't known.
    return dladdr(reinterpret_cast<const void*>(&libraryFolder), &found) && found.dli_fname
               ? std::filesystem::absolute(found.dli_fname, error).parent_path()
               : std::filesystem::path();
}();
std::filesystem::path libraryFolder() { return ownFolder; }

void setEnvironment(const char* name, const std::string& value) { setenv(name, value.c_str(), 1); }

// Leaves out unchanged unless the whole text is valid UTF-8.
bool toWide(std::string_view text, std::wstring& out) {
    std::wstring wide;
    wide.reserve(text.size());
    for (size_t i = 0; i < text.size();) {
        const uint8_t lead = uint8_t(text[i++]);
        // The lead byte tells how many bytes follow; -1 rejects bytes that can't begin a
        // character. For C3 A9 it is 1: 3 remains of the lead, and 3 << 6 | 0x29 gives 0xE9.
        const int more = lead < 0x80 ? 0 : lead >> 5 == 6 ? 1 : lead >> 4 == 14 ? 2 : lead >> 3 == 30 ? 3 : -1;
        if (more < 0 || text.size() - i < size_t(more))
            return false;
        uint32_t code = more ? lead & (0x3Fu >> more) : lead;
        for (int k = 0; k < more; ++k) {
            const uint8_t byte = uint8_t(text[i++]);
            if (byte >> 6 != 2)
                return false;
            code = code << 6 | (byte & 0x3F);
        }
        constexpr uint32_t least[4] = {0, 0x80, 0x800, 0x10000};
        // Refuses codes written with more bytes than they need, and surrogates, which UTF-8
        // excludes.
        if (code < least[more] || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000))
            return false;
        wide += wchar_t(code);
    }
    out = std::move(wide);
    return true;
}

// The reverse of toWide, without its checks: 0xE9 becomes C3 A9.
std::filesystem::path toPath(std::wstring_view text) {
    std::string narrow;
    for (const wchar_t character : text) {
        const auto code = uint32_t(character);
        const int more = code < 0x80 ? 0 : code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
        constexpr uint8_t lead[4] = {0, 0xC0, 0xE0, 0xF0};
        narrow += char(lead[more] | (code >> (6 * more)));
        for (int k = more - 1; k >= 0; --k)
            narrow += char(0x80 | (code >> (6 * k) & 0x3F));
    }
    return narrow;
}

std::wstring toText(const std::filesystem::path& path) {
    std::wstring text;
    if (!toWide(path.native(), text)) // a name in another encoding, which only its bytes can tell
        for (const char byte : path.native())
            text += wchar_t(uint8_t(byte));
    return text;
}

uint32_t windowColor() { return 0x00FFFFFF; }
} // namespace windows
