#pragma once

#include "scene/GsDrawable.h"

class GsNodeInstance;

/// Draws a leaf a second time, highlighted, under the given owner: as a whole, or those segments or parts with one of
/// the markers. Deferred ones enter their world later. Main thread.
inline void buildHighlightInstance(GsInstance& leaf, GsNodeInstance& owner, GsViewState& view,
                                   const GsMarkerList* markers, const std::vector<int32_t>* segments, bool deferred) {}
