/*
 * Merges rasterizer descriptions by mask, and changes a device's blend, depth and rasterizer
 * states for a while. The setters write to copies begun from the device's current values; Commit
 * hands over just the kinds touched, after remembering the states found there, and Restore puts
 * those back. Moving to another device restores the old one first.
 */
#include "render/device/DeviceStates.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/StateSetter.h"

namespace VYR::Devices {

// Fields whose bit is set come from the argument, the others from here: mask 6 replaces Cull and
// Third. The new object's mask joins both.
AutoPtr<ARasterizerState> ARasterizerState::Resolve(AVirtualDevice* device, const RasterizerDesc& over) const {
    AutoPtr<ARasterizerState> result = new ARasterizerState(device);
    RasterizerDesc& desc = result->Desc;
    desc = Desc;
    if (over.Mask & 1)
        desc.Fill = over.Fill;
    if (over.Mask & 2)
        desc.Cull = over.Cull;
    if (over.Mask & 4)
        desc.Third = over.Third;
    if (over.Mask & 8)
        desc.Fourth = over.Fourth;
    if (over.Mask & 0x20)
        desc.Smooth = over.Smooth;
    if (over.Mask & 0x40)
        desc.Scissor = over.Scissor;
    if (over.Mask & 0x80)
        desc.DepthClip = over.DepthClip;
    if (over.Mask & 0x100)
        desc.Multisample = over.Multisample;
    desc.Mask |= over.Mask;
    return result;
}

void StateSetter::Device(AVirtualDevice* device) {
    if (device == mDevice)
        return;
    // Has to run while the old device is still set. Before a Commit it does nothing, so the flags
    // are cleared below as well; otherwise copies of the old device's states would reach the new
    // one.
    Restore();
    mDevice = device;
    mSetBlend = mSetDepth = mSetRasterizer = mBlendChanged = false;
}

// The states to change start from those of the device.
ABlendState& StateSetter::Blend() {
    // Copied once and reused until the flag is cleared, so several setters add up in one state.
    if (!mSetBlend) {
        mBlend = new ABlendState(mDevice);
        if (mDevice)
            *mBlend = mDevice->CurrentBlend();
        mSetBlend = true;
    }
    return *mBlend;
}
ADepthStencilState& StateSetter::Depth() {
    if (!mSetDepth) {
        mDepth = new ADepthStencilState(mDevice);
        if (mDevice)
            *mDepth = mDevice->CurrentDepthStencil();
        mSetDepth = true;
    }
    return *mDepth;
}
ARasterizerState& StateSetter::Rasterizer() {
    if (!mSetRasterizer) {
        mRasterizer = new ARasterizerState(mDevice);
        if (mDevice)
            *mRasterizer = mDevice->CurrentRasterizer();
        mSetRasterizer = true;
    }
    return *mRasterizer;
}

void StateSetter::BlendEnable(bool on, int target) {
    if (target != 0)
        return;
    Blend().Enable = on;
    mBlendChanged = true;
}
void StateSetter::SourceBlend(int factor) { Blend().Source = factor; }
void StateSetter::DestinationBlend(int factor) { Blend().Destination = factor; }
void StateSetter::AlphaSourceBlend(int factor) { Blend().AlphaSource = factor; }
void StateSetter::AlphaDestinationBlend(int factor) { Blend().AlphaDestination = factor; }
void StateSetter::DepthEnable(bool on) { Depth().DepthTest = on; }
void StateSetter::DepthWrite(bool on) { Depth().DepthWrite = on; }
void StateSetter::DepthFunction(int compare) { Depth().Compare = compare; }
void StateSetter::CullMode(int cull) { Rasterizer().Desc.Cull = static_cast<std::uint32_t>(cull); }

void StateSetter::RenderState(const UString* name) {
    // An unknown name changes nothing. A found state is copied whole over earlier changes of its
    // kind; later setters alter the copy, not the cached one.
    IDeviceState* state = mDevice ? mDevice->Caches()->RenderStates()->Find(name) : nullptr;
    if (auto* blend = dynamic_cast<ABlendState*>(state)) {
        Blend() = *blend;
        mBlendChanged = true;
    } else if (auto* depth = dynamic_cast<ADepthStencilState*>(state)) {
        Depth() = *depth;
    } else if (auto* rasterizer = dynamic_cast<ARasterizerState*>(state)) {
        Rasterizer() = *rasterizer;
    }
}

void StateSetter::Commit() {
    if (!mDevice)
        return;
    // Only the first Commit remembers; a later one would take this setter's own states for the old
    // ones.
    if (!mCommitted) {
        mOldBlend = mDevice->BlendState();
        mOldDepth = mDevice->DepthStencilState();
        mOldRasterizer = mDevice->RasterizerState();
        mCommitted = true;
    }
    if (mSetBlend)
        mDevice->SetBlendState(mBlend);
    if (mSetDepth)
        mDevice->SetDepthStencilState(mDepth);
    if (mSetRasterizer)
        mDevice->SetRasterizerState(mRasterizer);
}

void StateSetter::Restore() {
    if (!mCommitted || !mDevice)
        return;
    mDevice->SetBlendState(mOldBlend);
    mDevice->SetDepthStencilState(mOldDepth);
    mDevice->SetRasterizerState(mOldRasterizer);
    // Cleared so that the next change starts from the device's values of that time.
    mCommitted = mBlendChanged = mSetBlend = mSetDepth = mSetRasterizer = false;
}

} // namespace VYR::Devices
