/*
 * Reads a light from its host object and draws it into the view. Regeneration captures the object
 * and keeps the light it describes, adding a physical intensity when lighting is photometric and
 * an interactive render runs. Applying the node reports daylight for distant lights and then
 * draws; after an invalidation it does nothing until a light is read again.
 */
#include "model/attributes/GsLightNode.h"

#include "model/GsModel.h"
#include "model/regeneration/drawDrawableGsPath.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsColorResolution.h"
#include "scene/state/GsTraitsStack.h"
#include "scene/state/GsViewLighting.h"
#include "shading/GsLight.h"

GsPtr<GsNode> getOrCreateLightNode(GsModel& model, ZxDbObjectId id) {
    return findOrCreateNodeFor(&model, id, [id](ZxGiDrawable&) { return GsPtr<GsNode>(new GsLightNode(id)); });
}

GsLightNode::GsLightNode(ZxDbObjectId id) : GsAttributeNode(id) { setFlag(GsNodeFlag::kViewportDrawSuppressed); }
GsLightNode::~GsLightNode() = default;

void GsLightNode::accept(GsVisitor& visitor) { visitor.visitLightNode(*this); }

void GsLightNode::invalidateSelf(uint32_t mode) {
    // Any mode but 0 keeps the light and its validity.
    if (mode != 0)
        return;
    markInvalid();
    m_light = nullptr;
}

bool GsLightNode::regenerate(GsViewState& view) {
    GsRegenStream stream;
    if (!drawObjectNow(*this, view, GsCaptureJob::kSun, stream))
        return false;
    m_light = stream.described<GsLight>();
    if (view.lightManager().isPhotometric() && view.host().isInteractiveRenderRunning()) {
        // The weights reduce the filtered colour to one luminance and add up to 1. White (1, 1, 1)
        // thus gives 4 times kReferenceIntensity, and pure green about 2.86 times.
        const VYR::Objects::float3 rgb = m_light->filter(view).color;
        m_light->physicalIntensity =
            4 * GsViewLighting::kReferenceIntensity * (0.212671 * rgb.x + 0.71516001 * rgb.y + 0.07216899 * rgb.z);
    }
    setValid();
    return true;
}

void GsLightNode::applyToView(GsViewState& view) {
    if (!m_light)
        return;
    // Daylight needs both the sun and its sky illumination on; a distant light lacking either
    // switches it off, and other lights leave it alone.
    if (const auto* sun = dynamic_cast<const GsDistantLight*>(m_light.get()))
        view.lightManager().setDaylight(sun->isOn && sun->sky.skyIlluminationOn);
    GsTraitsStack& traits = view.traits();
    // Kept in a variable so that the pop matches the push, whatever drawing does to the current
    // instance.
    const bool hasInstances = traits.currentInstance() != nullptr;
    if (hasInstances)
        traits.pushChildInstance(this);
    m_light->draw(view);
    if (hasInstances)
        traits.popChildInstance();
}
