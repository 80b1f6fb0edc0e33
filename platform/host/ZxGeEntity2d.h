#pragma once

#include "host/ZxGeEntityType.h"

#include <memory>

/// Base of the plane curves. The host makes them, the system copies them.
class ZxGeEntity2d {
public:
    virtual ~ZxGeEntity2d() = default;
    virtual int type() const = 0;
    /// Deep copy, owned by the caller; may be null.
    std::unique_ptr<ZxGeEntity2d> copy() const { return std::unique_ptr<ZxGeEntity2d>(doCopy()); }

protected:
    virtual ZxGeEntity2d* doCopy() const = 0;
};
