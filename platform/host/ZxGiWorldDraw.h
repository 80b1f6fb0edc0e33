/// Draw that serves all views alike.
#pragma once
#include "host/ZxGiCommonDraw.h"

class ZxGiWorldDraw : public ZxGiCommonDraw {
    ZXRX_CLASS(ZxGiWorldDraw)
    virtual ZxGiWorldGeometry& geometry() const = 0;
};
