#pragma once

#include "rendernodes/styles/GsEdgeStyleGraph.h"
#include "rendernodes/styles/GsLineStyleGraphs.h"
#include "rendernodes/styles/GsRasterizerOverrides.h"

class GsViewState;

/// What the builders of render nodes share from node to node. One for the process, made on first use, gone with the
/// last kernel. Main thread.
struct GsNodeBuilderContext {
    GsLineStyleGraphs lineStyles;
    GsRasterizerOverrides rasterizerOverrides;
    GsEdgeStyleGraphs edgeStyles;
};

GsNodeBuilderContext& nodeBuilderContext(GsViewState& view);
