// Rendering a view into an image. Nothing is rendered yet: the ray tracer's side has to come first.

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "imaging/Image.h"
#include "view/GsView.h"

bool GsView::renderToImage(Imvo::Image*, ZxGiDrawable*, ZxGsRenderProgressMonitor*, const ZxGsDCRect&) { return false; }

std::unique_ptr<Imvo::Image> GsView::captureImage(const ZxGsDCPoint&, const ZxGsDCRect&, bool, GS::ImageOrientation,
                                                  bool) {
    return nullptr;
}

int32_t GsView::beginInteractiveRender(ZxGsRenderProgressMonitor*) { return 0; }

void GsView::endInteractiveRender() {}

void GsView::updateLumexWorld() {
    GsDrawThread* thread = GsGlobals::get().drawThread;
    if (thread && m_drawView)
        thread->updateLumexWorld(m_drawView);
}
