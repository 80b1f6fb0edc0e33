// Observer of running fragments. Draw thread.
#pragma once

#include "render/Forward.h"

namespace VYR::Devices {

class IScriptDebugHook {
public:
    /// Not owned; may be null.
    inline static IScriptDebugHook* mDebugHook = nullptr;

    virtual ~IScriptDebugHook() = default;
    /// The output asked for is null when the fragment is run directly.
    virtual void BeginFragment(AFragment*, ScriptInterpreter*, OutParameter* output) = 0;
    virtual void BeginProcedure(AFragment*, ScriptInterpreter*) = 0;
    /// The flag is false when an If skips the command.
    virtual void RunCommand(AFragment*, ScriptInterpreter*, std::int32_t index, bool flag) = 0;
    virtual void EndFragment(AFragment*, ScriptInterpreter*) = 0;
};

} // namespace VYR::Devices
