// Output that hands on an input: same type and owner, always the input's present value. Writing to it does nothing.
#pragma once

#include "render/device/AParameter.h"

namespace VYR::Devices {

class AliasParameter : public OutParameter {
public:
    explicit AliasParameter(InParameter* of);
    ~AliasParameter() override;
    InParameter* Of() const { return mOf.Get(); }

private:
    AutoPtr<InParameter> mOf;
};

} // namespace VYR::Devices
