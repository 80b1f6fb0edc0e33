/*
 * Hands out a newly made snapshot; the view isn't read.
 */
#include "model/GsLayerNode.h"

#include "drawables/GsLayerAttributes.h"

GsPtr<GsLayerAttributesSnapShot> GsLayerNode::makeAttributesSnapshot(GsView&) { return new GsLayerAttributesSnapShot; }
