/*
 * Answers a host's questions while it draws, mostly by asking the view; the visual style is fixed
 * at construction.
 */
#include "ownerdraw/GsOwnerDrawContext.h"

#include "scene/GsViewState.h"

GsOwnerDrawContext::GsOwnerDrawContext(GsViewState& view)
    : m_view(view), m_style(view.currentStyleRecord().toZxGiVisualStyle()) {}

const KV_Renderer& GsOwnerDrawContext::emptyHandle() {
    static const KV_Renderer empty;
    return empty;
}
KV_Renderer& GsOwnerDrawContext::emptyReference(KV_Renderer& out) {
    out.reset();
    return out;
}
bool GsOwnerDrawContext::shouldStop() { return m_view.shouldStopDrawing(); }
const KV_Camera* GsOwnerDrawContext::legacyCamera() {
    // Made anew at each call into the same member, so an earlier pointer sees the new camera.
    m_camera = makeLegacyCamera(m_view.parameters().camera);
    return &m_camera;
}
bool GsOwnerDrawContext::viewChanged() { return m_view.isCameraChanged(); }
