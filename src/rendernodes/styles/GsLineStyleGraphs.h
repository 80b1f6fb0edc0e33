#pragma once

#include "rendernodes/styles/GsStyleGraphCache.h"

class GsAttributeContext;

// The style graphs that give lines their dashes, widths and hand-drawn looks; lines of a look share one. The requests
// are GsLineOption or GsLineStyleRequest. Null: the lines are drawn as they are.

/// For any line: the one of the three below that fits what is in force.
VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> selectLineStyleGraph(GsStyleGraphCache& cache,
                                                                      GsAttributeContext& context, uint32_t request);
VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> buildLineStyleGraph(GsStyleGraphCache& cache,
                                                                     GsAttributeContext& context, uint32_t request);
/// For lines whose dashes keep their size on the screen.
VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> buildSymbolLineStyleGraph(GsStyleGraphCache& cache,
                                                                           GsAttributeContext& context);
/// For highlighted lines: dashes of six pixels.
VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> buildScreenLineStyleGraph(GsStyleGraphCache& cache,
                                                                           GsAttributeContext& context);
