// What the host sets on a view: visual style, background, clip region, layers, visibility, interactivity.

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawView.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGsKernelReactor.h"
#include "model/GsModel.h"
#include "model/attributes/GsBackgroundNode.h"
#include "model/attributes/GsViewportNode.h"
#include "model/attributes/GsVisualStyleNode.h"
#include "rendernodes/GsGeometryPools.h"
#include "scene/GsChangePacketCollector.h"
#include "scene/GsInstance.h"
#include "scene/GsViewModelEntry.h"
#include "scene/state/GsTraitsStack.h"
#include "scene/state/GsViewLighting.h"
#include "shading/GsBackground.h"
#include "view/GsDevice.h"
#include "view/GsRenderer.h"
#include "view/GsView.h"
#include "worlds/GsLocaleStrategy.h"

#include <algorithm>
#include <utility>

namespace {

/// Calls request(draw thread, draw view) when there are both.
template <typename Request>
void post(GsDrawView* view, Request request) {
    GsDrawThread* thread = GsGlobals::get().drawThread;
    // The request runs right here, before post returns, so its lambda may capture locals by
    // reference. Without a draw thread or a draw view it is dropped, not kept for later.
    if (thread && view)
        request(*thread, view);
}

/// The colour that the foreground contrasts with, as the process last recorded it for a transparent view.
GsViewRectangle::Color recordedBackground{0, 0, 0, 0};

} // namespace

// Visual style and background

void GsView::resetVisualStyle() {
    // Host copy, values, id and node go together, so one source of the style can't outlast
    // another: setVisualStyle then fills in the host copy, setVisualStyleId the id, and with
    // neither settleVisualStyle takes the standard style.
    m_style = {};
    touchVisualStyle();
    setBackgroundOff(false);
}

// The stamp moves at once, whatever waits answers. redrawWithStyle is left for when the walk is
// over and takes a newer stamp still, so that what the walk built in the meantime counts as old.
uint64_t GsView::touchVisualStyle() {
    waits(*this, &GsView::redrawWithStyle); // a walk under way doesn't show the change yet
    return m_visualStyleStamp = GsChangeCounter::next();
}

void GsView::redrawWithStyle() {
    m_visualStyleStamp = GsChangeCounter::next();
    invalidateAll();
    setInvalid(true);
}

// Converts the style first and compares it with the present one. An equal style only replaces the
// copy that visualStyle hands back: no stamp moves and nothing is drawn again.
void GsView::setVisualStyle(const ZxGiVisualStyle& style) {
    if (waitsForFrame(&GsView::setVisualStyle, style))
        return;
    GsVisualStyle wanted;
    wanted.setFromVisualStyle(style);
    wanted.ex.setFromVisualStyle(style);
    // The values belong with the host copy, and resetVisualStyle empties both. Without that copy
    // they are defaults, and being equal to them would say nothing about what the view shows.
    if (m_style.host && m_style.value.isEqual(wanted) && m_style.value.ex.isEqual(wanted.ex)) {
        m_style.host = std::make_shared<const ZxGiVisualStyle>(style);
        return;
    }
    // This has to come before the assignments, as it empties m_style. It also switches a
    // background that was off back on.
    resetVisualStyle();
    m_style.value.assign(wanted);
    m_style.value.ex.assign(wanted.ex);
    m_style.host = std::make_shared<const ZxGiVisualStyle>(style);
    touchVisualStyle();
    invalidateAll();
    setInvalid(true);
}

// Answers only for a style that the host passed by value. With one set by id, or with none, it
// returns false and leaves the argument as it was.
bool GsView::visualStyle(ZxGiVisualStyle& style) const {
    if (!m_style.host)
        return false;
    style = *m_style.host;
    return true;
}

// A host style leaves the id null, so setting a null id looks like no change although it has to
// bring back the standard style. Testing for the host copy as well lets that call through.
void GsView::setVisualStyleId(ZxDbObjectId id) {
    if (waitsForFrame(&GsView::setVisualStyleId, id) || (id == m_style.id && !m_style.host))
        return;
    resetVisualStyle();
    m_style.id = id;
    // Without a model there is nowhere to get the node from; settleVisualStyle fetches it in a
    // later frame.
    if (mainModel())
        m_style.node = getOrCreateVisualStyleNode(*mainModel(), id);
    invalidateAll();
    setInvalid(true);
}

ZxDbObjectId GsView::visualStyleId() const { return m_style.id; }

const GsVisualStyleProps& GsView::currentStyleRecord() const { return m_traits->bundle().uncommon().style().value; }

void GsView::setBackground(ZxDbObjectId id) {
    if (waitsForFrame(&GsView::setBackground, id) || id == m_background.id)
        return;
    m_background.node = {}; // other views may still show it
    m_background.id = id;
    invalidateAll();
    setInvalid(true);
}

// The order of the two tests matters: when the call has to wait, the flag must stay as it is, or
// the repeated call would find no difference and draw nothing.
void GsView::setBackgroundOff(bool off) {
    if (waitsForFrame(&GsView::setBackgroundOff, off) || std::exchange(m_background.isOff, off) == off)
        return;
    invalidateAll();
    setInvalid(true);
}

ZxDbObjectId GsView::background() const { return m_background.id; }

bool GsView::hasValidBackgroundId() const {
    return m_background.id.isValid() && !m_background.id.isEffectivelyErased();
}

bool GsView::hasTransientBackground() const { return hasValidBackgroundId() && m_background.id.isTransient(); }

/// The id may come before the view's model, and its object may be erased and brought back.
GsBackgroundNode* GsView::ownBackgroundNode() {
    if (m_background.isOff || !hasValidBackgroundId())
        return nullptr;
    // A node that has been erased is replaced once its object is valid again. With no model the
    // cached node is returned as it is, which may be null.
    if (mainModel() && (!m_background.node || m_background.node->hasFlag(GsNodeFlag::kErased)))
        m_background.node = getOrCreateBackgroundNode(*mainModel(), m_background.id);
    return m_background.node.get();
}

bool GsView::applyBackgroundNode() {
    const GsPtr<GsBackgroundNode> node(ownBackgroundNode());
    if (node)
        node->draw(*this);
    return node != nullptr;
}

bool GsView::backgroundValue(GsViewRectangle::Color& color) {
    const GsBackgroundNode* node = ownBackgroundNode();
    if (!node || !node->background())
        return false;
    // The value is packed as alpha, red, green, blue from the top byte down: 0xFF102030 becomes
    // red 0x10, green 0x20, blue 0x30 and alpha 0xFF.
    const uint32_t argb = node->background()->backgroundColor(*this);
    color = {uint8_t(argb >> 16), uint8_t(argb >> 8), uint8_t(argb), uint8_t(argb >> 24)};
    return true;
}

void GsView::setLightingFlag(bool on) {
    if (!waitsForFrame(&GsView::setLightingFlag, on) && m_lighting->setHostsDefaultLightingOn(on))
        invalidateAll();
}

void GsView::rebuildLights() {
    // The light set is built against the main model, whatever model a walk is at; the former one
    // is put back afterwards so that the walk can go on with it.
    GsSceneModel* model = std::exchange(m_walk.model, m_mainModel);
    m_lighting->rebuildLightSet();
    m_walk.model = model;
}

void GsView::setTransparency(bool transparent) {
    m_transparent = transparent;
    post(m_drawView, [&](GsDrawThread& thread, GsDrawView* view) { thread.setTransparency(view, transparent); });
}

void GsView::reevaluateTransparency() {
    const int64_t kind = m_viewport.clientInfo.viewKind;
    // A view of kind 1 leaves its background for the whole process; views of kind 2 and above
    // become transparent only while theirs is the same. One that is evaluated before any view of
    // kind 1 compares with zeros.
    if (kind == 1)
        recordedBackground = m_colors.background;
    if (!m_drawView || !m_renderer || !m_renderer->displayState.flag5 || kind < 2)
        return;
    const GsAttributeBundle::UncommonAttributes& attributes = m_traits->bundle().uncommon();
    setTransparency(attributes.attributeStyle.value.misc().prop29On &&
                    (!m_device || m_device->kind() != GsDevice::kOffscreen) &&
                    attributes.extendedStyle().value.scene().effectFlags == GsVisualStyleEx::kAnyEffect &&
                    !hasValidBackgroundId() && recordedBackground == m_colors.background);
}

// Clip region

void GsView::setClipRegion(int32_t loops, const uint32_t* counts, const ZxGsDCPoint* points) {
    if (m_viewport.setClipRegion(loops, counts, points))
        invalidateAll();
}

void GsView::removeClipRegion() {
    if (m_viewport.removeClipRegion())
        invalidateAll();
}

bool GsView::pointInClipRegion(int32_t x, int32_t y) {
    // A contour decides alone when there is one. Otherwise all four edges of the rectangle belong
    // to it: with left 0 and right 99, x = 0 and x = 99 are both inside, which makes 100 columns.
    if (const KV_Contour_Set& region = m_viewport.deviceClip())
        return region->point_inside(float(x), float(y));
    const ZxGsDCRect& rect = m_viewport.rect;
    return x >= rect.left && x <= rect.right && y >= rect.bottom && y <= rect.top;
}

// Layers

// From within a callback each counts at once, and once more for what a walk under way has drawn already.

void GsView::excludeLayer(ZxDbObjectId layer) {
    waits(*this, &GsView::excludeLayer, layer);
    m_excludedLayers.set(layer, true);
    if (mainModel())
        mainModel()->layerIdSets().add(this, layer);
    showLayerChange();
}

void GsView::includeLayer(ZxDbObjectId layer) {
    waits(*this, &GsView::includeLayer, layer);
    m_excludedLayers.set(layer, false);
    if (mainModel())
        mainModel()->layerIdSets().remove(this, layer);
    showLayerChange();
}

/// The next walk asks all content for its layer again.
void GsView::showLayerChange() {
    invalidateAll();
    setInvalid(true);
}

void GsView::clearExcludedLayers() {
    waits(*this, &GsView::clearExcludedLayers);
    m_excludedLayers.clear([this](ZxDbObjectId layer) {
        if (mainModel())
            mainModel()->layerIdSets().remove(this, layer);
    });
    showLayerChange();
}

bool GsView::isLayerExcluded(ZxDbObjectId layer) const { return m_excludedLayers.contains(layer); }

uint64_t GsView::layerExclusionStamp(ZxDbObjectId layer) const { return m_excludedLayers.stampOf(layer); }

// Visibility and order

void GsView::hide() {
    if (std::exchange(m_hidden, true))
        return;
    post(m_drawView, [](GsDrawThread& thread, GsDrawView* view) { thread.show(view, false); });
}

void GsView::show() {
    if (!std::exchange(m_hidden, false))
        return;
    post(m_drawView, [](GsDrawThread& thread, GsDrawView* view) { thread.show(view, true); });
}

bool GsView::isVisible() const { return !m_hidden; }

void GsView::setDrawOrder(ZxGsView* other, DrawOrder order) {
    if (!m_device || !m_device->drawDevice())
        return;
    GsDrawView* reference = other ? static_cast<GsView*>(other)->drawView() : nullptr;
    post(m_drawView, [&](GsDrawThread& thread, GsDrawView* view) {
        thread.setDrawOrder(m_device->drawDevice(), view, reference, order);
    });
}

void GsView::setDimming(bool on) {
    if (std::exchange(m_dimming, on) != on)
        dimAnew();
}

void GsView::dimAnew() {
    invalidateAllModels();
    invalidateAll();
}

void GsView::setLightColor(const std::array<uint8_t, 3>& color) {
    hostMarks.lightColor = color;
    invalidate();
}

void GsView::setDrawOrderMode(int32_t mode) {
    // While the change waits, the mode must not be stored yet: the repeated call would take it for
    // unchanged and return before the renderer is reset.
    if (waits(*this, &GsView::setDrawOrderMode, mode) || std::exchange(m_drawOrderMode, mode) == mode)
        return;
    post(m_drawView, [=](GsDrawThread& thread, GsDrawView* view) { thread.resetRenderer(view, mode == 2); });
    invalidateAllModels(); // the worlds are new and empty
    invalidateAll();
}

void GsView::startFade() {
    post(m_drawView, [](GsDrawThread& thread, GsDrawView* view) { thread.startFade(view); });
}

// Interactivity

void GsView::beginInteractivity(double frameRate) {
    if (waitsForFrame(&GsView::beginInteractivity, frameRate))
        return;
    const GsDoor door;
    GsGlobals::get().tellKernelReactors(&ZxGsKernelReactor::interactivityChanging, this, true);
    // The update for an invalid viewport node has to come before m_interactive is set, so that it
    // runs under the settings of a resting view.
    if (const GsViewportNode* node = m_viewport.viewportNode; node && !node->isValid())
        update();
    m_interactive = true;
    post(m_drawView, [](GsDrawThread& thread, GsDrawView* view) { thread.setInteractive(view, true); });
    if (m_interactiveRender)
        post(m_drawView,
             [](GsDrawThread& thread, GsDrawView* view) { thread.setLightWeightRenderSettings(view, true); });
    invalidateAll();
    GsGlobals::get().tellKernelReactors(&ZxGsKernelReactor::interactivityChanged, this, true);
    // Noted before the update: endInteractivity compares it with the stamp drawn last, and so
    // learns whether any frame in between, the first one included, used other parameters.
    m_interactivityStamp = m_drawnParameters.stamp();
    update();
}

void GsView::endInteractivity() {
    if (!m_interactive || isDrawing())
        return;
    const GsDoor door;
    GsGlobals::get().tellKernelReactors(&ZxGsKernelReactor::interactivityChanging, this, false);
    m_interactive = false;
    post(m_drawView, [](GsDrawThread& thread, GsDrawView* view) { thread.setInteractive(view, false); });
    if (m_interactiveRender)
        post(m_drawView,
             [](GsDrawThread& thread, GsDrawView* view) { thread.setLightWeightRenderSettings(view, false); });
    invalidateAll();
    GsGlobals::get().tellKernelReactors(&ZxGsKernelReactor::interactivityChanged, this, false);
    if (m_drawnParameters.stamp() != m_interactivityStamp) {
        // The mirror mode keeps its value and only its stamp is new. That lets the parameters'
        // stamp rise above the drawn one, which noticeChanges takes for a moved camera.
        m_parameters.mirrorMode.stamp = GsChangeCounter::next(); // what was drawn coarsely is drawn once more
        m_parameters.updateMatrices(false);
        m_parameters.updateStamp();
    }
    for (const auto& entry : m_entries[ZxGsModel::kMain])
        if (entry->model == mainModel())
            entry->root->root()->readdInteractionHidden();
    update();
}

bool GsView::isInteractive() const { return m_interactive; }

// Change packets

void GsView::flushChangePackets() {
    if (!m_drawView)
        return;
    // Pools and pending instances are flushed before the commit, so that what they still hold goes
    // out first. Without a draw view nothing is flushed and the packets are kept.
    flushGeometryPools(*this);
    if (GsDrawThread* thread = GsGlobals::get().drawThread)
        thread->flushPendingInstances();
    else
        flushPendingInstances();
    m_packets->commit();
}

// Locale strategies

GsLocaleStrategy* GsView::localeStrategy() const {
    GsLocaleStrategy* strategy = mainModel() ? mainModel()->localeStrategy() : nullptr;
    // The shared instance steps in when there is no main model or the model has no strategy;
    // gridLocaleStrategy relies on this and doesn't test for null.
    return strategy ? strategy : GsLocaleStrategy::instance();
}

VYR::Objects::GridLocaleStrategy* GsView::gridLocaleStrategy() const { return localeStrategy()->strategy(); }

void GsView::keepLocaleStrategy(GsLocaleStrategy* strategy) {
    if (strategy)
        m_localeStrategies.emplace_back(strategy);
}

// Plain values

bool GsView::isInteractiveRenderRunning() const { return m_interactiveRender; }
bool GsView::isStartingInteractiveRender() const { return m_startingInteractiveRender; }
ZxGsClientViewInfo* GsView::clientViewInfo() { return &m_viewport.clientInfo; }
void GsView::setMark() { hostMarks.isMarked = true; }
bool GsView::clearMark() {
    hostMarks.isMarked = false;
    return true;
}
bool GsView::isMarked() const { return hostMarks.isMarked; }
bool GsView::hostFlag() const { return hostMarks.hostFlag; }
void GsView::setHostFlag(bool flag) { hostMarks.hostFlag = flag; }
bool GsView::modelChangeNoted() const { return m_modelChangeNoted; }
void GsView::setModelChangeNoted(bool noted) { m_modelChangeNoted = noted; }

double GsView::viewportSetting() const {
    const ZxGsHostViewport* viewport = m_viewport.clientInfo.hostViewport;
    return viewport ? double(GsDoor::callHost([=] { return viewport->setting(); }, 0)) : m_settingFallback;
}

void GsView::setViewportSettingFallback(double value) {
    // A negative value is ignored and the former fallback stays. publishViewportSnapshot passes
    // over negative settings in the same way.
    if (value >= 0)
        m_settingFallback = value;
}
