/*
 * Maps host drawables to scene nodes in one static map, with m_registeredFor in each node as the
 * way back. Both sides change in setNodeForDrawable, which the attach and erase functions go
 * through, so that they stay in step. Lookups by object id or by link end in the same map, except
 * for a link that has nothing but a node.
 */
#include "scene/GsNodeRegistry.h"

#include "common/GsPointerMap.h"
#include "host/ZxGsDrawableLink.h"
#include "scene/GsNode.h"
#include "scene/GsSceneModel.h"

namespace {

auto& registry() {
    static GsPointerMap<ZxGiDrawable, GsNode> nodes;
    return nodes;
}

} // namespace

GsNode* findNodeForDrawable(const ZxGiDrawable* drawable) {
    if (!drawable)
        return nullptr;
    return registry().find(drawable);
}

GsNode* findNodeForObject(GsSceneModel& model, ZxDbObjectId id, uint32_t kind) {
    ZxGiDrawable* drawable = model.openObject(id, 0);
    GsNode* node = findNodeForDrawable(drawable);
    model.closeObject(drawable);
    return node && node->isKindOf(kind) ? node : nullptr;
}

GsNode* findNodeForLink(GsSceneModel* model, const ZxGsDrawableLink& link) {
    if (!link.id.isNull())
        return model ? findNodeForObject(*model, link.id) : nullptr;
    return link.drawable ? findNodeForDrawable(link.drawable) : static_cast<GsNode*>(link.node);
}

void setNodeForDrawable(const ZxGiDrawable* drawable, GsNode* node) {
    if (!drawable)
        return;
    if (!node) {
        // A pointer left in the node would make a later eraseRegistryNode drop an entry that may
        // belong to another node by then.
        if (GsNode* former = findNodeForDrawable(drawable))
            former->m_registeredFor = nullptr;
        registry().erase(drawable);
        return;
    }
    if (node->m_registeredFor == drawable)
        return;
    // A node that is passed on from one drawable to another draws the new one.
    if (node->m_registeredFor && node->m_registeredFor == node->drawable() && !node->hasFlag(GsNodeFlag::kHeldById))
        node->m_imp->drawableWord = reinterpret_cast<uint64_t>(drawable);
    // Frees the node's former key: when it goes from drawable A to B, A would otherwise still lead
    // to it.
    eraseRegistryNode(node);
    if (GsNode* former = registry().set(drawable, node))
        former->m_registeredFor = nullptr;
    node->m_registeredFor = drawable;
}

void attachNodeToDrawable(GsNode* node, const ZxGiDrawable* drawable) { setNodeForDrawable(drawable, node); }

void eraseRegistryNode(GsNode* node) {
    if (const ZxGiDrawable* drawable = node->m_registeredFor)
        setNodeForDrawable(drawable, nullptr);
}
