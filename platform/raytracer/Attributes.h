// What the ray tracer keeps beside objects of the render library. Draw thread.
#pragma once

#include "render/objects/ARefCounted.h"

namespace VYR::Devices {
class LightInstance;
class ARenderCamera;
} // namespace VYR::Devices

namespace VYR::Lumex {

/// Attachment key of render nodes: a colour 0xAABBGGRR that replaces the node's own.
extern const Objects::UString* const EXTRA_COLOR_AND_ALPHA;

/// Stored only: the system's panes map the tones. The flag stands between the fourth and the fifth value.
class ToneMappingParameters : public Objects::ARefCounted {
public:
    int mode = 0;
    float values[10] = {};
    bool flag = false;
};
class LumexLogarithmicToneMappingParameters : public ToneMappingParameters {
public:
    LumexLogarithmicToneMappingParameters() { mode = 1; }
};
class LumexPhotographicToneMappingParameters : public ToneMappingParameters {
public:
    LumexPhotographicToneMappingParameters() { mode = 2; }
};

class Attributes {
public:
    /// Without them a light throws sharp shadows.
    struct LightAttributes {
        /// Radius of a light that has a place, in units of the scene; angle in degrees of a distant one. Larger ones
        /// have softer shadows; 0: no shadows.
        float value = 0;
    };
    /// Of them aperture, shutter, film speed and white point count.
    struct CameraAttributes {
        int kind = 2; ///< photographic
        float values[10] = {};
        float whitePoint = 6500; ///< kelvin
    };
    static void SetLightAttributes(Devices::LightInstance* light, const LightAttributes& attributes);
    /// Null when none were set.
    static const LightAttributes* lightAttributes(const Devices::LightInstance& light);
    static void SetCameraAttributes(Devices::ARenderCamera* camera, const CameraAttributes& attributes);
    /// Null when none were set.
    static const CameraAttributes* cameraAttributes(const Devices::ARenderCamera& camera);
};

} // namespace VYR::Lumex
