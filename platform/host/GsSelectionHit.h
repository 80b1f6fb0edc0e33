/// Where something was hit, in device pixels from the viewport's lower left corner, while requests count from the upper
/// one: the middle of the request's rectangle where the thing is there, else one of its corners. The smaller z, the
/// nearer.
#pragma once
#include "host/Forward.h"
#include "host/ZxGePoint3d.h"

struct GsSelectionHit {
    ZxGePoint3d point;
    ZxGsView* view = nullptr;
    uint64_t zero1 = 0;
    uint32_t zero2 = 0;
    int32_t hitKind = 0;
    int32_t subKind = 0;
    uint8_t flag = 0; // 1: tested, but not (or not wholly) in the region
};
