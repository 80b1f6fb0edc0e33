/*
 * Joins polyline pieces with the same linetype and settings into one chain and has the host's
 * engine cut it into dashes. A piece is either kept for the chain or ends it and is left to the
 * caller to record. Ending the chain runs the engine or, if the collector decided otherwise, emits
 * the undashed line. What the engine draws comes back through the collector, so a flag held while
 * it works keeps that out of a new chain.
 */
#include "capture/geometry/PendingLinetypePolyline.h"

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "common/GsHostQueries.h"
#include "common/Scoped.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbDictionary.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxGiLinetypeEngine.h"
#include "scene/GsContainer.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <cmath>

bool readExtLineStyleDef(const GsGeometryCollector& collector, bool isUpright) {
    if (!LinetypeSwitches::hybrid)
        return !LinetypeSwitches::renderLibrary;
    if (!collector.view().walk().model)
        return false;
    const TraitsStateRecord& traits = collector.view().traits().top();
    // Thickness counts in both directions and comes before the linetype, so even a continuous line
    // with thickness gives true.
    if (std::abs(traits.bundle.common().thickness.value) > ZxGeContext::gTol.equalPoint)
        return true;
    const GsNode* linetype = traits.linetypeNode.value; // none: continuous
    return linetype && (hasExtLineStyleDef(linetype->objectId()) || (!isUpright && hasShapes(linetype->objectId())));
}

bool PendingLinetypePolyline::Settings::matches(const Settings& other) const {
    // Normals are compared only if both pieces have one, as the field otherwise holds the default.
    // Base markers must be equal, not consecutive: pieces with 5 and 6 don't join.
    return planeKind == other.planeKind && linetype == other.linetype && isCurve == other.isCurve &&
           scale == other.scale && hasNormal == other.hasNormal && (!hasNormal || normal.isEqualTo(other.normal)) &&
           std::ranges::equal(styleWords, other.styleWords) && baseMarker == other.baseMarker &&
           endToEnd == other.endToEnd;
}

PendingLinetypePolyline::Settings PendingLinetypePolyline::settingsOf(ZxDbObjectId linetype,
                                                                      const CapturedPolyline& piece) const {
    const QorSubEntityTraitsBase& traits = m_collector.traits();
    const GsAttributeBundle::CommonAttributes& common = m_collector.view().traits().bundle().common();
    Settings settings;
    settings.planeKind = m_collector.curvePieceKind == GsGeometryCollector::kCurve;
    settings.linetype = linetype;
    settings.isCurve = piece.isCurve;
    settings.hasNormal = piece.normal != nullptr;
    if (piece.normal)
        settings.normal = *piece.normal;
    settings.scale = GsLinetypeNode::scaleInForce(m_collector.view());
    settings.styleWords[0] = traits.selectionFlags();
    settings.styleWords[1] = common.selectionMarker.value;
    settings.styleWords[2] = common.selectionMarkerExtra.value;
    settings.baseMarker = piece.baseMarker;
    settings.endToEnd = piece.endToEnd;
    return settings;
}

ZxDbObjectId PendingLinetypePolyline::engineLinetype(const CapturedPolyline& piece) const {
    // Null while the engine draws, or its dashes would be dashed again. Pieces with a marker list
    // or arc flags stay out, since a chain takes over neither from them.
    if (m_engineBusy || m_collector.curvePieceKind == GsGeometryCollector::kGlyph || piece.markers || piece.arcFlags ||
        (m_collector.curvePieceKind == GsGeometryCollector::kCurve &&
         m_collector.linetypeDecision == GsGeometryCollector::kRenderLibrary && !piece.endToEnd))
        return {};
    GsViewState& view = m_collector.view();
    const GsNode* node = view.walk().model ? view.traits().top().linetypeNode.value : nullptr;
    if (!node)
        return {};
    const ZxDbObjectId id = node->objectId();
    const ZxDbDatabase* database = id.database();
    return database && id != database->continuousLinetype() ? id : ZxDbObjectId();
}

bool PendingLinetypePolyline::addPolylineWithLinetype(CapturedPolyline& piece) {
    if (const ZxDbObjectId linetype = engineLinetype(piece); !linetype.isNull()) {
        appendPendingLinetypePolyline(linetype, piece);
        return true;
    }
    // While a chain is being ended, its output takes on the chain's normal. Otherwise the waiting
    // chain goes first, so that the drawables keep the order of drawing.
    if (m_flushing)
        piece.normal = m_settings.hasNormal ? &m_settings.normal : nullptr;
    else
        tessellateWithLinetype();
    piece.isCurve = m_collector.curvePieceKind == GsGeometryCollector::kCurve;
    return false;
}

void PendingLinetypePolyline::appendPendingLinetypePolyline(ZxDbObjectId linetype, const CapturedPolyline& piece) {
    const Settings settings = settingsOf(linetype, piece);
    // Has to come before m_settings is replaced, as ending the old chain still reads its settings.
    if (!isEmpty() && !(m_settings.matches(settings) && m_points.back().isEqualTo(piece.points[0])))
        tessellateWithLinetype();
    const bool continues = !isEmpty();
    m_settings = settings;
    // The joint is kept once: A, B, C followed by C, D gives four points and three markers.
    m_points.insert(m_points.end(), piece.points + (continues ? 1 : 0), piece.points + piece.count);
    const bool counts = piece.baseMarker >= 0;
    // Base marker 10 and three points give 10 and 11; without a base marker both segments get the
    // current selection marker.
    const int64_t marker = counts ? piece.baseMarker : m_collector.traits().currentSelectionMarker();
    for (uint32_t segment = 0; segment + 1 < piece.count; ++segment)
        m_markers.push_back(marker + (counts ? segment : 0));
}

bool PendingLinetypePolyline::endChain() {
    // Drawing the chain can lead back here, and a second pass would clear the points while they
    // are still being read.
    if (m_engineBusy || m_flushing)
        return true;
    const Scoped flushing(m_flushing, true);
    bool drawnByEngine = false;
    if (m_collector.linetypeDecision == GsGeometryCollector::kHostEngine) {
        drawnByEngine = runEngine();
    } else {
        CapturedPolyline chain;
        chain.count = uint32_t(m_points.size());
        chain.points = m_points.data();
        chain.normal = m_settings.hasNormal ? &m_settings.normal : nullptr;
        chain.baseMarker = m_settings.baseMarker;
        chain.isCurve = m_settings.planeKind;
        chain.endToEnd = m_settings.endToEnd;
        m_collector.emitExtrudedPolyline(chain);
    }
    // Cleared after the drawing, since the engine, the chain and marker() look into these vectors
    // until then.
    m_points.clear();
    m_markers.clear();
    m_markerAt = 0;
    return !drawnByEngine;
}

bool PendingLinetypePolyline::runEngine() {
    const EngineScope busy(*this);
    // Curves are cut as finely as the view wants them.
    if (m_collector.target() && (m_settings.planeKind || m_settings.isCurve))
        m_collector.target()->markDirty();
    // Cut in the entity's own space, dashes and shapes grow with its insert as all others do.
    ZxGiLinetypeEngine engine;
    const Quor::ErrorStatus status =
        engine.tessellate(m_settings.planeKind, m_settings.isCurve, uint32_t(m_points.size()), m_points.data(),
                          m_collector.draw(), m_settings.linetype, m_settings.scale,
                          m_settings.hasNormal ? &m_settings.normal : nullptr, m_settings.endToEnd);
    // Any other status counts as not drawn, so endChain() then returns true.
    return status == Quor::ErrorStatus::eOk;
}

void PendingLinetypePolyline::drawShapes(DashedLine line, ZxDbObjectId linetype, const ZxGeVector3d& normal) {
    // A waiting chain has to go first, because m_markers is borrowed below. The line itself
    // doesn't enter m_points, so it never counts as a chain.
    tessellateWithLinetype();
    const EngineScope busy(*this);
    // Puts the next expected dash at the back, where takeDrawnDash() can pop it cheaply.
    std::ranges::reverse(line.dashes);
    m_drawnDashes = std::move(line.dashes);
    m_markers = std::move(line.markers);
    constexpr bool kIsCurve = false, kRunsOn = true;
    ZxGiLinetypeEngine engine;
    engine.tessellate(kIsCurve, kIsCurve, uint32_t(line.points.size()), line.points.data(), m_collector.draw(),
                      linetype, GsLinetypeNode::scaleInForce(m_collector.view()), &normal, kRunsOn);
    // Dashes that the engine didn't repeat must not swallow later pieces.
    m_drawnDashes.clear();
    m_markers.clear();
    m_markerAt = 0;
}

bool PendingLinetypePolyline::takeDrawnDash(const CapturedPolyline& piece) {
    if (piece.count == 0 || !piece.points)
        return false;
    const Dash& next = m_drawnDashes.back();
    // Grows with the dash: a length of 9 allows 1e-5 at each end. Direction matters, and a piece
    // that doesn't match leaves the dash waiting for the next one.
    const double tolerance = 1e-6 * (1 + next.from.distanceTo(next.to));
    if (next.from.distanceTo(piece.points[0]) > tolerance ||
        next.to.distanceTo(piece.points[piece.count - 1]) > tolerance)
        return false;
    m_drawnDashes.pop_back();
    return true;
}
