/*
 * Draws a picture as a textured quad in screen pixels with the stock solid effect. The main
 * function first gathers effect, texture and sampler, and returns without drawing when the effect
 * or the texture can't be had. After that two guard objects save the device states and the
 * context's matrices, and their destructors put them back once the quad is drawn.
 */
#include "ownerdraw/drawRasterAsScreenQuad.h"

#include "common/GsNames.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/device/TextureInstance.h"
#include "render/effects/StockEffects.h"

#include <string>

using namespace VYR::Devices;
using VYR::Objects::AutoPtr;
using VYR::Objects::Intern;

namespace {

/// The picture lies on top of everything so far and must not hide what is drawn after it.
class OverlayStates {
public:
    // Saving must come before setting, or the destructor would bring back the overlay's own
    // states.
    explicit OverlayStates(AVirtualDevice& device) : m_device(device) {
        static const auto* const depth = Intern(L"ZOff");
        const RenderStateCache& states = *device.Caches()->RenderStates();
        device.SaveBlend();
        device.SaveDepthStencil();
        device.SetBlendState(static_cast<ABlendState*>(states.Find(GsName::BlendMultOver)));
        device.SetDepthStencilState(static_cast<ADepthStencilState*>(states.Find(depth)));
    }
    ~OverlayStates() {
        m_device.RestoreDepthStencil(0);
        m_device.RestoreBlend(0);
    }
    OverlayStates(const OverlayStates&) = delete;

private:
    AVirtualDevice& m_device;
};

/// Drawing a quad changes them.
class SavedMatrices {
public:
    // The matrices are kept by value, since references into the context would follow the very
    // change they are to undo.
    explicit SavedMatrices(ADrawContext& context)
        : m_context(context), m_world(context.ExactWorldMatrix()), m_view(context.ExactViewMatrix()),
          m_projection(context.ExactProjectionMatrix()) {}
    ~SavedMatrices() {
        m_context.WorldMatrix(m_world);
        m_context.ViewLocaleMatrix(m_view);
        m_context.ProjectionMatrix(m_projection);
    }
    SavedMatrices(const SavedMatrices&) = delete;

private:
    ADrawContext& m_context;
    const VYR::Objects::Matrix4<double> m_world, m_view, m_projection;
};

AutoPtr<ASimpleTexture> textureOf(AVirtualDevice& device, const KV_Image_Data& raster, bool isFixed) {
    ImageDescription description;
    description.Width = raster.width();
    description.Height = raster.height();
    description.Format = kBgra8;
    description.RowPitch = raster.pitch();
    description.HasTransparency = true;
    // Only fixed pictures pass the key on. It holds nothing but the stamp, so the stamp has to
    // tell them apart: stamp 12 gives "Raster12".
    const std::wstring key = L"Raster" + std::to_wstring(raster.changeStamp);
    return device.Caches()->Textures()->Acquire(isFixed ? &key : nullptr, description, raster.pixels());
}

} // namespace

void drawRasterAsScreenQuad(ADrawContext& context, const KV_Shared_Image& raster, const GsScreenRectangle& place,
                            bool isFixed) {
    AVirtualDevice* device = context.VirtualDevice();
    // Empty pictures and places end here, before an effect or a texture is made; raster is tested
    // before it is dereferenced.
    if (!device || !raster || !raster->pixels() || raster->width() < 1 || raster->height() < 1 || place.width < 1 ||
        place.height < 1)
        return;
    static const auto* const solid = Intern(L"Stock_Solid");
    IRenderEffect* effect = device->Caches()->Effects()->Find(solid);
    const AutoPtr<EffectInstance> instance = effect ? effect->CreateInstance() : nullptr;
    auto* look = dynamic_cast<SolidEffectInstance*>(instance.Get());
    // A missing effect, or one of another type, leaves look null and so the texture null; the one
    // test below covers these cases too.
    const AutoPtr<ASimpleTexture> texture = look ? textureOf(*device, *raster.get(), isFixed) : nullptr;
    if (!texture)
        return;
    const AutoPtr<TextureInstance> picture =
        new TextureInstance(texture.Get(), device->Caches()->SamplerStates()->Acquire(0, kClamp).Get());
    look->ColorSource(0);
    look->Color({1, 1, 1});
    look->Opacity(1);
    look->Texture(picture.Get());
    look->TextureAlphaFlag(true);

    // Both guards must stay named variables that live to the end of the function: a temporary
    // would restore before DrawQuad runs.
    const OverlayStates states(*device);
    const SavedMatrices matrices(context);
    Sys::mDrawManager.DrawQuad(context, true, look, place.x, place.y, place.width, place.height, 0, false,
                               {0, 0, 1, 1});
}

void drawRasterAsScreenQuad(ADrawContext& context, const KV_Shared_Image& raster, int32_t x, int32_t y) {
    if (raster)
        drawRasterAsScreenQuad(context, raster, {x, y, raster->width(), raster->height()});
}
