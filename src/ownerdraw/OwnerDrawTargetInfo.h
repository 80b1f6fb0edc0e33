#pragma once

#include "host/ZxGeMatrix3d.h"
#include "older/KV_Values.h"
#include "render/Forward.h"

#include <cstdint>

class GsDrawView;
class GsOwnerDrawClip;
class KV_Shared_Image;

/// What content that draws itself is drawn into. Draw thread, for one draw.
struct OwnerDrawTargetInfo {
    OwnerDrawTargetInfo(GsDrawView& view, const VYR::Devices::ADrawContext& context);

    GsDrawView& drawView;
    uint32_t targetWidth = 0, targetHeight = 0; ///< 0 without a target
    /// The view's part of it in pixels, y up from its lower edge.
    double left = 0, bottom = 0, right = 0, top = 0;
    bool offscreen = false;
    KV_RGB32 background;
    const GsOwnerDrawClip* clip = nullptr; ///< what is seen of the content; null: all

    /// Cuts a picture whose upper left corner lies there, counted from that of the target.
    void clipPicture(KV_Shared_Image& picture, int x, int y) const;
};

/// World to pixels of the target, y up.
ZxGeMatrix3d computeOwnerDrawWorldToDevice(const OwnerDrawTargetInfo& target);
