/*
 * Answers requests for driver routines from factories that are compiled in, so no library is
 * opened. A lookup consults the set of forgotten modules under its mutex, then matches file and
 * routine name. A hit raises an atomic count that unloading lowers.
 */
#include "older/KW_Dynamic_Routines.h"

#include <atomic>
#include <mutex>
#include <set>
#include <string_view>

namespace {
std::atomic<int> loaded{0};
std::mutex forgottenMutex;
std::set<std::wstring> forgotten;

KV_Renderer_Data* makeRenderer() { return new KV_Renderer_Data; }
KV_Font_Engine* makeFontEngine(KV_Renderer, Veltrane::Tessaro::PAL::FontProvider*) { return new KV_Font_Engine; }

KW_Routine find(const std::wstring& file, std::string_view routine) {
    std::lock_guard lock(forgottenMutex);
    if (file.empty() || forgotten.count(file))
        return nullptr;
    const bool fonts = file == L"gdifont17.pvd";
    if (fonts && routine == "KW_Font_Engine")
        return reinterpret_cast<KW_Routine>(makeFontEngine);
    // Any file name but the font module's passes for a device module here; the routine name alone
    // decides.
    if (!fonts && routine == "KW_Device")
        return reinterpret_cast<KW_Routine>(makeRenderer);
    return nullptr;
}
} // namespace

KW_Routine KW_Load_Current_Dynamic_Routine(const wchar_t* file, const char* routine, const wchar_t*, int* status) {
    const KW_Routine found = file && routine ? find(file, routine) : nullptr;
    // Failed lookups don't count, so a caller unloads only what it was given.
    if (found)
        ++loaded;
    if (status)
        *status = found ? 0 : 1;
    return found;
}

void KW_Unload_Dynamic_Routine(const wchar_t*, const char*, int* status) {
    --loaded;
    if (status)
        *status = 0;
}

int KW_Loaded_Routines() { return loaded; }

void KW_Forget_Module(const std::wstring& file) {
    std::lock_guard lock(forgottenMutex);
    forgotten.insert(file);
}
