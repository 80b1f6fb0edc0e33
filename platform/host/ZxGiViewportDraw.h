/// Draw for one view.
#pragma once
#include "host/ZxDbObjectId.h"
#include "host/ZxGiCommonDraw.h"

// Adds to the common draw what belongs to a single view. Viewport and geometry come as references,
// so callers needn't test for null.
class ZxGiViewportDraw : public ZxGiCommonDraw {
    ZXRX_CLASS(ZxGiViewportDraw)
    virtual ZxGiViewport& viewport() const = 0;
    virtual ZxGiViewportGeometry& geometry() const = 0;
    virtual uint32_t sequenceNumber() const = 0;
    virtual bool isValidId(uint32_t) const = 0;
    virtual ZxDbObjectId viewportObjectId() const = 0;
};
