/*
 * Copies the stored ray tracer settings into the traits object that the caller passes in, field by
 * field and unchanged.
 */
#include "host/ZxDbLumexRenderSettings.h"

#include "host/ZxGiLumexRenderSettingsTraits.h"

uint32_t ZxDbLumexRenderSettings::setAttributes(ZxGiDrawableTraits* traits) {
    // Traits of another kind, like null, end as null here and receive nothing; the result is 0
    // either way.
    auto* settings = dynamic_cast<ZxGiLumexRenderSettingsTraits*>(traits);
    if (!settings)
        return 0;
    settings->setRenderTarget(values.renderTarget);
    settings->setRenderTime(values.renderTime);
    settings->setRenderLevel(values.renderLevel);
    settings->setLightingModel(values.lightingModel);
    settings->setFilterType(values.filterType);
    settings->setFilterWidth(values.filterWidth);
    settings->setFilterHeight(values.filterHeight);
    settings->setRenderOption(values.renderOption);
    settings->setPrecision(values.precision);
    return 0;
}
