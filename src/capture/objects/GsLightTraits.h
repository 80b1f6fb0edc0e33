#pragma once

#include "common/GsPtr.h"

#include <cstdint>
#include <memory>

class GsLight;
class ZxGiDrawable;
class ZxGiDrawableTraits;

/// Takes what a host light says about itself, setter by setter, into a new light. Lives for one setAttributes call.
/// Main thread.
class GsLightTraits {
public:
    /// For the host's type of light object; null when it is none.
    static std::unique_ptr<GsLightTraits> create(uint32_t drawableType);
    virtual ~GsLightTraits() = default;

    virtual ZxGiDrawableTraits& traits() = 0;
    virtual GsLight& light() const = 0;
};

/// The light that a host object describes, read as one of that type; null when that is none.
GsPtr<GsLight> makeLight(ZxGiDrawable& object, uint32_t drawableType);
