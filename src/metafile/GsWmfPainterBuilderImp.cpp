/*
 * Gets a view ready to be painted into a metafile and then makes one painter for each node asked
 * for. prepare has to come first: it fills the output that createPainter hands to its painters,
 * and leaves it empty when the view is gone or has nothing to draw with.
 */
#include "metafile/GsWmfPainterBuilderImp.h"

#include "host/ZxGsDevice.h"
#include "host/ZxGsView.h"
#include "imaging/Image.h"
#include "scene/GsNode.h"
#include "scene/GsViewState.h"

void GsWmfPainterBuilderImp::prepare(const WmfPaintParameters& parameters) {
    m_parameters = parameters;
    m_output.reset();
    // Updating or taking a snapshot may end the view, so the handle is asked before the pointer is
    // used again.
    const GsHandle host(parameters.view);
    if (auto* shown = dynamic_cast<GsViewState*>(parameters.view);
        shown && (!parameters.view->isValid() || shown->invalidation().hasLostContent()))
        parameters.view->update(); // nothing, or not all of it, is there
    if (!host.isGone() && parameters.view && !parameters.view->isValid() && parameters.view->device())
        parameters.view->device()->getSnapShot({}, ZxGsDCRect(), 0, 0); // without a window, only pictures are drawn
    auto* view = host.isGone() ? nullptr : dynamic_cast<GsViewState*>(parameters.view);
    if (!view || !view->drawView())
        return;
    m_output.emplace(WmfOutput{m_parameters, GsHandle(parameters.view), *view, *view->drawView(),
                               WmfCovers(parameters.width, parameters.height)});
}

ZxWmfPainter* GsWmfPainterBuilderImp::createPainter(ZxGsNode* node) {
    return node && m_output ? new ZxWmfRenderNodePainter(*static_cast<GsNode*>(node), *m_output) : nullptr;
}
