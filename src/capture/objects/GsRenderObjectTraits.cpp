/*
 * Holds the render environment's longer accessors, which make fog data on demand and load the
 * surroundings picture, and the class lookup of the Lumex settings.
 */
#include "capture/objects/GsRenderObjectTraits.h"

#include "host/Spanlet.h"
#include "host/ZxCmEntityColor.h"
#include "host/ZxGiMaterialTexture.h"
#include "images/GsImageFiles.h"

#include <algorithm>

// Makes the fog data at the first write, so an environment whose fog is never set has none.
KV_Fog_Data& RenderEnvironmentTraits::writableFog() {
    if (!m_environment.fog)
        m_environment.fog.reset(new KV_Fog_Data);
    return m_environment.fog.writable();
}

// Reading doesn't make fog data; without any, a shared default object answers.
const KV_Fog_Data& RenderEnvironmentTraits::fog() const {
    static const KV_Fog_Data unset;
    return m_environment.fog ? *m_environment.fog.get() : unset;
}

void RenderEnvironmentTraits::setFogColor(const ZxCmEntityColor& color) {
    writableFog().color = {float(color.red()), float(color.green()), float(color.blue())};
}

ZxCmEntityColor RenderEnvironmentTraits::fogColor() const {
    const KV_Color& color = fog().color;
    // The float components are cut to whole numbers and packed: 32, 64, 96 gives 0xC2204060.
    return ZxCmEntityColor(0xC2000000 | uint32_t(color.red) << 16 | uint32_t(color.green) << 8 | uint32_t(color.blue));
}

void RenderEnvironmentTraits::setEnvironmentMap(const ZxGiMaterialTexture* texture) {
    // Null or another kind of texture leaves the present surroundings in place.
    if (!texture || !texture->isKindOf(ZxGiImageFileTexture::desc()))
        return;
    int width = 0, height = 0;
    KV_Shared_Image image;
    loadImageFile(image, static_cast<const ZxGiImageFileTexture*>(texture)->sourceFileName().c_str(), 1,
                  Spanlet::global()->config()->imageReadOption, width, height);
    KV_Texture_Data& surroundings = m_environment.texture.writable();
    surroundings.image = image;
    std::ranges::fill(surroundings.modes, 2);
}

ZxRxClass* LumexRenderSettingsTraits::isA() const {
    return zxrxClassSlot(L"LumexRenderSettingsTraits").load(std::memory_order_acquire);
}
