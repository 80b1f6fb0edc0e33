// Render nodes of pictures.

#include "common/GsGlobals.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawthread/GsDrawThread.h"
#include "host/ZxDbRasterVariables.h"
#include "images/GsImageDrawable.h"
#include "images/GsRasterImage.h"
#include "images/RasterImageMaterial.h"
#include "images/RasterImageNode.h"
#include "raytracer/LumexToolkit.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/scene/GeometryNode.h"
#include "render/scene/GroupNode.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "rendernodes/GsNodeConfiguration.h"
#include "rendernodes/GsPrimitiveNodes.h"
#include "rendernodes/styles/GsClippingStyleGraph.h"
#include "scene/GsInstance.h"
#include "scene/GsRenderPass.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"
#include "scene/state/GsViewParameters.h"

#include <algorithm>
#include <cmath>
#include <memory>

using namespace VYR::Graphics;
using VYR::Tessaro::RasterImageEffect;
using VYR::Tessaro::RasterImageEffectInstance;
using VYR::Tessaro::RasterImageNode;
using VYR::Tessaro::RasterResolution;

namespace {

void configureImageNode(ImageNode2<double>& node, GsAttributeContext& context) {
    node.WorldMatrix(context.worldMatrix(), localeStrategyOf(context));
    // Added to what is there, since createImageNode sets a flag of its own before.
    node.mFlags |= computeRenderFlags(context, true) | kNodeOwnDrawing;
    applyColorAttachments(node, context, &GsAttributeContext::faceColor, context.shadedOpacity());
    applyRasterizerStateOverride(nodeBuilderContext(context.drawContext()), node, context, true);
    applyClippingStyleGraph(node, context);
    setLayerIdAttachment(node, context.layerId());
}

/// Null without a device.
AutoPtr<RasterImageEffectInstance> acquireRasterImageEffect(GsAttributeContext& context) {
    // The device's cache keeps one effect under its name; each picture gets an instance of its own
    // to set its opacity on.
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    if (!device)
        return nullptr;
    EffectCache& effects = *device->Caches()->Effects();
    IRenderEffect* effect = effects.Find(RasterImageEffect::kEffectName);
    if (!effect) {
        const AutoPtr<IRenderEffect> made = new RasterImageEffect(device, context.usesDrawOrderZ());
        effects.Add({RasterImageEffect::kEffectName, 0, 0, 255}, made.Get());
        effect = made.Get(); // the cache keeps it
    }
    return static_cast<RasterImageEffectInstance*>(effect->CreateInstance());
}

/// Pixels along the longer side of the copy that the ray tracer gets, which reads pictures whole: more than usual only
/// where the view is so near that it shows them.
int tracedSize(GsAttributeContext& context, const BoundedPlane<double>& plane) {
    // Takes the point of the picture closest to the camera's target, and divides the longer side
    // by the size of a pixel there. A side of 100 units at 0.02 units a pixel gives 5000; at 0.1
    // it gives 1000, which is raised to 2048.
    constexpr double kUsual = 2048, kMost = 8192;
    GsViewState& view = context.drawContext();
    const Matrix4<double> toWorld = context.worldMatrix();
    const double3 origin = toWorld.TransformPoint(plane.Evaluate(0, 0));
    // The axes are whole sides of the picture, so they are transformed as vectors, without the
    // translation.
    const double3 right = toWorld.TransformVector(plane.UAxis()), up = toWorld.TransformVector(plane.VAxis());
    GsBounds bounds;
    for (const double3& corner : {origin, origin + right, origin + up, origin + right + up})
        bounds.add(corner.x, corner.y, corner.z);
    constexpr int kOutside = 1;
    if (view.testBounds(bounds) == kOutside)
        return int(kUsual);
    const auto target = view.parameters().camera.target.value;
    const double3 away = double3(target.x, target.y, target.z) - origin;
    // Projects the way to the target onto a side and keeps it between the side's ends: 0 is the
    // origin corner, 1 the far end. The tiny floor prevents a division by zero for a side without
    // length.
    const auto along = [&](const double3& axis) {
        return axis * std::clamp(Dot(away, axis) / std::max(Dot(axis, axis), 1e-300), 0.0, 1.0);
    };
    const double3 nearest = origin + along(right) + along(up);
    const double pixel = view.pixelSizeAt({nearest.x, nearest.y, nearest.z});
    const double shown = pixel > 0 ? std::max(Length(right), Length(up)) / pixel : kUsual;
    return int(std::clamp(shown, kUsual, kMost));
}

AutoPtr<TextureInstance> pictureForTracing(AVirtualDevice& device, IImage& pixels, int most) {
    const int size[] = {pixels.Width(), pixels.Height()}, start[] = {0, 0};
    // Never enlarges. With at most 2048 pixels, 8192 by 1024 is scaled by 0.25 to 2048 by 256. The
    // shorter side keeps at least one pixel: that of 8192 by 2 would come to 0 otherwise.
    const double scale = std::min(1.0, double(most) / std::max({size[0], size[1], 1}));
    const int reduced[] = {std::max(int(size[0] * scale), 1), std::max(int(size[1] * scale), 1)};
    ImageDescription description;
    const auto data = pixels.GetData(description, start, size, reduced, kRgba8);
    const AutoPtr<ASimpleTexture> texture =
        data && data->Data() ? device.Caches()->Textures()->Acquire(nullptr, description, data->Data()) : nullptr;
    if (!texture)
        return nullptr;
    return new TextureInstance(texture.Get(), device.Caches()->SamplerStates()->Acquire(1, kClamp).Get());
}

/// Faded pictures show the background. Draw thread.
void showInRayTracer(RasterImageNode<double>& node, RasterImageEffectInstance& effect, IImage& pixels,
                     const GsRgb& background, int most) {
    using namespace VYR::Lumex;
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    if (!LumexToolkit::Device() || !device)
        return;
    // The node keeps its copy, so a node that has one doesn't read the pixels again.
    if (!node.Texture())
        node.Texture() = pictureForTracing(*device, pixels, most);
    if (!node.Texture())
        return;
    const AutoPtr<VYR::LumexShaderInterface::TextureInfo_UnifiedBitmap> bitmap =
        new VYR::LumexShaderInterface::TextureInfo_UnifiedBitmap;
    bitmap->fileName = LumexToolkit::generateTextureIdentifier(node.Texture().Get());
    bitmap->filter = 1;
    const ImageAttribute& look = *node.Model()->Attribute();
    const auto toVector = [](const float3& color) { return lxi::Vec3f{color.x, color.y, color.z}; };
    auto material = std::make_unique<VYR::Tessaro::RasterImageMaterialShaderInterface>();
    material->texture.linkTexture(bitmap.Get());
    material->color.value = toVector(look.BaseColor());
    material->backgroundColor.value = {background[0], background[1], background[2]};
    material->brightness.value = look.Brightness();
    material->contrast.value = look.Contrast();
    material->fade.value = look.Fade();
    // Read back from the effect, where buildRenderNode has to set it before it sends this work.
    material->opacity.value = effect.Parameter(RasterImageEffect::kOpacity)->AsFloat();
    material->textureAlpha.value = look.mTransparent;
    material->decal.value = look.mDecal;
    // Registered under the effect instance that the node draws with; release gives up ownership,
    // so the pointer no longer deletes the material.
    LumexToolkit::RegisterFibrelEffect(&effect, material.release());
}

/// The host's settings of all raster images. Null when the host can't show any, or has none.
class RasterVariables {
public:
    // Opens the variables for as long as this object lives; the destructor closes them.
    RasterVariables() {
        using Open = ZxDbRasterVariables* (*)(void*, void*, void*);
        // Kept for all later objects once found. A failed search leaves it null, so the next
        // object tries again.
        static Open known = nullptr;
        if (!known && zxrxLoadModule(L"ImageSupport"))
            known = reinterpret_cast<Open>(zxrxFindExport(L"ImageSupport", "ismOpenRasterVariables"));
        hasModule = known != nullptr;
        m_variables = known ? known(nullptr, nullptr, nullptr) : nullptr;
    }
    ~RasterVariables() {
        if (m_variables)
            m_variables->close();
    }
    // A copy would close the same variables a second time.
    RasterVariables(const RasterVariables&) = delete;
    RasterResolution resolution() const {
        return m_variables && m_variables->quality() == 0 ? RasterResolution::Half : RasterResolution::Full;
    }
    bool plotsFrames() const {
        constexpr int kNotPlotted = 3;
        // With the module there, frames are plotted unless the setting is 3, and also when there
        // are no variables; without the module they aren't.
        return hasModule && (!m_variables || m_variables->frame() != kNotPlotted);
    }

private:
    // Tells a missing module from missing variables, as both leave the pointer null.
    bool hasModule;
    ZxDbRasterVariables* m_variables;
};

bool isPlotting(const GsViewState& view) { return view.renderPass().displayState.isPlotting(); }

/// Whether the picture's sides run along those of the view.
bool isAligned(GsAttributeContext& context, const BoundedPlane<double>& plane) {
    // One side has to run along the view's up direction and the other across it. Either may be the
    // upright one and the sign is ignored, so quarter turns and mirrored pictures pass.
    const auto up = context.drawContext().parameters().camera.upVector.value;
    const double3 viewUp = Normalize(double3(up.x, up.y, up.z));
    const auto runsUp = [&](const double3& axis) {
        return std::abs(Dot(Normalize(context.worldMatrix().TransformVector(axis)), viewUp));
    };
    // The cosine hardly falls near parallel, so its limit lets through some 4.5e-5 radians. The
    // value of the other side grows in step with the angle and stops at 1e-5, which makes it the
    // stricter test.
    constexpr double kParallel = 1 - 1e-9, kAcross = 1e-5;
    const double u = runsUp(plane.UAxis()), v = runsUp(plane.VAxis());
    return (u > kParallel && v < kAcross) || (v > kParallel && u < kAcross);
}

std::array<uint8_t, 3> toBytes(const GsRgb& color) {
    const uint32_t word = packColor(color, 1);
    // The word 0xFF204080 gives 0x20, 0x40 and 0x80; the top byte is dropped.
    return {uint8_t(word >> 16), uint8_t(word >> 8), uint8_t(word)};
}

} // namespace

AutoPtr<ImageNode2<double>> createImageNode(GsAttributeContext& context, Image<double>& image) {
    const AutoPtr<ImageNode2<double>> node = new ImageNode2<double>(&image);
    node->mFlags |= VYR::Graphics::ImageNode;
    node->Opacity(context.opacity());
    configureImageNode(*node, context);
    return node;
}

void GsImageDrawable::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const GsSelectionWordGuard words(view, *this);
    GsAttributeContext context(view);
    const auto node = createImageNode(context, image());
    // What the context has read is asked for last, when the node is built and nothing more will be
    // read for it.
    instance.setRenderNode(node.Get(), context.reads());
}

void GsRasterImage::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const GsSelectionWordGuard words(view, *this);
    GsAttributeContext context(view);
    // Bitonal pictures are drawn in the entity's colour on that of the background.
    const Picture& picture =
        isBitonal() ? pictureIn(toBytes(context.faceColor()), toBytes(context.backgroundColor())) : pictureIn({}, {});
    const bool plots = isPlotting(view);
    // The alignment is worked out only for a plot. On this return the instance gets no node from
    // here.
    if (!picture.image || (plots && !isPlotted(isAligned(context, *picture.image->SurfaceModel()))))
        return;
    const RasterVariables variables;
    const AutoPtr<RasterImageNode<double>> node =
        new RasterImageNode<double>(*picture.image, *picture.pixels, variables.resolution());
    // Null without a device; the node is then set up without an effect and isn't sent to the ray
    // tracer.
    const AutoPtr<RasterImageEffectInstance> effect = acquireRasterImageEffect(context);
    if (effect)
        effect->Parameter(RasterImageEffect::kOpacity)->AsFloat(context.opacity());
    node->EffectInst(effect.Get());
    configureImageNode(*node, context);
    // The work takes node, effect, picture and context by reference, so it relies on send to
    // return only after it has run. The size is worked out beforehand on this thread, as it reads
    // the view.
    if (GsDrawThread* drawThread = GsGlobals::get().drawThread; effect && drawThread && context.isInteractiveRender())
        drawThread->send("showInRayTracer", [&, most = tracedSize(context, *picture.image->SurfaceModel())] {
            showInRayTracer(*node, *effect, *picture.pixels, context.backgroundColor(), most);
        });

    // Only a plot gets a frame, and only if there is an outline and the host's setting allows it.
    if (!plots || !outline() || !variables.plotsFrames()) {
        instance.setRenderNode(node.Get(), context.reads());
        return;
    }
    // An instance is given one render node, so picture and frame go into a group, the picture
    // first.
    const AutoPtr<GroupNode> framed = new GroupNode;
    framed->AddChild(node.Get());
    framed->AddChild(createPolylineNode(nodeBuilderContext(view), context, 0, *outline()).Get());
    instance.setRenderNode(framed.Get(), context.reads());
}
