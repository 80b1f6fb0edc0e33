/// Settings of the ray tracer; an object enabler that may be absent.
#pragma once
#include "host/ZxDbObject.h"

class ZxDbLumexRenderSettings : public ZxDbObject {
    ZXRX_CLASS(ZxDbLumexRenderSettings)
    struct Values {
        uint32_t renderTarget = 0, renderTime = 0, renderLevel = 1, lightingModel = 0,
                 filterType = 0; // time in minutes
        float filterWidth = 1, filterHeight = 1;
        uint32_t renderOption = 0;
        float precision = 1;
    };
    Values values;

    uint32_t renderTarget() const { return values.renderTarget; }
    uint32_t lightingModel() const { return values.lightingModel; }
    uint32_t setAttributes(ZxGiDrawableTraits* traits) override;
};
