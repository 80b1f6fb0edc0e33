/*
 * Reads a host viewport into a record, finds the nodes of the objects that the record names, and
 * puts the result into force in a view. Drawing regenerates an invalid node first and applies
 * nothing if that fails. Invalidation passes on to the sub-nodes and lets go of them, and the next
 * regeneration looks them up again by id. A view without a viewport goes through the same show()
 * step with a plain record and the default style.
 */
#include "model/attributes/GsViewportNode.h"

#include "common/GsGlobals.h"
#include "host/Spanlet.h"
#include "model/GsModel.h"
#include "model/attributes/GsLightNode.h"
#include "model/attributes/GsRenderNodes.h"
#include "model/regeneration/drawDrawableGsPath.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"
#include "scene/state/GsViewLighting.h"

#include <algorithm>
#include <cmath>

GsViewportNode::GsViewportNode(ZxDbObjectId id, uint32_t holderValue) : GsNode(id), m_holderValue(holderValue) {}

void GsViewportNode::accept(GsVisitor& visitor) { visitor.visitViewportNode(*this); }

GsVisualStyleNode* GsViewportNode::visualStyleNode() const noexcept {
    // Without a style of its own the viewport leaves the choice to the view.
    return m_visualStyleNode && !(m_visualStyleNode == GsVisualStyleNode::defaultNode())
               ? static_cast<GsVisualStyleNode*>(m_visualStyleNode.get())
               : nullptr;
}

// Each holder must take itself out of viewHolders when it is told to detach, or the loop doesn't
// end. The local reference keeps the node alive after the last holder has let go.
void GsViewportNode::detachViewportBlocks() {
    const GsPtr<GsNode> keep(this);
    while (!viewHolders.empty())
        viewHolders.back()->detachViewportNode();
}

void GsViewportNode::invalidateSelf(uint32_t mode) {
    // Only mode 0 has an effect here; other modes leave the node and its sub-nodes as they are.
    if (mode != 0)
        return;
    GsNode::invalidateSelf(0);
    // Invalidates a sub-node before giving up the reference, because another owner may keep it
    // alive and would go on using its old contents.
    const auto drop = [](auto& node) {
        if (node)
            node->invalidateSelf(0);
        node = nullptr;
    };
    drop(m_sun);
    drop(m_background);
    drop(m_renderEnvironment);
    drop(m_renderSettings);
    drop(m_sceneStyle);
    // Set to the default rather than to null, because applyToView() dereferences this pointer
    // without a check.
    m_visualStyleNode = GsVisualStyleNode::defaultNode();
}

bool GsViewportNode::regenerate(GsViewState& view) {
    if (!GsGlobals::get().onMainThread())
        return false;
    GsRegenStream stream;
    if (!drawObjectNow(*this, view, GsCaptureJob::kViewport, stream))
        return false;
    m_record = stream.described<GsViewportAttribute>()->value();
    GsModel& model = *toGsModel(view.walk().model);
    m_background = getOrCreateBackgroundNode(model, m_record.background);
    m_renderEnvironment = getOrCreateRenderEnvironmentNode(model, m_record.renderEnvironment);
    // Without a running interactive render the reference is dropped. A render that starts later
    // gets its settings node only once this node is regenerated.
    m_renderSettings = view.host().isInteractiveRenderRunning()
                           ? getOrCreateRenderSettingsNode(model, m_record.renderSettings)
                           : nullptr;
    m_sceneStyle = getOrCreateSceneStyleNode(model, m_record.sceneStyle);
    m_sun = getOrCreateLightNode(model, m_record.sun);
    if (m_sun) {
        m_sun->setFlag(GsNodeFlag::kViewportDrawSuppressed);
        m_sun->setFlag(GsNodeFlag::kNeedsViewportDraw, false);
    }
    // Without a style node the member keeps its present value, so it doesn't become null.
    if (const GsPtr<GsVisualStyleNode> style = getOrCreateVisualStyleNode(model, m_record.visualStyle))
        m_visualStyleNode = style;
    // A light that comes from the background image makes default lights wrong.
    const GsBackground* background = m_background ? m_background->background() : nullptr;
    // Overrides the host's value in the record itself, so it must come after m_record is filled.
    // Each later applyToView() then uses the changed value until the next regeneration.
    if (view.drawView() && (Spanlet::global()->config()->defaultLightingOff ||
                            (background && background->backgroundType() == GsBackground::kImageLight)))
        m_record.defaultLightingOn = false;
    setValid();
    takeNewStamp();
    return true;
}

void GsViewportNode::draw(GsViewState& view) {
    const GsPtr<GsNode> alive(this);
    const GsCurrentDrawableScope scope(view, *this);
    if (isValid() || regenerate(view))
        applyToView(view);
}

void GsViewportNode::applySceneStyle(GsDrawSceneStyle::Data& data) const {
    const auto exposed = [](const ZxGiPhotographicExposureParameters& photo) {
        // Only the white point and the shutter come from the host; the rest is fixed. The shutter
        // is two to the power of the exposure: 3 gives 8, 0 gives 1 and -1 gives 0.5.
        return GsDrawSceneStyle::Data::Exposure{.whitePoint = float(photo.whitePoint()),
                                                .factor = 1500,
                                                .saturation = 1,
                                                .gamma = 2.2f,
                                                .crushBlacks = 0.2f,
                                                .burnHighlights = 0.25f,
                                                .filmIso = 100,
                                                .cameraShutter = float(std::exp2(photo.exposure())),
                                                .fNumber = 8,
                                                .focalLength = 0,
                                                .aperture = 1,
                                                .vignetting = 0};
    };
    // Comes before the test for a scene style, so the viewport's own exposure counts without one.
    if (m_record.exposure.isActive())
        data.tracedExposure = exposed(m_record.exposure);
    const auto* style = static_cast<const GsSceneStyleNode*>(m_sceneStyle.get());
    if (!style)
        return;
    data.reflection = style->record().hasReflection;
    data.reflectionPlaneOffset = style->record().reflectionPlane;
    data.ambientOcclusion = style->record().hasAmbientOcclusion;
    data.toneMapping = style->record().isExposureEnabled;
    if (data.toneMapping)
        data.exposure = exposed(style->record().exposure);
    // If the caller has already chosen no shadows, that stands. Otherwise the style's mode is
    // taken, capped at kAllShadows.
    if (data.shadowMode != GsDrawSceneStyle::kNoShadows)
        data.shadowMode = std::min<uint32_t>(style->record().fullShadowMode, GsDrawSceneStyle::kAllShadows);
}

double GsViewportNode::contrastFactor(double contrast) {
    if (contrast < -10.0)
        return 4.0;
    if (contrast > 10.0)
        return 1.0;
    // Two straight lines that meet at 1 for a contrast of 0. Below it the slope is steeper: -5
    // gives 4 - 5 / 10 * 3 = 2.5, while 5 gives (10 - 5) / 10 = 0.5.
    return contrast < 0.0 ? 4.0 - (contrast + 10.0) / 10.0 * 3.0 : (10.0 - contrast) / 10.0;
}

void GsViewportNode::showNone(GsViewState& view) {
    GsViewportRecord plain;
    // Default lighting follows the host's setting; the other values are those of a fresh record.
    plain.defaultLightingOn = view.lightManager().isHostsDefaultLightingOn();
    show(view, plain, *GsVisualStyleNode::defaultNode());
}

void GsViewportNode::show(GsViewState& view, const GsViewportRecord& record, GsNode& style) {
    style.draw(view);
    GsViewLighting& lighting = view.lightManager();
    if (lighting.setDefaultLightingOn(record.defaultLightingOn))
        view.invalidateAll();
    lighting.setAmbientColor(record.ambientColor ? &*record.ambientColor : nullptr);
    // Brightness is set on a line of its own, and the contrast call stands left of the ||, so both
    // setters run. With the operands swapped, a change of brightness would skip the contrast.
    const bool brighter = lighting.setBrightness(record.brightness);
    if (lighting.setContrastFactor(contrastFactor(record.contrast)) || brighter)
        view.invalidateAll();
    lighting.showSettings();
}

void GsViewportNode::applyToView(GsViewState& view) {
    show(view, m_record, *m_visualStyleNode);
    GsVisualStyleNode* style = visualStyleNode();
    GsAttributeBundle& bundle = view.traits().bundle();
    if (style)
        bundle.setCommon(&GsAttributeBundle::CommonAttributes::visualStyleNode, style, changeStamp());
    // Null is written too, which clears the style of a viewport shown before. The comparison
    // avoids asking for write access when nothing changes.
    if (bundle.uncommon().viewportVisualStyle.get() != style)
        bundle.uncommonAttributesForWrite().viewportVisualStyle = GsPtr<GsDrawable>(style);
}
