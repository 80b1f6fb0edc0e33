// Areas with a fill.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "drawables/primitives/GsFill.h"
#include "host/ZxGiFill.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <cmath>

// Records the fill that the traits hold open as one GsFill, with its deviation taken at the fill's
// reference point. Without a fill or loops, or while nothing can be drawn, it leaves everything as
// it is.
void GsGeometryCollector::recordOpenFill() {
    GsOpenFill* open = view().traits().openFill();
    if (!open->fill || open->loops->loops().empty() || !canDraw())
        return;
    // New, empty loops take the place of the old ones, so a second call finds nothing to record.
    const GsPtr<GsFillData> fill = GsFillData::create(*open->fill, std::exchange(open->loops, new GsFillEdgeLoops()));
    const VYR::Objects::SBox3& box = fill->bounds();
    // What lies beyond can't be drawn: the renderer counts in single precision.
    if (!(std::abs(box.mMin.x) + std::abs(box.mMin.y) + std::abs(box.mMax.x) + std::abs(box.mMax.y) < 1e30))
        return;
    const VYR::Objects::double3& place = fill->referencePoint();
    fill->deviation = deviation(1, {place.x, place.y, 0});
    add(new GsFill(fill, traits().drawFlags()));
}
