/*
 * Hands each call of the script debug hook on to the plug-ins in the order in which they were
 * added, and withdraws the global hook when the manager is destroyed.
 */
#include "diagnostics/GsScriptFragmentPlugIns.h"

#include "render/objects/UString.h"

#include <algorithm>

// Interned, so that a kind can be recognised by its address alone.
const VYR::Objects::UString* const GsFragmentEventPlugIn::kKind = VYR::Objects::Intern(L"ETW");

GsScriptFragmentPlugInManager::~GsScriptFragmentPlugInManager() {
    // Clears the hook only if it is still this manager; one that was set later stays. Otherwise
    // the library would go on calling a destroyed object.
    if (mDebugHook == this)
        mDebugHook = nullptr;
}

bool GsScriptFragmentPlugInManager::has(const VYR::Objects::UString* kind) const {
    return std::ranges::any_of(m_plugIns, [=](const auto& plugIn) { return plugIn->kind() == kind; });
}

void GsScriptFragmentPlugInManager::BeginFragment(PlugIn::Fragment* fragment, PlugIn::Interpreter* run,
                                                  PlugIn::Output* output) {
    // A plug-in mustn't add another to the manager during this call or the three below: the vector
    // could move its elements under the loop.
    for (const auto& plugIn : m_plugIns)
        plugIn->BeginFragment(fragment, run, output);
}

void GsScriptFragmentPlugInManager::BeginProcedure(PlugIn::Fragment* fragment, PlugIn::Interpreter* run) {
    for (const auto& plugIn : m_plugIns)
        plugIn->BeginProcedure(fragment, run);
}

void GsScriptFragmentPlugInManager::RunCommand(PlugIn::Fragment* fragment, PlugIn::Interpreter* run, int32_t index,
                                               bool flag) {
    for (const auto& plugIn : m_plugIns)
        plugIn->RunCommand(fragment, run, index, flag);
}

void GsScriptFragmentPlugInManager::EndFragment(PlugIn::Fragment* fragment, PlugIn::Interpreter* run) {
    for (const auto& plugIn : m_plugIns)
        plugIn->EndFragment(fragment, run);
}
