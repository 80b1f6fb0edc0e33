#pragma once

#include "render/scene/ARenderNode.h"
#include "scene/GsInstance.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"
#include "worlds/GsChangePacket.h"
#include "worlds/GsDrawableRenderNode.h"

/// Puts a packet for the node that is there into the instance. False when a new node is wanted.
template <typename Node, typename MakePacket>
bool updateInPlace(GsInstance& instance, GsViewState& view, uint32_t staleMask, MakePacket makePacket) {
    if (!(view.walk().mode & GsViewWalk::kUpdateInPlace) || instance.has(GsInstance::kPassMapped) ||
        instance.nodeMode() != GsInstance::kGeometryNode || instance.clipSignature != view.walk().clipSignature())
        return false;
    auto* node = dynamic_cast<Node*>(instance.renderNode.Get());
    // Without a mask an earlier update was never delivered: everything may have changed.
    const uint32_t mask = staleMask && !instance.changePacket ? staleMask : ~0u;
    // Boundaries stand still while what they cut is moved.
    if (!node || (instance.clipSignature && (mask & GsTraitsStack::kTransform)))
        return false;
    GsNodeInstance* owner = instance.resolvedOwner();
    instance.changePacket = makePacket(node, owner ? owner->renderNode() : nullptr, mask);
    return true;
}
