/// Further calls beside the geometry of draws that are not the display system's own; found through the run-time class.
#pragma once
#include "host/Forward.h"
#include "host/ZxRxObject.h"

class ZxGiExtendedGeometry : public ZxRxObject {
    ZXRX_CLASS(ZxGiExtendedGeometry)
    virtual int32_t rasterImage(ZxDbRasterImage*) = 0;
    virtual bool extendedCall(const uint64_t args[8]) = 0;
};
