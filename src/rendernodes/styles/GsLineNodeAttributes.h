#pragma once

#include "render/Forward.h"

#include <cstdint>

class GsAttributeContext;
struct GsNodeBuilderContext;

// Effect, place, style and attachments of a new line node. Main thread.

void applyLineStyleAttributes(GsNodeBuilderContext& builder, VYR::Graphics::GeometryNode& node,
                              GsAttributeContext& context, uint32_t lineOptions);
void applyCurveStyleAttributes(GsNodeBuilderContext& builder, VYR::Graphics::ALineNode<double>& node,
                               GsAttributeContext& context, uint32_t lineOptions);
