#pragma once

#include "render/Forward.h"

class GsAttributeContext;
class GsGeometry;
class GsInstance;
class GsViewState;

// Lines that look alike and follow one another under one scene node are drawn by one render node, whether they come
// from one entity or from many, singly or as merged lines. Off unless GsDiagnosticSwitches::linePools says otherwise:
// small entities are drawn together by GsMergedShapes. Main thread.

/// Whether an instance of lines may share its render node.
bool canPool(const GsInstance& instance, GsViewState& view, const GsGeometry& lines);
/// Leaves the instance to the end of the walk, together with the one before it. False when they don't fit.
bool joinPool(GsInstance& instance, GsViewState& view, const GsGeometry& lines);
/// The same with the render node that it gets unless others follow. False: it has to take it now.
bool startPool(GsInstance& instance, const GsAttributeContext& context, const GsGeometry& lines,
               VYR::Graphics::GeometryNodeDouble* node);
/// At the end of a walk: gives everything that waits a render node, and pools anew where instances have left or come in
/// between.
void flushGeometryPools(GsViewState& view);
