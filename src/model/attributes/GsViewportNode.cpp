#include "model/attributes/GsViewportNode.h"

#include "common/GsGlobals.h"
#include "host/ZxGiDrawable.h"
#include "model/GsModel.h"
#include "model/attributes/QorViewportTraits.h"
#include "scene/GsNodeImp.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"
#include "scene/state/GsViewLighting.h"

GsViewportNode::GsViewportNode(ZxDbObjectId id, uint32_t holderValue) : GsNode(id), m_holderValue(holderValue) {}

void GsViewportNode::accept(GsVisitor& visitor) { visitor.visitViewportNode(*this); }

GsVisualStyleNode* GsViewportNode::visualStyleNode() const noexcept {
    // Without a style of its own the viewport leaves the choice to the view.
    return m_visualStyleNode && !(m_visualStyleNode == GsVisualStyleNode::defaultNode())
               ? static_cast<GsVisualStyleNode*>(m_visualStyleNode.get())
               : nullptr;
}

void GsViewportNode::detachViewportBlocks() {
    const GsPtr<GsNode> keep(this);
    while (!viewHolders.empty())
        viewHolders.back()->detachViewportNode();
}

void GsViewportNode::invalidateSelf(uint32_t mode) {
    if (mode != 0)
        return;
    GsNode::invalidateSelf(0);
    m_attributes = nullptr;
    const auto drop = [](auto& node) {
        if (node)
            node->invalidateSelf(0);
        node = nullptr;
    };
    drop(settings.sun);
    drop(settings.background);
    drop(settings.renderEnvironment);
    drop(settings.renderSettings);
    drop(settings.sceneStyle);
    m_visualStyleNode = GsVisualStyleNode::defaultNode();
}

bool GsViewportNode::regenerate(GsViewState& view) {
    if (!GsGlobals::get().onMainThread())
        return false;
    const GsOpenObjectScope object(*this, view);
    if (!object)
        return false;
    m_attributes = GsAttributeContainer::acquire();
    QorViewportTraits traits(view, *m_attributes, *this);
    object->setAttributes(&traits);
    setValid();
    GsModel& model = *toGsModel(view.walk().model);
    if (!traits.visualStyle().isNull())
        if (GsNode* style = findNodeForObject(model, traits.visualStyle(), GsDrawableType::VisualStyleNode))
            m_visualStyleNode = style;
    imp().changeStamp = GsChangeCounter::next();
    return true;
}

void GsViewportNode::draw(GsViewState& view) {
    const GsPtr<GsNode> alive(this);
    const GsCurrentDrawableScope scope(view, *this);
    if (isValid() || regenerate(view))
        applyToView(view);
}

double GsViewportNode::contrastFactor(double contrast) {
    if (contrast < -10.0)
        return 4.0;
    if (contrast > 10.0)
        return 1.0;
    return contrast < 0.0 ? 4.0 - (contrast + 10.0) / 10.0 * 3.0 : (10.0 - contrast) / 10.0;
}

void GsViewportNode::applyToView(GsViewState& view) {
    if (m_attributes)
        m_attributes->drawChildren(view, this);
    GsViewLighting& lighting = view.lightManager();
    if (lighting.setDefaultLightingOn(settings.defaultLightingOn))
        view.invalidateAll();
    if (settings.hasAmbientColor)
        lighting.setAmbientColor(settings.ambientColor);
    const bool brighter = lighting.setBrightness(settings.brightness);
    if (lighting.setContrastFactor(contrastFactor(settings.contrast)) || brighter)
        view.invalidateAll();
    lighting.showSettings();

    GsVisualStyleNode* style = visualStyleNode();
    GsAttributeBundle& bundle = view.traits().bundle();
    if (style)
        bundle.setCommon(&GsAttributeBundle::CommonAttributes::visualStyleNode, style, changeStamp());
    if (bundle.uncommon().viewportVisualStyle != style)
        bundle.uncommonAttributesForWrite().viewportVisualStyle = style;
}
