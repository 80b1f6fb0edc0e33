#pragma once

#include "common/GsSlot.h"
#include "render/Forward.h"
#include "render/fragments/IScriptDebugHook.h"

#include <memory>
#include <vector>

/// Follows the runs of script fragments: hears of each fragment, procedure and command. Owned by the manager; draw
/// thread.
class GsScriptFragmentBasePlugIn : public VYR::Devices::IScriptDebugHook {
public:
    using Fragment = VYR::Devices::AFragment;
    using Interpreter = VYR::Graphics::ScriptInterpreter;
    using Output = VYR::Devices::OutParameter;

    void BeginFragment(Fragment*, Interpreter*, Output*) override {}
    void BeginProcedure(Fragment*, Interpreter*) override {}
    void RunCommand(Fragment*, Interpreter*, int32_t, bool) override {}
    void EndFragment(Fragment*, Interpreter*) override {}
    /// There is one plug-in of a kind at most; null for those without one.
    virtual const VYR::Objects::UString* kind() const { return nullptr; }
};

/// For event tracing: where a machine offers none, there is nothing to tell.
class GsFragmentEventPlugIn final : public GsScriptFragmentBasePlugIn {
public:
    static const VYR::Objects::UString* const kKind;
    const VYR::Objects::UString* kind() const override { return kKind; }
};

/// Passes what the render library tells about script fragments on to its plug-ins, in their order. Made with the
/// system, fed on the draw thread.
class GsScriptFragmentPlugInManager final : public VYR::Devices::IScriptDebugHook {
public:
    using PlugIn = GsScriptFragmentBasePlugIn;

    ~GsScriptFragmentPlugInManager() override;

    void add(std::unique_ptr<PlugIn> plugIn) { m_plugIns.push_back(std::move(plugIn)); }
    const std::vector<std::unique_ptr<PlugIn>>& plugIns() const { return m_plugIns; }
    bool has(const VYR::Objects::UString* kind) const;

    void BeginFragment(PlugIn::Fragment* fragment, PlugIn::Interpreter* run, PlugIn::Output* output) override;
    void BeginProcedure(PlugIn::Fragment* fragment, PlugIn::Interpreter* run) override;
    void RunCommand(PlugIn::Fragment* fragment, PlugIn::Interpreter* run, int32_t index, bool flag) override;
    void EndFragment(PlugIn::Fragment* fragment, PlugIn::Interpreter* run) override;

private:
    std::vector<std::unique_ptr<PlugIn>> m_plugIns;
};
inline constinit GsSlot<GsScriptFragmentPlugInManager> scriptFragmentPlugIns{GsSlotLife::Process};
