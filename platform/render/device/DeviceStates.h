// Depth, rasterizer, blend and sampler states. Fields are plain; the device reads them when the state is set and when
// it draws, so later changes count. Any thread.
#pragma once

#include "render/device/DeviceCodes.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Devices {

class IDeviceState : public ARefCounted {
public:
    // Key in the cache; set before adding.
    void Name(const UString* name) { mName = name; }
    const UString* Name() const { return mName; }

private:
    const UString* mName = nullptr;
};

class ADepthStencilState : public IDeviceState {
public:
    explicit ADepthStencilState(AVirtualDevice* device) {}

    // With the test off everything passes and no depth is written.
    bool DepthTest = true, DepthWrite = true;
    int Compare = kLessEqual;
    bool Stencil = false;
};

// Description of a rasterizer state or of an override.
struct RasterizerDesc {
    std::uint32_t Fill = 3; // 3 solid, 2 wire
    std::uint32_t Cull = kCullNone;
    std::uint32_t Third = 4; // stored
    float Fourth = 1.0f;     // stored
    bool Smooth = true;      // stored
    bool Scissor = false;
    bool DepthClip = true;
    bool Multisample = false;
    std::uint32_t Mask = 0; // fields filled in: 1, 2, 4, 8, 0x20, 0x40, 0x80, 0x100 in the order above
};

class ARasterizerState : public IDeviceState {
public:
    explicit ARasterizerState(AVirtualDevice* device) {}
    // A new state: this one with the fields in the mask of `over` replaced.
    AutoPtr<ARasterizerState> Resolve(AVirtualDevice* device, const RasterizerDesc& over) const;

    RasterizerDesc Desc;
};

class ABlendState : public IDeviceState {
public:
    explicit ABlendState(AVirtualDevice* device) {}

    bool Enable = false;
    int Source = kOne, Destination = kZero, AlphaSource = kOne, AlphaDestination = kZero;
    bool WriteColor = true;
};

class ASamplerState : public IDeviceState {
public:
    ASamplerState() = default;

    int AddressU = kWrap, AddressV = kWrap;
    bool Linear = true;
};

} // namespace VYR::Devices
