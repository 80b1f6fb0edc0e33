#pragma once

#include "scene/GsDrawable.h"

#include <cstdint>
#include <vector>

class GsInstance;
class GsNode;
class GsNodeInstance;
class GsViewState;

/// Draws a leaf a second time under the given owner, in the look that is in force: as a whole, or just the parts with
/// one of the markers (null for all). Of the merged lines of several entities only those of the given one, if it is
/// there. Looks that the same place has already lie below. Main thread.
void buildHighlightInstance(GsInstance& leaf, GsNodeInstance& owner, GsViewState& view, const GsMarkerList* markers,
                            const GsNode* entity, uint32_t looksBelow);
