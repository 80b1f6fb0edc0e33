// Lightweight polylines of host entities: thin segments become polylines, wide ones filled bands, and where the host's
// linetype engine is in charge, it cuts both.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/geometry/PlineSegment.h"
#include "capture/geometry/ThinSegments.h"
#include "capture/geometry/WidePolylineBuilder.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGeContext.h"
#include "host/ZxGeLineSeg3d.h"
#include "host/ZxGiLinetypeEngine.h"
#include "scene/GsContainer.h"
#include "scene/GsNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kNoThickness = 1e-15;

bool hasWidths(const ZxDbPolyline& polyline, uint32_t first, uint32_t end) {
    const double tolerance = ZxGeContext::gTol.equalPoint;
    for (uint32_t i = first; i < end; ++i)
        if (double start = 0, stop = 0;
            polyline.getWidthsAt(i, start, stop) == Quor::ErrorStatus::eOk && (start >= tolerance || stop >= tolerance))
            return true;
    return false;
}

/// The linetype in force; null when it is continuous.
ZxDbObjectId dashedLinetype(GsViewState& view) {
    const GsNode* node = view.walk().model ? view.traits().top().linetypeNode.value : nullptr;
    const ZxDbObjectId id = node ? node->objectId() : ZxDbObjectId();
    const ZxDbDatabase* database = id.database();
    return database && id != database->continuousLinetype() ? id : ZxDbObjectId();
}

bool isByBlock(ZxDbObjectId linetype) {
    const ZxDbDatabase* database = linetype.database();
    return database && linetype == database->byBlockLinetype();
}

/// Lets the host's engine cut a wide segment into dashes. False when nothing was drawn.
bool drawWideDashes(const ZxDbPolyline& polyline, const PlineSegment& segment, ZxGiCommonDraw& draw,
                    ZxDbObjectId linetype, double scale) {
    const ZxGeMatrix3d toWorld = polyline.planeToWorld(), toPlane = toWorld.inverse();
    Quor::ErrorStatus status;
    if (segment.kind == PlineSegment::kLine) {
        const ZxGeLineSeg3d line(toPlane * segment.line.startPoint(), toPlane * segment.line.endPoint());
        status =
            ZxGiLinetypeEngine::tessellate(line, toWorld, segment.startWidth, segment.endWidth, draw, linetype, scale);
    } else {
        ZxGeCircArc3d arc = segment.arc;
        arc.transformBy(toPlane);
        status = ZxGiLinetypeEngine::tessellate(arc, toWorld, segment.startWidth, segment.endWidth, draw, linetype,
                                                scale, polyline.thickness());
    }
    return status == Quor::ErrorStatus::eOk;
}

} // namespace

bool GsGeometryCollector::pline(const ZxDbPolyline& polyline, uint32_t fromIndex, uint32_t segmentCount) {
    if (!beginPrimitive())
        return false;
    const uint32_t vertices = polyline.numVerts();
    if (segmentCount == 0 && vertices < 2)
        return true;
    const uint32_t wanted = segmentCount ? segmentCount : vertices - (polyline.isClosed() ? 0 : 1);
    const uint32_t end = fromIndex < vertices ? fromIndex + std::min(wanted, vertices - fromIndex) : fromIndex;
    const ZxGeVector3d normal = polyline.normal().normal();
    const double thickness = polyline.thickness();

    const double thicknessBefore = traits().thickness();
    const bool changesThickness = std::abs(thicknessBefore) > kNoThickness || std::abs(thickness) > kNoThickness;
    if (changesThickness)
        traits().setThickness(thickness);
    const bool wasInProgress = std::exchange(polylineInProgress, true);
    hasThickness = std::abs(thickness) > ZxGeContext::gTol.equalPoint;
    plinegen = polyline.hasPlinegen();
    if (traits().linetypeGeneration() != plinegen)
        traits().setLinetypeGeneration(plinegen);
    if (const bool isLoop = plinegen && polyline.isClosed(); traits().closedLoop() != isLoop)
        traits().setClosedLoop(isLoop);
    const bool wasComposite = std::exchange(composite, true);

    const ZxDbObjectId linetype = dashedLinetype(view());
    const bool isWide = hasWidths(polyline, fromIndex, end);
    const bool engine = settleLinetypeDecision(LinetypeSwitches::hybrid && !linetype.isNull() && isWide);
    // What the engine cuts, or might cut in another insert, holds for this place and linetype only.
    if (isWide && target() && (engine || isByBlock(traits().lineTypeId())))
        target()->markDirty();

    ThinSegments thin(*this, normal, !linetype.isNull());
    const bool isWhole = fromIndex == 0 && end == vertices;
    WidePolylineBuilder wide(draw(), normal, polyline.isClosed() && isWhole);
    bool isDot = true;
    for (uint32_t i = fromIndex; i < end; ++i) {
        const PlineSegment segment = PlineSegment::at(polyline, i);
        const int64_t marker = int64_t(i) + 1;
        if (segment.kind == PlineSegment::kNone)
            continue;
        isDot = false;
        if (!segment.isWide) {
            if (segment.kind == PlineSegment::kLine)
                thin.addLine(segment.line, marker);
            else
                thin.addArc(segment.arc, marker);
            continue;
        }
        thin.flush();
        if (engine && !linetype.isNull()) {
            m_pending.tessellateWithLinetype();
            traits().setSelectionMarker(marker);
            const PendingLinetypePolyline::EngineScope drawing(m_pending); // its outlines aren't cut again
            if (drawWideDashes(polyline, segment, draw(), linetype, traits().lineTypeScale()))
                continue;
        }
        if (segment.kind == PlineSegment::kLine)
            wide.addLine(segment.line, segment.startWidth, segment.endWidth, marker);
        else
            wide.addArc(segment.arc, segment.startWidth, segment.endWidth, marker);
    }
    ZxGePoint3d start;
    if (isDot && polyline.getStartPoint(start) == Quor::ErrorStatus::eOk)
        thin.addDot(start);
    thin.flush();
    m_pending.tessellateWithLinetype();

    const CurvePieceKind kind = std::exchange(curvePieceKind, hasThickness ? kOrdinary : kBand);
    wide.drawWidePolyline(thickness);
    curvePieceKind = kind;

    composite = wasComposite;
    if (changesThickness)
        traits().setThickness(thicknessBefore);
    polylineInProgress = wasInProgress;
    hasThickness = plinegen = false;
    linetypeDecision = kUndecided;
    return false;
}
