/*
 * Writes a viewport's attributes into the settings of its node. Setters that take an object id
 * look up the model of the current walk and turn the id into a node; without a model there is no
 * node to store. The visual style and default lighting also reach beyond the settings, into the
 * attribute container and the view's light manager. Default lighting depends on the background
 * already stored, so the background has to be set first.
 */
#include "model/attributes/QorViewportTraits.h"

#include "capture/QorSubEntityTraits.h"
#include "drawables/containers/GsAttributeContainer.h"
#include "host/Spanlet.h"
#include "model/GsModel.h"
#include "model/attributes/GsLightNode.h"
#include "model/attributes/GsRenderNodes.h"
#include "model/attributes/GsViewportNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsViewLighting.h"
#include "shading/GsBackground.h"

ZxRxClass* QorViewportTraits::isA() const {
    return zxrxClassSlot(L"QorViewportTraits").load(std::memory_order_acquire);
}

void QorViewportTraits::setVisualStyle(ZxDbObjectId id) {
    m_visualStyle = id;
    // A temporary entity traits object does the work, so the style reaches the container the same
    // way as an entity's style would.
    QorSubEntityTraits(m_view, &m_container).setVisualStyle(id);
}

void QorViewportTraits::addLight(ZxDbObjectId id) {
    GsModel* model = toGsModel(m_view.walk().model);
    // A null id leaves an earlier sun in place, whereas setBackground() clears the background for
    // one.
    if (id.isNull() || !model)
        return;
    const GsPtr<GsNode> sun = getOrCreateLightNode(*model, id);
    if (!sun)
        return;
    // The two flags are changed together: a node that is suppressed must not go on asking for a
    // viewport draw.
    sun->setFlag(GsNodeFlag::kViewportDrawSuppressed);
    sun->setFlag(GsNodeFlag::kNeedsViewportDraw, false);
    m_node.settings.sun = sun;
}

void QorViewportTraits::setBackground(ZxDbObjectId id) {
    m_background = id;
    GsModel* model = toGsModel(m_view.walk().model);
    m_node.settings.background = model && !id.isNull() ? getOrCreateBackgroundNode(*model, id) : nullptr;
}

bool QorViewportTraits::isDefaultLightingOn() const { return m_node.settings.defaultLightingOn; }
void QorViewportTraits::setDefaultLightingOn(bool on) {
    // Read from the node's settings, so a background set after this call has no influence on the
    // decision below.
    const GsBackground* background = m_node.settings.background ? m_node.settings.background->background() : nullptr;
    // A light that comes from the background image makes default lights wrong.
    if (m_view.drawView() && (Spanlet::global()->config()->defaultLightingOff ||
                              (background && background->backgroundType() == GsBackground::kImageLight)))
        on = false;
    // Everything in the view is invalidated only when the light manager answers true, which spares
    // a redraw when the same value is set again.
    if (m_view.lightManager().setDefaultLightingOn(on))
        m_view.invalidateAll();
    // Stores the value after the checks above, so isDefaultLightingOn() can answer false right
    // after a call with true.
    m_node.settings.defaultLightingOn = on;
}

uint32_t QorViewportTraits::defaultLightingType() const { return m_node.settings.defaultLightingType; }
void QorViewportTraits::setDefaultLightingType(uint32_t type) { m_node.settings.defaultLightingType = type; }
void QorViewportTraits::setAmbientLightColor(const ZxCmColor& color) {
    m_node.settings.ambientColor = color;
    m_node.settings.hasAmbientColor = true;
}
ZxCmColor QorViewportTraits::ambientLightColor() const { return m_node.settings.ambientColor; }
// Narrowed to float, so the getter may answer a slightly different double: 0.1 comes back as about
// 0.1000000015.
void QorViewportTraits::setBrightness(double brightness) { m_node.settings.brightness = float(brightness); }
double QorViewportTraits::brightness() const { return m_node.settings.brightness; }
void QorViewportTraits::setContrast(double contrast) { m_node.settings.contrast = float(contrast); }
double QorViewportTraits::contrast() const { return m_node.settings.contrast; }

void QorViewportTraits::setRenderEnvironment(ZxDbObjectId id) {
    GsModel* model = toGsModel(m_view.walk().model);
    m_node.settings.renderEnvironment = model ? getOrCreateRenderEnvironmentNode(*model, id) : nullptr;
    // The id is kept only when there is a node for it. The background, render settings and scene
    // style keep theirs in any case.
    m_renderEnvironment = m_node.settings.renderEnvironment ? id : ZxDbObjectId();
}

void QorViewportTraits::setRenderSettings(ZxDbObjectId id) {
    m_renderSettings = id;
    GsModel* model = toGsModel(m_view.walk().model);
    // Outside an interactive render the node is null, although renderSettings() still answers the
    // id.
    m_node.settings.renderSettings =
        model && m_view.host().isInteractiveRenderRunning() ? getOrCreateRenderSettingsNode(*model, id) : nullptr;
}

void QorViewportTraits::setToneOperatorParameters(const ZxGiToneOperatorParameters& parameters) {
    if (const auto* exposure = dynamic_cast<const ZxGiPhotographicExposureParameters*>(&parameters))
        m_node.settings.exposure = *exposure;
}
void QorViewportTraits::toneOperatorParameters(ZxGiToneOperatorParameters& parameters) const {
    // Parameters of another kind are left as the caller filled them.
    if (auto* exposure = dynamic_cast<ZxGiPhotographicExposureParameters*>(&parameters))
        *exposure = m_node.settings.exposure;
}

void QorViewportTraits::setSceneStyle(ZxDbObjectId id) {
    m_sceneStyle = id;
    GsModel* model = toGsModel(m_view.walk().model);
    m_node.settings.sceneStyle = model ? getOrCreateSceneStyleNode(*model, id) : nullptr;
}
