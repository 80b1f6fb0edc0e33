// Function that scripts call by name; prototypes stand in the class factory.
#pragma once

#include "render/objects/IBaseInterface.h"

namespace VYR::Graphics {

class AScriptCallback : public IBaseInterface, public IClone {
    VYR_INTERFACE(AScriptCallback, IBaseInterface, L"AScriptCallback")
    ~AScriptCallback() override = default;
    /// A literal comes as a string parameter, a missing argument as null. The answer is ignored.
    virtual bool invoke(ScriptInterpreter* interpreter, AParameter* first, AParameter* second) = 0;
    AScriptCallback* Clone() override = 0;
};

} // namespace VYR::Graphics
