#pragma once

#include "host/ZxGeMatrix3d.h"
#include "older/KV_Values.h"
#include "render/Forward.h"

#include <cstdint>

class GsDrawView;

/// What content that draws itself is drawn into. Draw thread, for one draw.
struct OwnerDrawTargetInfo {
    OwnerDrawTargetInfo(GsDrawView& view, const VYR::Devices::ADrawContext& context);

    GsDrawView& drawView;
    uint32_t targetWidth = 0, targetHeight = 0; ///< 0 without a target
    /// The view's part of it in pixels, y up from its lower edge.
    double left = 0, bottom = 0, right = 0, top = 0;
    bool offscreen = false;
    KV_RGB32 background;
};

/// World to pixels of the target, y up.
ZxGeMatrix3d computeOwnerDrawWorldToDevice(const OwnerDrawTargetInfo& target);
