#pragma once

#include "render/objects/AutoPtr.h"
#include "worlds/DrawOrderWorld.h"
#include "worlds/GsBucketKey.h"

/// Gives the world's agents what the system's own levels of detail, imposters and render states need.
void setUpDrawOrderAgents(VYR::Tessaro::BaseDrawOrderWorld& world);

/// A DrawZDepthWorld as views use it, or one that the ray tracer sees, too.
template <class W>
VYR::Objects::AutoPtr<VYR::Objects::IWorld> newDrawOrderWorld(VYR::Devices::AVirtualDevice* device) {
    constexpr float kDistance = 0x1p-23f;
    const VYR::Objects::AutoPtr<VYR::Graphics::BaseBucketKey> key = new GsBucketKey;
    const VYR::Objects::AutoPtr<W> world = new W(device, false, key.Get(), kDistance, kDistance);
    setUpDrawOrderAgents(*world);
    return VYR::Objects::AutoPtr<VYR::Objects::IWorld>(world.Get());
}
