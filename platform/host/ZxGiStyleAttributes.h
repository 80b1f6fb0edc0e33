/// Holder of a plot style's line attributes; implemented by the display system.
#pragma once
#include "host/ZxGiLineAttributes.h"

class ZxGiStyleAttributes {
public:
    virtual ~ZxGiStyleAttributes() = default;
    virtual const ZxGiLineAttributes* lineAttributes() const = 0;
    virtual ZxGiLineAttributes* lineAttributes() = 0;
    /// Clones its argument; null leaves none.
    virtual void setLineAttributes(const ZxGiLineAttributes*) = 0;
    virtual void slot4() = 0;
};
