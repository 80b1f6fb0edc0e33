#pragma once

#include "host/ZxDbObjectId.h"
#include "scene/GsDrawableType.h"

#include <cstddef>

class GsNode;
class GsSceneModel;
struct ZxGsDrawableLink;
class ZxGiDrawable;

/// The one scene node of each host drawable, whatever model shows it. Holds no references: a node takes its own entry
/// out when it is destroyed. Main thread.

GsNode* findNodeForDrawable(const ZxGiDrawable* drawable);
/// Opens the object for it; null for erased ones, and for nodes of another kind, which damaged files name.
GsNode* findNodeForObject(GsSceneModel& model, ZxDbObjectId id, uint32_t kind = GsDrawableType::Node);
/// Links outlive what they name: ids count most, and where there is one nothing else does.
GsNode* findNodeForLink(GsSceneModel* model, const ZxGsDrawableLink& link);
/// Stores, replaces or (null node) erases the drawable's entry.
void setNodeForDrawable(const ZxGiDrawable* drawable, GsNode* node);
void attachNodeToDrawable(GsNode* node, const ZxGiDrawable* drawable);
/// Erases the node's entry, if it has one.
void eraseRegistryNode(GsNode* node);
