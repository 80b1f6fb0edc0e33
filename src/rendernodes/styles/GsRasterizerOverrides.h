#pragma once

#include "common/GsRecentAnswers.h"
#include "render/device/DeviceStates.h"
#include "worlds/GsOverrideState.h"
#include "worlds/GsRecordKey.h"

#include <map>

using GsRasterizerOverride = GsOverrideState<VYR::Devices::ARasterizerState>;

/// Finds or makes the rasterizer states that drawables ask for; equal settings share one state and one override object.
/// Owned by the node builders' context, used on the thread that builds render nodes.
class GsRasterizerOverrides {
public:
    /// Null without a device.
    static VYR::Devices::ARasterizerState* stateFor(VYR::Devices::AVirtualDevice* device,
                                                    const GsRasterizerStateDescription& description);
    GsRasterizerOverride* overrideFor(VYR::Devices::AVirtualDevice* device,
                                      const GsRasterizerStateDescription& description);

private:
    struct Key {
        uint64_t caches = 0; ///< of the device
        GsRasterizerStateDescription description;
        bool operator==(const Key&) const = default;
    };
    GsRecentAnswers<Key, GsRasterizerOverride*> m_recent;
    std::map<VYR::Devices::ARasterizerState*, VYR::Objects::AutoPtr<GsRasterizerOverride>> m_overrides;
};
