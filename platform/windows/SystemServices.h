#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

/// What the system asks of the operating system beside windows and text. Any thread.
namespace windows {
/// One steady clock for everything that is timed. Once set it stands still.
int64_t milliseconds();
void setMilliseconds(int64_t value);
void useRealClock();
/// The same clock in finer steps.
int64_t ticks();
int64_t ticksPerSecond();

/// 0 to 32767.
int random15();

/// Where the fragment library and the plug-ins lie.
std::filesystem::path executableFolder();
void setExecutableFolder(const std::filesystem::path& folder);
/// Where this library itself lies.
std::filesystem::path libraryFolder();
/// Writes the process environment; std::getenv reads it.
void setEnvironment(const char* name, const std::string& value);

/// Text of files and of the host's narrow interfaces is UTF-8; false for malformed text.
bool toWide(std::string_view text, std::wstring& out);
/// Between wide text and paths, which are UTF-8 whatever the process's locale is; the library's own conversions ask the
/// locale and throw.
std::filesystem::path toPath(std::wstring_view text);
std::wstring toText(const std::filesystem::path& path);

/// The ground under painted content, 0x00BBGGRR.
uint32_t windowColor();
} // namespace windows
