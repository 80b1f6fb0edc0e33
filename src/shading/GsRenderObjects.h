#pragma once

#include "drawables/attributes/GsAttributes.h"
#include "frame/GsDrawSceneStyle.h"
#include "frame/RenderSettingData.h"
#include "host/ZxGiToneOperatorParameters.h"
#include "older/KV_Fog.h"
#include "older/KV_Texture.h"

/// What a host's scene style says about drawn pictures. Plain value.
struct GsSceneStyleRecord {
    ZxGiPhotographicExposureParameters exposure;
    bool isExposureEnabled = false;
    uint32_t fullShadowMode = GsDrawSceneStyle::kAllShadows;
    bool hasReflection = false, hasAmbientOcclusion = false;
    double reflectionPlane = 0; ///< height
};

/// Fog and surroundings of ray-traced pictures, as a host object gives them. Owned by its node. Main thread.
class GsRenderEnvironment final : public GsAttribute {
public:
    KV_Handle<KV_Fog_Data> fog; ///< empty until something of it is set
    KV_Complex_Image_Texture texture;
    bool enabled = true;
};

/// How ray-traced pictures are to be made. Owned by its node, or made for one picture. Main thread.
class GsLumexRenderSettings final : public GsAttribute {
public:
    RenderSettingData data;
};
