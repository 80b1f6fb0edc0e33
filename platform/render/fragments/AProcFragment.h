// Fragment with a run step in C++.
#pragma once

#include "render/fragments/AFragment.h"

namespace VYR::Devices {

class AProcFragment : public AFragment {
    VYR_INTERFACE(AProcFragment, AFragment, L"AProcFragment")
    AProcFragment() = default;
    AProcFragment(const AProcFragment&) = default;
    ~AProcFragment() override;
    AProcFragment* Clone() override;

    /// Called before Run while IsInitialized answers false.
    virtual bool Initialize();
    virtual bool IsInitialized();
    /// After what feeds its wanted inputs, on the draw thread. False: outputs keep what they had.
    virtual bool Run(ScriptInterpreter*);
    virtual bool PostRun();
    virtual void Reserved1();
    bool IsPlugIn() const { return false; }
};

} // namespace VYR::Devices
