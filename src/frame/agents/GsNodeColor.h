#pragma once

#include "render/Forward.h"
#include "render/geometry/Vec.h"

class GsPaneContext;

/// The colour that a render node's builder has given it: its own, its layer's, or one of the view's. Black and opaque
/// for nodes whose effects know their colours. Without a pane the view's colours are black. Draw thread.
VYR::Objects::float4 colorOfNode(VYR::Graphics::ARenderNode& node, const GsPaneContext* pane);
/// Its faces show the background of the view: they only hide what is behind them.
bool hasBackgroundColor(VYR::Graphics::ARenderNode& node);
VYR::Objects::float4 unpackColor(uint32_t argb);
