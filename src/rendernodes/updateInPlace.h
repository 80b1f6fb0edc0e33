#pragma once

#include "render/scene/ARenderNode.h"
#include "rendernodes/GsAttributeContext.h"
#include "scene/GsInstance.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"
#include "worlds/GsChangePacket.h"
#include "worlds/GsDrawableRenderNode.h"

/// Puts a packet for the node that is there into the instance. False when a new node is wanted.
template <typename Node, typename MakePacket>
bool updateInPlace(GsInstance& instance, GsAttributeContext& context, uint32_t staleMask, MakePacket makePacket) {
    const GsViewState& view = context.drawContext();
    if (!(view.walk().mode & GsViewWalk::kUpdateInPlace) || instance.has(GsInstance::kPassMapped) ||
        instance.nodeMode() != GsInstance::kGeometryNode || instance.clipSignature != view.walk().clipSignature())
        return false;
    auto* node = dynamic_cast<Node*>(instance.renderNode.Get());
    // Without a mask an earlier update was never delivered: it may have moved.
    const bool isMoved = !staleMask || instance.changePacket || (staleMask & GsTraitsStack::kTransform);
    // Boundaries stand still while what they cut is moved.
    if (!node || (instance.clipSignature && isMoved))
        return false;
    GsNodeInstance* owner = instance.resolvedOwner();
    instance.changePacket = makePacket(node, owner ? owner->renderNode() : nullptr, isMoved);
    instance.reads = context.reads();
    return true;
}
