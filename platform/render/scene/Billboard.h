// Places a group on the screen: its children are drawn in pixel units. Attached to the group by InterfaceID.
#pragma once

#include "render/geometry/Vec.h"
#include "render/objects/ARefCounted.h"

namespace VYR::Graphics {

class Billboard : public ARefCounted {
    VYR_INTERFACE(Billboard, ARefCounted, L"Billboard")
    Billboard();

    void Mode(int mode) { mMode = mode; }
    int Mode() const { return mMode; }
    void Anchor(const float3& anchor) { mAnchor = anchor; }
    const float3& Anchor() const { return mAnchor; }
    /// Pixels from the viewport's lower left corner, y up.
    void ScreenPosition(const float3& position) { mPosition = position; }
    const float3& ScreenPosition() const { return mPosition; }
    void ScreenSpace(bool position, bool size) { mScreenPlace = position, mScreenSize = size; }
    bool ScreenSpacePosition() const { return mScreenPlace; }
    bool ScreenSpaceSize() const { return mScreenSize; }
    void FixedScale(float scale) { mScale = scale; }
    float FixedScale() const { return mScale; }

private:
    int mMode = 0;
    float3 mAnchor, mPosition;
    bool mScreenPlace = false, mScreenSize = false;
    float mScale = 1;
};

} // namespace VYR::Graphics
