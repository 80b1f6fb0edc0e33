/*
 * Turns a scene style's photographic exposure into fragment parameters: first the colour, then the
 * plain numbers, and last the size of the picture if there is one.
 */
#include "frame/panes/GsExposureParameters.h"

#include "common/GsNames.h"
#include "frame/fragments/FragmentParameters.h"
#include "render/device/ASimpleTexture.h"
#include "render/effects/Lights.h"

using namespace VYR::Devices;

void setExposureParameters(AFragment& fragment, const GsDrawSceneStyle::Data::Exposure& exposure,
                           const ATarget* picture) {
    // The fragment takes a colour, so the temperature in kelvin is converted to RGB first; alpha
    // is fixed at 1.
    setFragmentParameterFloat4(fragment, GsName::whitepoint,
                               float4(LightUtil::ConvertKelvinToRGB(exposure.whitePoint, 1.0f), 1.0f));
    // Values that are passed on unchanged need just a row here; what is converted or depends on
    // the picture is set outside the table.
    const std::pair<const UString*, float> kValues[] = {{GsName::cm2_factor, exposure.factor},
                                                        {GsName::saturation, exposure.saturation},
                                                        {GsName::phototone_gamma, exposure.gamma},
                                                        {GsName::crush_blacks, exposure.crushBlacks},
                                                        {GsName::burn_highlights, exposure.burnHighlights},
                                                        {GsName::film_iso, exposure.filmIso},
                                                        {GsName::camera_shutter, exposure.cameraShutter},
                                                        {GsName::f_number, exposure.fNumber},
                                                        {GsName::focal_length, exposure.focalLength},
                                                        {GsName::aperture, exposure.aperture},
                                                        {GsName::vignetting, exposure.vignetting}};
    for (const auto& [name, value] : kValues)
        setFragmentParameterFloat(fragment, name, value);
    // The exposure values are set by now, so without a usable picture only the size is left out.
    // The test also keeps a zero width from the division below.
    if (!picture || picture->Width() <= 0)
        return;
    // Height over width, not the reverse: 1920 by 1080 gives 0.5625. Both are converted first, as
    // integer division would give 0.
    setFragmentParameterFloat(fragment, GsName::aspect_ratio, float(picture->Height()) / float(picture->Width()));
    setFragmentParameterInt(fragment, GsName::image_x_resolution, picture->Width());
    setFragmentParameterInt(fragment, GsName::image_y_resolution, picture->Height());
}
