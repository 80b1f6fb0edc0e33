/*
 * Keeps the state of one drawing pass over a view: its visible rectangle, its shading and the
 * host's display settings. A pass is bracketed by begin and end, and traverse hands the view to
 * the caller's walk if the global switches allow it. The device part works on renderer data shared
 * by the views, so it sets the window size there only for a visible rectangle.
 */
#include "view/GsRenderer.h"

#include "common/GsChangeCounter.h"
#include "common/GsDoor.h"
#include "common/GsDriverModules.h"
#include "common/GsGlobals.h"
#include "host/ZxGsHostCallbacks.h"
#include "images/GsRasterImageRegistry.h"
#include "model/GsModel.h"
#include "view/GsView.h"

// The stamp moves on only when the rendition's version differs, so assigning an equal state
// doesn't look like a change. The source's own stamp isn't taken over.
void GsShadingState::assign(const GsShadingState& source) {
    if (rendition.misc().version != source.rendition.misc().version)
        stamp = GsChangeCounter::next();
    rendition = source.rendition;
}

GsDeviceRenderer::GsDeviceRenderer(const ZxGsDCRect& view, const ZxGsDCRect& device, uint32_t deviceKind)
    : m_rendererData(sharedRendererData()), m_rectangle(intersection(view, device)), m_deviceKind(deviceKind) {
    if (m_rendererData) {
        GsShadingState state;
        state.rendition = GsRendition(*m_rendererData.object());
        shadingState.assign(state);
    }
}

// Closes the image registry's pass for the database of the view's main model; without a view,
// model or database there is nothing to close.
void GsDeviceRenderer::end(GsView* view) {
    const GsModel* model = view ? view->mainModel() : nullptr;
    if (model && model->database())
        GsRasterImageRegistry::get().endPass(GsRasterImageRegistry::keyOf(model->database()));
}

// True only if the rectangle changed on a device of kind 0. Other kinds store the new rectangle
// but still return false, and a view with left beyond right keeps the old one.
bool GsDeviceRenderer::setClippedRect(const ZxGsDCRect& view, const ZxGsDCRect& device) {
    if (view.left > view.right)
        return false;
    const ZxGsDCRect clipped = intersection(view, device);
    if (isSame(clipped, m_rectangle))
        return false;
    m_rectangle = clipped;
    if (m_deviceKind != 0)
        return false;
    // All views share the renderer: one that is out of sight leaves its window alone.
    if (m_rendererData && !isEmpty(clipped)) {
        // Both edges belong to the rectangle, hence the + 1: left 0 and right 799 give a width of
        // 800. Top is the larger y.
        m_rendererData.object()->set_option(
            L"Window Size", KV_Option_Value(clipped.right - clipped.left + 1, clipped.top - clipped.bottom + 1));
        m_rendererData.object()->establish();
    }
    return true;
}

GsRenderer::GsRenderer(const ZxGsDCRect& view, const ZxGsDCRect& device, uint32_t deviceKind)
    : m_device(view, device, deviceKind) {}

void GsRenderer::begin() {
    // Reset first, so that without host callbacks the pass runs on the defaults and not on the
    // last pass's values.
    displayState = {};
    if (ZxGsHostCallbacks* host = GsGlobals::get().hostCallbacks)
        GsDoor::callHost([&] {
            host->displayState(displayState.plot, displayState.quarterTurns, displayState.plotPreview,
                               displayState.flag4, displayState.flag5);
        });
    isRunning = true;
}

void GsRenderer::end() {
    m_device.end(m_view);
    isRunning = false;
}

// The walk runs at most once and before this returns; with the lowest stage bit clear, the switch
// off or no view, it is skipped.
void GsRenderer::traverse(const std::function<void(GsView&)>& walk) {
    const GsGlobals& globals = GsGlobals::get();
    if (!(globals.stageMask & 1) || !globals.traversalSwitch || !m_view)
        return;
    walk(*m_view);
}
