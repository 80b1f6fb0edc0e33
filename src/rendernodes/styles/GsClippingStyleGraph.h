#pragma once

#include "render/Forward.h"

class GsAttributeContext;

/// Has a new render node cut at the clip boundary in force: planes become the node's clipping planes, polylines a part
/// of its style. After the node's own style. Main thread.
void applyClippingStyleGraph(VYR::Graphics::ARenderNode& node, GsAttributeContext& context);
