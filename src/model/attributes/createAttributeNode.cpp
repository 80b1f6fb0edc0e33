/*
 * Makes the node for an attribute object, with the class chosen by kind, and answers null for a
 * kind without a case.
 */
#include "model/attributes/GsLayerNode.h"
#include "model/attributes/GsMaterialNode.h"
#include "model/attributes/GsVisualStyleNode.h"
#include "scene/GsAttributeNodeCache.h"
#include "scene/GsLinetypeNode.h"

GsPtr<GsNode> createAttributeNode(GsAttributeNodeKind kind, ZxDbObjectId id) {
    switch (kind) {
    case kLayerNode:
        // The node is made for the redirected id, not for the one passed in.
        return GsPtr<GsNode>(new GsLayerNode(id.redirected()));
    case kLinetypeNode:
        return GsPtr<GsNode>(new GsLinetypeNode(id));
    case kMaterialNode:
        return GsPtr<GsNode>(new GsMaterialNode(id, GsMaterialNode::kindOf(id)));
    case kVisualStyleNode:
        // A null id has no object to describe it, so it gets the default node.
        return id.isNull() ? GsVisualStyleNode::defaultNode() : GsPtr<GsNode>(new GsVisualStyleNode(id));
    }
    return nullptr;
}
