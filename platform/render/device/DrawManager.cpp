/*
 * Draws geometry through an effect instance: the active item of a context, or a textured rectangle
 * made on the spot. Both ways end in DrawWith, which runs the passes between activation and
 * termination of the effect. DrawFullScreen hands the size of the target to DrawPart, which saves
 * the viewport and matrices, draws through DrawQuad and puts them back. DrawQuad places its
 * rectangle by the projection matrix alone and restores only the clipping planes, so its direct
 * callers have to set their matrices again.
 */
#include "render/device/DrawManager.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/IRenderItem.h"
#include "render/geometry/XPlaneSet.h"
#include "render/meshes/SimpleMesh.h"

namespace VYR::Devices {

namespace {

void DrawWith(ADrawContext& context, EffectInstance* instance, IRenderGeom* geometry) {
    IRenderEffect* effect = instance ? instance->Effect() : nullptr;
    if (!effect || !geometry)
        return;
    // Update comes before the first pass, so the instance has its values when geometry is drawn. A
    // pass count of 0 draws nothing, yet Terminate still runs.
    effect->Activate(context, true);
    effect->Update(context, instance);
    for (int pass = 0, count = effect->GetPassCount(context); pass < count; ++pass) {
        effect->ActivatePass(context, pass);
        geometry->Draw(context);
    }
    effect->Terminate(context);
}

// A rectangle from corner (0, 0) to (1, 1) with the given texture pairs.
AutoPtr<SimpleMesh> Rectangle(const SBox2& t) {
    // Corners in strip order, five floats each: position, then texture pair, as the format below
    // asks.
    const float vertices[] = {0, 0, 0, t.minX, t.minY, 1, 0, 0, t.maxX, t.minY,
                              0, 1, 0, t.minX, t.maxY, 1, 1, 0, t.maxX, t.maxY};
    AutoPtr<AVertexFormat> format = FormatCache().Acquire(kPosition | kTexCoord1);
    AutoPtr<AVertexBuffer> buffer = BufferCache().Acquire(format, 4, 20, vertices);
    return new SimpleMesh(kTriangleStrip, buffer);
}

} // namespace

void DrawManager::StdDraw(ADrawContext& context) {
    // The geometry is the item's, but the effect is the one active in the context.
    if (const IRenderItem* item = context.ActiveItem())
        DrawWith(context, context.ActiveEffect(), item->RenderGeometry());
}

void DrawManager::DrawQuad(ADrawContext& context, bool, EffectInstance* effect, int x, int y, int width, int height,
                           float depth, bool, const SBox2& texture) {
    AVirtualDevice* device = context.VirtualDevice();
    if (!device || device->TargetWidth() == 0)
        return;
    // Pixels of the target to those of the viewport, which clip space spans.
    const SBox2 view = device->Viewport();
    const double w = view.maxX - view.minX, h = view.maxY - view.minY;
    if (w <= 0 || h <= 0)
        return;
    Matrix4<double> place;
    // With a viewport of 800 x 600 at (0, 0), x 200 and width 400 give scale 1 and offset -0.5, so
    // the rectangle spans -0.5 to 0.5. The y scale is negative because pixel rows count down while
    // clip space counts up.
    place.m[0][0] = 2 * width / w;
    place.m[1][1] = -2 * height / h;
    place.m[3][0] = 2 * (x - view.minX) / w - 1;
    place.m[3][1] = 1 - 2 * (y - view.minY) / h;
    place.m[3][2] = depth;
    context.WorldMatrix(Matrix4<double>());
    context.ViewLocaleMatrix(Matrix4<double>());
    context.ProjectionMatrix(place);
    // What cuts the drawing isn't meant for its picture.
    const AutoPtr<APlaneSetBase> planes = context.ClippingPlanes(), itemPlanes = context.ItemClippingPlanes();
    // The references taken above keep the planes alive while the context lets go of them.
    context.ClippingPlanes(nullptr);
    context.ItemClippingPlanes(nullptr);
    DrawWith(context, effect, Rectangle(texture).Get());
    context.ClippingPlanes(planes.Get());
    context.ItemClippingPlanes(itemPlanes.Get());
}

void DrawManager::DrawFullScreen(ADrawContext& context, EffectInstance* effect) {
    if (const AVirtualDevice* device = context.VirtualDevice())
        DrawPart(context, effect,
                 {0, 0, static_cast<float>(device->TargetWidth()), static_cast<float>(device->TargetHeight())});
}

void DrawManager::DrawPart(ADrawContext& context, EffectInstance* effect, const SBox2& part) {
    AVirtualDevice* device = context.VirtualDevice();
    if (!device || device->TargetWidth() == 0)
        return;
    const SBox2 view = device->Viewport();
    // The viewport was read before this call, so the caller's goes back at the end whatever
    // changes in between.
    device->TargetsBound();
    const Matrix4<double> world = context.ExactWorldMatrix(), camera = context.ExactViewMatrix();
    const Matrix4<double> projection = context.ExactProjectionMatrix();
    const auto width = static_cast<float>(device->TargetWidth()), height = static_cast<float>(device->TargetHeight());
    // Texture pairs are shares of the target: pixels 200 to 400 of a width of 800 give 0.25 to
    // 0.5.
    DrawQuad(context, false, effect, static_cast<int>(part.minX), static_cast<int>(part.minY),
             static_cast<int>(part.maxX - part.minX), static_cast<int>(part.maxY - part.minY), 0, false,
             {part.minX / width, part.minY / height, part.maxX / width, part.maxY / height});
    context.WorldMatrix(world);
    context.ViewLocaleMatrix(camera);
    context.ProjectionMatrix(projection);
    device->Viewport(view);
}

} // namespace VYR::Devices
