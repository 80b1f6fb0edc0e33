#pragma once

#include "rendernodes/styles/GsEdgeStyleGraph.h"
#include "rendernodes/styles/GsRasterizerOverrides.h"
#include "rendernodes/styles/GsStyleGraphCache.h"
#include "rendernodes/styles/translateMaterial.h"

#include <set>

class GsViewState;

/// What the builders of render nodes share from node to node. One for the process, made on first use, gone with the
/// last kernel. Main thread.
struct GsNodeBuilderContext {
    GsStyleGraphCache styleGraphs;
    GsRasterizerOverrides rasterizerOverrides;
    GsEdgeStyleGraphs edgeStyles;
    GsMaterialTranslator materialTranslator;
};

GsNodeBuilderContext& nodeBuilderContext(GsViewState& view);
/// Those of a model that goes. Whoever still draws with one keeps it.
void releaseLineStyles(const std::set<uint64_t>& styleGraphKeys, const std::set<uint64_t>& lineStyleKeys);
/// What shows lines keeps its own. The others' pens mustn't count any more (PenWidth).
void releaseStyleGraphs();
