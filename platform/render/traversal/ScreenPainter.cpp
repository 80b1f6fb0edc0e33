/*
 * Draws flat triangles in pixel coordinates over the viewport. The constructor saves the context's
 * state and sets up its own, the destructor puts the saved one back, so the object's lifetime
 * bounds the change. Colored, Textured and Picture turn their arguments into interleaved vertices
 * and an instance of the stock solid effect, which Draw sends off at once. Without a device or
 * with an empty viewport the painter draws nothing.
 */
#include "render/traversal/ScreenPainter.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"
#include "render/device/DrawManager.h"
#include "render/device/StateSetter.h"
#include "render/device/TextureInstance.h"
#include "render/effects/RenderItem.h"
#include "render/effects/StockEffects.h"
#include "render/meshes/MeshMaker.h"

namespace VYR::Graphics {

struct ScreenPainter::Kept {
    // Runs in the painter's initializer list, before its constructor body changes anything it
    // reads.
    explicit Kept(ADrawContext& context)
        : World(context.ExactWorldMatrix()), View(context.ExactViewMatrix()),
          Projection(context.ExactProjectionMatrix()), Override(context.OverrideEffect()),
          Planes(context.ClippingPlanes()), Color(context.ExtraColorAndAlpha()), Bias(context.Bias()),
          Setter(context.VirtualDevice()) {}
    Matrix4<double> World, View, Projection;
    AutoPtr<EffectInstance> Override;
    AutoPtr<APlaneSetBase> Planes;
    float4 Color;
    int Bias;
    StateSetter Setter;
};

ScreenPainter::ScreenPainter(ADrawContext& context, bool blend, bool overNothing)
    : mContext(context), mKept(new Kept(context)), mOverNothing(overNothing) {
    AVirtualDevice* device = context.VirtualDevice();
    const SBox2 view = device ? device->Viewport() : SBox2{0, 0, 0, 0};
    mWidth = view.maxX - view.minX;
    mHeight = view.maxY - view.minY;
    // A missing device gives a width and height of 0, which Draw and the destructor also test.
    if (!device || mWidth <= 0 || mHeight <= 0)
        return;
    StateSetter& setter = mKept->Setter;
    setter.DepthEnable(false);
    setter.DepthWrite(false);
    setter.CullMode(kCullNone);
    setter.BlendEnable(blend);
    if (blend) {
        // Over nothing, colours are expected to carry their opacity already, so they aren't
        // multiplied by alpha again.
        setter.SourceBlend(overNothing ? kOne : kSourceAlpha);
        setter.DestinationBlend(kInvSourceAlpha);
        // Lets coverage add up in the target's alpha: 0.5 over 0.5 gives 0.5 + 0.5 * 0.5 = 0.75.
        setter.AlphaSourceBlend(kOne);
        setter.AlphaDestinationBlend(kInvSourceAlpha);
    }
    setter.Commit();
    // An override left in place would be drawn with instead of the painter's own effect.
    context.OverrideEffect(nullptr);
    context.ClippingPlanes(nullptr);
    context.ItemClippingPlanes(nullptr);
    context.ExtraColorAndAlpha({1, 1, 1, 1});
    context.Bias(0);
    // Maps pixels to clip space with the origin at the lower left and y up. At a width of 800, x =
    // 0 becomes -1, 400 becomes 0 and 800 becomes 1.
    Matrix4<double> pixels;
    pixels.m[0][0] = 2 / double(mWidth);
    pixels.m[1][1] = 2 / double(mHeight);
    pixels.m[3][0] = pixels.m[3][1] = -1;
    context.WorldMatrix(Matrix4<double>());
    context.ViewLocaleMatrix(Matrix4<double>());
    context.ProjectionMatrix(pixels);
}

ScreenPainter::~ScreenPainter() {
    // Has to come first, so that what is still pending is drawn with the painter's states and
    // matrices.
    DrawManager::Flush(mContext);
    // The device states were changed only if the constructor got past its size check.
    if (mWidth > 0 && mHeight > 0)
        mKept->Setter.Restore();
    mContext.WorldMatrix(mKept->World);
    mContext.ViewLocaleMatrix(mKept->View);
    mContext.ProjectionMatrix(mKept->Projection);
    mContext.OverrideEffect(mKept->Override.Get());
    mContext.ClippingPlanes(mKept->Planes.Get());
    mContext.ExtraColorAndAlpha(mKept->Color);
    mContext.Bias(mKept->Bias);
}

// The words must be laid out as the format says, with three vertices to a triangle.
void ScreenPainter::Draw(std::uint32_t format, const std::vector<float>& words, EffectInstance* effect) {
    AVirtualDevice* device = mContext.VirtualDevice();
    if (!device || !effect || words.empty() || mWidth <= 0 || mHeight <= 0)
        return;
    VertexBufferBuilder builder(0, FormatOf(device, format).Get());
    builder.AddFloats(words.data(), static_cast<std::uint32_t>(words.size()));
    AutoPtr<AVertexBuffer> vertices = builder.ToVertexBuffer(device);
    if (!vertices)
        return;
    AutoPtr<Devices::RenderItem> item = new Devices::RenderItem;
    AutoPtr<SimpleMesh> mesh = new SimpleMesh(kTriangleList, vertices.Get());
    item->RenderGeometry(mesh.Get());
    item->EffectInst(effect);
    mContext.ActiveItem(item.Get());
    item->Draw(mContext);
    mContext.ActiveItem(nullptr);
    // Flushed with each call, so later calls are drawn over this one in the order they were made.
    DrawManager::Flush(mContext);
}

namespace {

// Null without a device, when the effect isn't found, or when its instance is of another type.
// Callers then draw nothing.
AutoPtr<SolidEffectInstance> Solid(ADrawContext& context) {
    static const UString* const name = Intern(L"Stock_Solid");
    IRenderEffect* effect =
        context.VirtualDevice() ? context.VirtualDevice()->Caches()->Effects()->Find(name) : nullptr;
    AutoPtr<EffectInstance> made = effect ? effect->CreateInstance() : nullptr;
    return dynamic_cast<SolidEffectInstance*>(made.Get());
}

} // namespace

void ScreenPainter::Colored(const std::vector<float2>& places, const std::vector<float4>& colors) {
    AutoPtr<SolidEffectInstance> effect = Solid(mContext);
    if (!effect)
        return;
    effect->ColorSource(2);
    effect->VertexColorAlphaFlag(true);
    std::vector<float> words;
    // Seven floats for each vertex, so a triangle takes 21. Colors needs at least as many entries
    // as places.
    for (std::size_t i = 0; i < places.size(); ++i)
        words.insert(words.end(), {places[i].x, places[i].y, 0, colors[i].x, colors[i].y, colors[i].z, colors[i].w});
    Draw(kPosition | kColor, words, effect.Get());
}

void ScreenPainter::Textured(const std::vector<float2>& places, const std::vector<float2>& pairs,
                             ASimpleTexture* texture, bool linear, float opacity, bool alpha) {
    AutoPtr<SolidEffectInstance> effect = Solid(mContext);
    if (!effect || !texture)
        return;
    // The device needs no check here, because Solid gives an instance only when there is one.
    SamplerStateCache* samplers = mContext.VirtualDevice()->Caches()->SamplerStates();
    // Clamping keeps filtering at the border from mixing in texels of the opposite edge.
    AutoPtr<TextureInstance> instance = new TextureInstance(texture, samplers->Acquire(linear ? 1 : 0, kClamp).Get());
    // Over nothing the blend doesn't multiply by alpha, so the colour is scaled here. At opacity
    // 0.5 a white texel adds 0.5 either way: scaled here, or by the source alpha in the blend.
    const float strength = mOverNothing ? opacity : 1;
    effect->Color({strength, strength, strength});
    effect->Opacity(opacity);
    effect->Texture(instance.Get());
    effect->TextureAlphaFlag(alpha);
    std::vector<float> words;
    // Five floats for each vertex, and pairs must be at least as long as places.
    for (std::size_t i = 0; i < places.size(); ++i)
        words.insert(words.end(), {places[i].x, places[i].y, 0, pairs[i].x, pairs[i].y});
    Draw(kPosition | kTexCoord1, words, effect.Get());
}

void ScreenPainter::Picture(const float2& low, const float2& high, ASimpleTexture* texture, const float4& part,
                            bool linear, float opacity, bool alpha) {
    // Two triangles make the rectangle, and corners and texture pairs must keep the same order.
    // The vertical direction is turned over, since y goes up on screen: with part (0, 0, 1, 1) the
    // low corner gets (0, 1) and the high corner (1, 0).
    Textured(
        {low, {high.x, low.y}, high, low, high, {low.x, high.y}},
        {{part.x, part.w}, {part.z, part.w}, {part.z, part.y}, {part.x, part.w}, {part.z, part.y}, {part.x, part.y}},
        texture, linear, opacity, alpha);
}

} // namespace VYR::Graphics
