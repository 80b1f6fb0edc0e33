#pragma once

#include "render/Forward.h"

#include <cstdint>
#include <optional>

class GsAttributeContext;
class GsViewState;
class GsVisualStyleEx;

// Objects with a visual style of their own: their render nodes carry a small number by which the panes know the style;
// 0 is the view's own. A view knows seven more. Main thread.

/// The number that the node should have, when it has another one.
std::optional<uint8_t> computeNodeStyleId(GsAttributeContext& context, VYR::Graphics::ARenderNode* node);
void setNodeStyleId(VYR::Graphics::ARenderNode& node, GsAttributeContext& context);
/// Finds or gives a number; 0 when there is none left. Kind 0 are styles of database objects, 1 of others.
uint8_t assignStyleId(GsViewState& view, const GsVisualStyleEx& style, uint32_t kind);
