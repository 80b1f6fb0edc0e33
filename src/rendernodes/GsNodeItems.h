#pragma once

#include "render/Forward.h"
#include "render/effects/RenderItem.h"
#include "render/lines/StyleGraph.h"
#include "render/objects/AutoPtr.h"

#include <vector>

// What a render node draws, for those who show it in another way. Nothing that the node keeps for its own drawing
// changes. Draw thread.

using GsNodeItems = std::vector<VYR::Objects::AutoPtr<VYR::Devices::RenderItem>>;

/// Before any style; the node must be realized.
GsNodeItems plainItemsOf(const VYR::Graphics::ARenderNode& node, VYR::Graphics::TraversalState& state);
/// The items as the style graph draws them: lines with their dashes and widths, cut at polygons.
GsNodeItems styledItems(const GsNodeItems& items, VYR::Graphics::StyleGraph& graph, VYR::Devices::ADrawContext& context,
                        VYR::Graphics::TraversalState& state);
