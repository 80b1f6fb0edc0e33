/*
 * Lends an older renderer and rendition to 2D content of the host for one draw at a time.
 * beginDraw has the derived context prepare its objects, stores the target, saves the device's
 * states, lets startTarget size the renderer and fills the rendition; endDraw restores the states
 * and forgets the target. One context loads its driver by file name. The other draws through a
 * render stack, whose mutex it holds from startTarget to endDraw, and then puts the picture into
 * the frame. Each is a single shared instance, so a draw must end before the next begins on it.
 */
#include "ownerdraw/Gs2dOwnerDrawContexts.h"

#include "common/GsDriverModules.h"
#include "common/GsNames.h"
#include "common/GsRenderMatrices.h"
#include "common/GsViewStampTable.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "host/Spanlet.h"
#include "ownerdraw/drawRasterAsScreenQuad.h"
#include "ownerdraw/fitLegacyCameraDepthToBounds.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/scene/ARenderNode.h"

ZxGeMatrix3d Gs2dOwnerDrawBaseContext::worldToDeviceMatrix() {
    return m_target ? computeOwnerDrawWorldToDevice(*m_target) : ZxGeMatrix3d();
}

KV_Camera Gs2dOwnerDrawBaseContext::camera() {
    KV_Camera result;
    // Callers get an allocated camera even outside a draw; it then has its default values.
    result.allocate();
    if (!m_target)
        return result;
    const GsDrawCameraGeometry& geometry = m_target->drawView.camera().geometry();
    const GsDrawCameraViewport& field = m_target->drawView.camera().viewport();
    KV_Camera_Double_Data& data = *result.object();
    data.set_position({geometry.eye.x, geometry.eye.y, geometry.eye.z},
                      {geometry.target.x, geometry.target.y, geometry.target.z},
                      {geometry.up.x, geometry.up.y, geometry.up.z});
    data.set_field(field.fieldWidth, field.fieldHeight);
    data.projection = geometry.perspective ? 0 : 1;
    // Works on the bounds given to beginDraw, and gets the camera with position, field and
    // projection already filled in.
    fitLegacyCameraDepthToBounds(m_bounds, data);
    data.depth_factor = float(geometry.nearFraction);
    return result;
}

KV_Int_Rectangle Gs2dOwnerDrawBaseContext::deviceViewport() {
    const VYR::Devices::AVirtualDevice* device = m_target ? m_drawContext->VirtualDevice() : nullptr;
    if (!device)
        return {};
    const VYR::Objects::SBox2 part = device->SubRectangle();
    // The order is both x limits, then both y limits, as in setUpRendition. The casts cut off
    // fractions: 10.9 becomes 10.
    return {int(part.minX), int(part.maxX), int(part.minY), int(part.maxY)};
}

uint64_t Gs2dOwnerDrawBaseContext::viewInvalidationStamp() {
    return m_target ? GsViewStampTable::stampOf(m_target->drawView.hostView()) : 0;
}

bool Gs2dOwnerDrawBaseContext::isViewInteractive() { return m_target && m_target->drawView.isInteractive(); }

void Gs2dOwnerDrawBaseContext::forcePlainDepthTarget() {
    if (m_target && m_target->drawView.device())
        m_target->drawView.device()->plainDepth = true;
}

bool Gs2dOwnerDrawBaseContext::beginDraw(const OwnerDrawTargetInfo& target, const GsBounds& bounds,
                                         VYR::Devices::ADrawContext& context, const VYR::Graphics::ARenderNode* node) {
    VYR::Devices::AVirtualDevice* device = context.VirtualDevice();
    // Both ways to fail come before the target is stored and the states are saved. A false result
    // thus leaves nothing to undo, and GsOwnerDrawScope relies on that when it skips endDraw.
    if (!device)
        return false;
    prepare();
    if (!m_renderer || !m_rendition || !m_fontEngine)
        return false;
    // Target, bounds and draw context must be in place before setUpRendition, which reads them
    // itself and through camera().
    m_target.emplace(target);
    m_bounds = bounds;
    m_drawContext = &context;
    device->SaveDepthStencil();
    device->SaveRasterizer();
    device->SaveBlend();
    startTarget(target);
    setUpRendition(node);
    return true;
}

void Gs2dOwnerDrawBaseContext::setUpRendition(const VYR::Graphics::ARenderNode* node) {
    const KV_Int_Rectangle whole{0, int(m_target->targetWidth), 0, int(m_target->targetHeight)};
    m_rendition.set_viewport(whole, false);
    if (m_target->offscreen)
        m_rendition.set_hard_clip_unrestricted(whole, false);
    else
        m_rendition.set_hard_clip(whole, false);
    m_rendition.set_color({0xFF, 0xFF, 0xFF, 0xFF}, false);
    m_rendition.set_background_color(m_target->background, 0, false);
    m_rendition.set_handedness(m_target->drawView.camera().geometry().rightHanded ? 0 : 1, false);
    m_rendition.set_camera(camera(), false);
    m_rendition.reset_for_2d(); // what the last owner has left
    m_rendition.set_material(KV_Basic_Material());
    m_rendition.set_matrix(toKvMatrix(m_drawContext->ExactWorldMatrix()));
    // The attachment holds the colour word itself, not a pointer to one; the cast keeps its low 32
    // bits.
    if (node)
        m_rendition.set_front_color(KV_RGB32::from_word(uint32_t(node->VoidAttachment(GsName::kObjectColor))), false);
}

void Gs2dOwnerDrawBaseContext::endDraw() {
    if (VYR::Devices::AVirtualDevice* device = m_drawContext->VirtualDevice()) {
        // In the reverse order of the saves in beginDraw.
        device->RestoreBlend(0);
        device->RestoreRasterizer(0);
        device->RestoreDepthStencil(0);
    }
    m_target.reset(); // it lives as long as the draw
    m_drawContext = nullptr;
}

Gs2dOwnerDrawNullContext& Gs2dOwnerDrawNullContext::instance() {
    static Gs2dOwnerDrawNullContext context;
    return context;
}

void Gs2dOwnerDrawNullContext::prepare() {
    const std::wstring& directory = Spanlet::global()->config()->driverDirectory;
    // Each part is made once and kept. One that could not be made stays empty, so beginDraw
    // returns false for this draw and the next one tries again.
    if (!m_renderer)
        m_renderer = createDriverRendererData(L"null17.pvd", directory);
    // The font engine is made from the renderer and has to wait until there is one.
    if (m_renderer && !m_fontEngine)
        m_fontEngine = acquireFontEngine(&m_renderer, directory);
    if (!m_rendition)
        m_rendition = KV_Rendition(m_renderer);
}

void Gs2dOwnerDrawNullContext::startTarget(const OwnerDrawTargetInfo& target) {
    KV_Renderer_Options& options = m_renderer.object()->options();
    options.set_window_origin(0, 0);
    options.set_window_size(int(target.targetWidth), int(target.targetHeight));
}

Gs2dOwnerDrawSzbContext& Gs2dOwnerDrawSzbContext::instance() {
    static Gs2dOwnerDrawSzbContext context;
    return context;
}

void Gs2dOwnerDrawSzbContext::prepare() {
    m_renderer = m_stack.renderer();
    m_fontEngine = m_stack.font_engine();
    if (!m_rendition)
        m_rendition = KV_Rendition(m_renderer);
}

void Gs2dOwnerDrawSzbContext::startTarget(const OwnerDrawTargetInfo& target) {
    // Taken before the stack is configured and kept in a member until endDraw. Beginning a second
    // draw before the first has ended would wait for a mutex that this context holds itself.
    m_lock = std::unique_lock(m_stack.mutex);
    m_stack.configure(0, 0, int(target.targetWidth), int(target.targetHeight));
    KV_Renderer_Options& options = m_renderer.object()->options();
    options.set_window_size(int(target.targetWidth), int(target.targetHeight));
}

// The picture must be taken and drawn before the base class ends the draw, because that clears the
// target and the draw context used here. It also restores the device's states, so changes made for
// the quad don't outlast the draw.
void Gs2dOwnerDrawSzbContext::endDraw() {
    int x = 0, y = 0;
    KV_Shared_Image picture = m_stack.take_drawn(x, y);
    m_target->clipPicture(picture, x, y);
    drawRasterAsScreenQuad(*m_drawContext, picture, x, y);
    m_lock.unlock();
    Gs2dOwnerDrawBaseContext::endDraw();
}
