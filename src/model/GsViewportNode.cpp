/*
 * Detaches a viewport node's holders, last first, keeping the node alive until the loop ends.
 */
#include "model/GsViewportNode.h"

#include "view/GsViewportBlock.h"

void GsViewportNode::detachViewportBlocks() {
    const GsPtr<GsNode> keep(this);
    while (!viewHolders.empty())
        viewHolders.back()->detachViewportNode();
}
