#pragma once

#include "render/Forward.h"

#include <cstdint>

class GsAttributeContext;
struct GsNodeBuilderContext;

/// Gives a new node for lines its effect, place, style and attachments. Main thread.
void applyLineStyleAttributes(GsNodeBuilderContext& builder, VYR::Graphics::ARenderNode& node,
                              GsAttributeContext& context, uint32_t lineOptions);
