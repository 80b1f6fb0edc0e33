/// What the host tells about a view when it makes one, and the host objects that a view asks. Main thread.
#pragma once
#include "host/Forward.h"
#include "host/ZxDbObjectId.h"

class ZxGsHostViewport {
public:
    virtual ~ZxGsHostViewport() = default;
    virtual void passBegin(int32_t code) = 0;
    virtual int16_t setting() const = 0;
};

struct ZxGsClientViewInfo {
    ZxGsHostViewport* hostViewport = nullptr;
    int64_t viewKind = 0; // 1: a sheet: where it is empty, the views that were added before it show
    ZxDbObjectId viewportObjectId;
    uint64_t extra = 0;
};

class ZxGsContrastRegionSource {
public:
    virtual ~ZxGsContrastRegionSource() = default;
    virtual void region(ZxGsDCRect& rect, uint8_t rgb[3]) = 0;
};
