/*
 * Finds or loads a driver module by its file name and calls its routine to make renderer data or a
 * font engine. The registry keeps the modules that did load, and its lock covers both the search
 * and the routine's run. sharedRendererData goes the same way with the configured driver and keeps
 * the result.
 */
#include "common/GsDriverModules.h"

#include "host/PAL.h"
#include "host/Spanlet.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <vector>

namespace {
struct Registry {
    std::mutex lock;
    std::vector<std::unique_ptr<BaseModule>> modules;
};

Registry& registry() {
    static Registry registry;
    return registry;
}

/// The module's routine, or null. Under the registry's lock.
template <typename Routine>
Routine findRoutine(BaseModule::Kind kind, const std::wstring& file, const std::wstring& directory) {
    auto& modules = registry().modules;
    // The file name alone decides: the directory of the first successful load stands. A module of
    // another kind gives null, since its routine has a different signature than the cast would
    // claim.
    const auto found = std::ranges::find(modules, file, [](auto& module) { return module->file(); });
    if (found != modules.end())
        return (*found)->kind() == kind ? reinterpret_cast<Routine>((*found)->routine()) : nullptr;
    auto module = std::make_unique<BaseModule>(kind, file, directory);
    // A module that fails isn't kept, so the next call tries again.
    if (!module->load())
        return nullptr;
    modules.push_back(std::move(module));
    return reinterpret_cast<Routine>(modules.back()->routine());
}
} // namespace

BaseModule::BaseModule(Kind kind, std::wstring file, std::wstring directory)
    : m_kind(kind), m_file(std::move(file)), m_directory(std::move(directory)) {}

bool BaseModule::load() {
    if (!m_routine)
        m_routine = KW_Load_Current_Dynamic_Routine(m_file.c_str(), routineName(), m_directory.c_str());
    return m_routine != nullptr;
}

void BaseModule::unload() {
    if (!m_routine)
        return;
    m_routine = nullptr;
    KW_Unload_Dynamic_Routine(m_file.c_str(), routineName());
}

KV_Renderer createDriverRendererData(const std::wstring& file, const std::wstring& directory) {
    // The mutex isn't recursive: a routine that came back here on the same thread would lock it
    // twice.
    std::lock_guard guard(registry().lock);
    const auto routine = findRoutine<KW_Device_Routine>(BaseModule::kDevice, file, directory);
    return KV_Renderer(routine ? routine() : nullptr);
}

KV_Handle<KV_Font_Engine> acquireFontEngine(const KV_Renderer* renderer, const std::wstring& directory) {
    std::lock_guard guard(registry().lock);
    const auto routine = findRoutine<KW_Font_Engine_Routine>(BaseModule::kFontEngine, L"gdifont17.pvd", directory);
    return KV_Handle<KV_Font_Engine>(
        routine && renderer ? routine(*renderer, Veltrane::Tessaro::PAL::FontProvider::get()) : nullptr);
}

KV_Renderer sharedRendererData() {
    static KV_Renderer shared;
    // Tested and set outside the registry's lock, hence one thread only. While the handle stays
    // empty, each call tries again.
    if (!shared) {
        const Spanlet::Config& config = *Spanlet::global()->config();
        shared = createDriverRendererData(config.driverModule, config.driverDirectory);
    }
    return shared;
}
