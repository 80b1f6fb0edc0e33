// Lightweight polylines of host entities.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/geometry/GsPlines.h"

namespace {
constexpr double kNoThickness = 1e-15;
}

bool GsGeometryCollector::pline(const ZxDbPolyline& polyline, uint32_t fromIndex, uint32_t segmentCount) {
    if (!beginPrimitive())
        return false;
    const double thicknessBefore = traits().thickness();
    const bool changesThickness =
        std::abs(thicknessBefore) > kNoThickness || std::abs(polyline.thickness()) > kNoThickness;
    if (changesThickness)
        traits().setThickness(polyline.thickness());
    const bool wasInProgress = std::exchange(polylineInProgress, true);
    hasThickness = std::abs(polyline.thickness()) > ZxGeContext::gTol.equalPoint;
    plinegen = polyline.hasPlinegen();
    if (traits().linetypeGeneration() != plinegen)
        traits().setLinetypeGeneration(plinegen);
    if (const bool isLoop = plinegen && polyline.isClosed(); traits().closedLoop() != isLoop)
        traits().setClosedLoop(isLoop);

    const bool isEmpty = plines::draw(*this, polyline, fromIndex, segmentCount);
    m_pending.tessellateWithLinetype();
    if (changesThickness)
        traits().setThickness(thicknessBefore);
    polylineInProgress = wasInProgress;
    hasThickness = plinegen = false;
    linetypeDecision = kUndecided;
    return isEmpty;
}
