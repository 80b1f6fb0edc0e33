/*
 * Walks a node's drawables until one of them proves to be shown in the view, then turns every
 * further visit into a no-op. Entering a node sets the instance and owner against which the
 * geometry below it is judged, so the walk has to start at a node.
 */
#include "view/GsVisibilityChecker.h"

#include "drawables/containers/GsAttributeContainer.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "frame/GsLayerFilter.h"
#include "host/ZxGiDrawable.h"
#include "model/GsStdGenericNode.h"
#include "render/scene/ARenderNode.h"
#include "scene/GsInstance.h"
#include "scene/GsInstanceProducer.h"
#include "view/GsView.h"

#include <utility>

void GsVisibilityChecker::visitStdGenericNode(GsNode& node) {
    GsNodeInstance* instance = m_visible ? nullptr : node.shownBy().findInstance(m_view);
    // A node that was seen before is skipped, which also ends any cycle of nodes.
    if (!instance || !m_visited.insert(&node).second)
        return;
    auto& entity = static_cast<GsStdGenericNode&>(node);
    // Nodes can nest, so the outer instance and owner are put back once this node's results are
    // done.
    GsNodeInstance* outerInstance = std::exchange(m_instance, instance);
    const GsNode* outerOwner = std::exchange(m_owner, &node);
    if (GsAttributeContainer* results = entity.worldResults())
        results->accept(*this);
    if (GsMergedShapes* merged = entity.mergedShapes())
        merged->accept(*this);
    else if (GsDrawable* children = entity.children())
        children->accept(*this);
    entity.acceptViewportResults(*this);
    m_instance = outerInstance;
    m_owner = outerOwner;
}

void GsVisibilityChecker::visitContainer(GsContainer& container) {
    if (!m_visible)
        container.visitChildren(*this);
}

void GsVisibilityChecker::visitGeometry(GsDrawable& drawable) {
    // With a target, geometry counts only while the target itself is the owner, not a node nested
    // in it.
    if (m_visible || (m_target && m_target != m_owner))
        return;
    if (drawable.drawableType() == GsDrawableType::MergedShapes && m_owner) {
        // What others have in the same mesh says nothing about this one.
        const auto& merged = static_cast<const GsMergedShapes&>(drawable);
        if (const GsMergedShapes::Part* part = merged.partOf(*m_owner); part && !merged.lookOf(*part).isShown)
            return;
    }
    // Instances hang below the node's instance, so the same drawable can be shown under one node
    // and not under another.
    const GsInstance* instance = static_cast<GsInstanceProducer&>(drawable).findInstance(m_instance);
    m_visible = instance && instance->renderNode && instance->nodeMode() == GsInstance::kGeometryNode &&
                !(instance->renderNode->mFlags & VYR::Graphics::NotDrawn) &&
                !(instance->has(GsInstance::kInteractionHidden) && m_view.isInteractive()) &&
                !isOnFilteredLayer(instance->renderNode.Get());
}
