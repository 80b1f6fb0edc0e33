#pragma once

#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

class GsAttributeContext;

/// Has a new render node cut at the clip boundary in force: planes become the node's clipping planes, polylines a part
/// of its style. After the node's own style. Main thread.
void applyClippingStyleGraph(VYR::Graphics::ARenderNode& node, GsAttributeContext& context);

/// Only what cuts the nodes of a style at polylines, as a copy: a node may be drawn with the style meanwhile. Null when
/// nothing does, and for no style.
VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> clippingOf(VYR::Graphics::StyleGraph* style);
