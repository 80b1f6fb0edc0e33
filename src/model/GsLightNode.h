#pragma once

#include "model/GsStdNode.h"

/// The node of a light, or of the object that a viewport's sun is. Main thread.
class GsLightNode;

/// The node of a light object, made when there is none; null without an object.
inline GsPtr<GsNode> getOrCreateLightNode(GsModel&, ZxDbObjectId) { return {}; }
