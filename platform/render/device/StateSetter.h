// Changes device states in a group and puts them back. Draw thread.
#pragma once

#include "render/device/DeviceStates.h"

namespace VYR::Devices {

class StateSetter {
public:
    explicit StateSetter(AVirtualDevice* device) : mDevice(device) {}
    void Device(AVirtualDevice* device);

    // Set by this setter and not restored.
    bool IsBlendSet(int target) const { return target == 0 && mBlendChanged; }
    void BlendEnable(bool on, int target = 0);
    void SourceBlend(int factor);
    void DestinationBlend(int factor);
    void AlphaSourceBlend(int factor);
    void AlphaDestinationBlend(int factor);
    void DepthEnable(bool on);
    void DepthWrite(bool on);
    void DepthFunction(int compare);
    void CullMode(int cull);
    // Takes a cached state by name.
    void RenderState(const UString* name);

    // The first commit keeps what was set on the device; restoring puts it back and does nothing before a commit.
    void Commit();
    void Restore();

private:
    ABlendState& Blend();
    ADepthStencilState& Depth();
    ARasterizerState& Rasterizer();

    AVirtualDevice* mDevice;
    bool mCommitted = false, mBlendChanged = false;
    bool mSetBlend = false, mSetDepth = false, mSetRasterizer = false;
    AutoPtr<ABlendState> mBlend, mOldBlend;
    AutoPtr<ADepthStencilState> mDepth, mOldDepth;
    AutoPtr<ARasterizerState> mRasterizer, mOldRasterizer;
};

} // namespace VYR::Devices
