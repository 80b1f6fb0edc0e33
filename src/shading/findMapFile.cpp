/*
 * Finds the image file that a material names, on this machine, and remembers the answer.
 * findMapFileCached looks in a map first; on a miss findMapFile asks the host for a folder list
 * and tries the name as given, then its bare file name in one folder after another. A failed
 * search is stored as an empty optional, so it is not repeated either. Both the answers and the
 * strings behind the returned pointers live in one static map until resetMapFileCache empties it.
 */
#include "shading/findMapFile.h"

#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "common/GsHostQueries.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxGsHostCallbacks.h"
#include "windows/PlainText.h"
#include "windows/SystemServices.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <optional>
#include <string>

namespace {

using Path = std::optional<std::wstring>;

// Inserting into a std::map moves no other entry, so pointers from earlier lookups outlast later
// ones; clear() ends them.
std::map<std::wstring, Path>& answers() {
    static std::map<std::wstring, Path> answers;
    return answers;
}

// Reads the first character unchecked, so isRelative must not get an empty name.
bool isSeparator(wchar_t c) { return c == L'\\' || c == L'/'; }
bool isRelative(std::wstring_view name) { return !isSeparator(name[0]) && (name.size() < 2 || name[1] != L':'); }

// A longer path counts as missing, and so does one the file system fails on: the error code keeps
// exists() from throwing.
Path existing(const std::wstring& path) {
    constexpr size_t kLongest = 511;
    std::error_code error;
    return path.size() <= kLongest && std::filesystem::exists(windows::toPath(path), error) ? Path(path) : std::nullopt;
}
// "C:\maps" and "oak.jpg" give "C:\maps\oak.jpg". An empty folder finds nothing, which callers
// rely on for unset folders and blank list entries.
Path existingIn(std::wstring folder, std::wstring_view file) {
    if (folder.empty())
        return std::nullopt;
    if (!isSeparator(folder.back()))
        folder += wchar_t(std::filesystem::path::preferred_separator);
    return existing(folder.append(file));
}
// A relative hit is made absolute, so that a remembered answer still holds after the current
// folder changes.
Path existingAsGiven(const std::wstring& name) {
    std::error_code error;
    const Path found = existing(name);
    return found && isRelative(name) ? existingIn(windows::toText(std::filesystem::current_path(error)), name) : found;
}

std::wstring askHost(int32_t (ZxGsHostCallbacks::*question)(const wchar_t*, wchar_t*, int32_t), const wchar_t* name) {
    constexpr int32_t kFound = 5100;
    wchar_t buffer[1024] = {};
    ZxGsHostCallbacks* host = GsGlobals::get().hostCallbacks;
    const bool found =
        host &&
        GsDoor::callHost([&] { return (host->*question)(name, buffer, int32_t(std::size(buffer))); }, 0) == kFound;
    // Ends the text even if the host filled the whole buffer.
    buffer[std::size(buffer) - 1] = 0;
    return found ? buffer : L"";
}

/// Beside the host's own materials.
std::wstring materialFolder() {
    std::wstring path;
    if (!zxdbGetSystemMatInstallPath(path) || path.empty())
        return {};
    // The extension is replaced: "C:\lib\base.abc" becomes "C:\lib\base.mzm\1\Mats\".
    const wchar_t separator = wchar_t(std::filesystem::path::preferred_separator);
    return windows::toText(windows::toPath(path).replace_extension()) + L".mzm" + separator + L"1" + separator +
           L"Mats" + separator;
}

/// The host's path file has a folder in each line.
Path existingInListedFolders(std::wstring_view file) {
    const std::wstring list = askHost(&ZxGsHostCallbacks::findFile, L"qremaps.pth");
    if (list.empty())
        return std::nullopt;
    std::ifstream stream(windows::toPath(list));
    for (std::string line; std::getline(stream, line);) {
        if (line.starts_with('#'))
            continue;
        // The carriage return must go first, or it would shield the spaces before it from the
        // trimming. A line of spaces only becomes empty, as npos + 1 is 0.
        if (line.ends_with('\r'))
            line.pop_back();
        line.erase(line.find_last_not_of(' ') + 1);
        if (const Path found = existingIn(windows::toText(std::filesystem::path(line)), file))
            return found;
    }
    return std::nullopt;
}

Path findInSearchPath(const std::wstring& name, std::wstring_view folders) {
    if (const Path found = existingAsGiven(name))
        return found;
    // "D:\maps\oak.jpg" leaves "oak.jpg"; a name without separators stays whole, again because
    // npos + 1 is 0.
    const std::wstring_view file = std::wstring_view(name).substr(name.find_last_of(L"\\/:") + 1);
    if (file.empty())
        return std::nullopt;
    for (const std::wstring& folder : {readDrawingPrefix(), materialFolder()})
        if (const Path found = existingIn(folder, file))
            return found;
    while (!folders.empty()) {
        const size_t end = std::min(folders.find(L';'), folders.size());
        if (const Path found = existingIn(std::wstring(folders.substr(0, end)), file))
            return found;
        // Steps over the semicolon too; the min covers the last folder, which has none.
        folders.remove_prefix(std::min(end + 1, folders.size()));
    }
    return existingInListedFolders(file);
}

Path findMapFile(const std::wstring& name) {
    const std::wstring folders = askHost(&ZxGsHostCallbacks::environmentLookup, L"QREMAPS");
    if (folders.empty())
        return existingAsGiven(name);
    if (const Path found = findInSearchPath(name, folders))
        return found;
    // The second pass matters where file names are case-sensitive.
    return findInSearchPath(windows::lowerCase(name), folders);
}

} // namespace

const wchar_t* findMapFileCached(const wchar_t* name) {
    if (!name || !*name)
        return nullptr;
    auto answer = answers().find(name);
    if (answer == answers().end()) {
        const Path found = findMapFile(name); // the host may draw meanwhile, which forgets all answers
        // The iterator from before the search may be stale, so it is taken anew from the
        // insertion.
        answer = answers().insert_or_assign(name, found).first;
    }
    return answer->second ? answer->second->c_str() : nullptr;
}

void resetMapFileCache() { answers().clear(); }
