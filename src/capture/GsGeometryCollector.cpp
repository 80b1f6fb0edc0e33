/*
 * Routes primitives either into the container being recorded, through the batcher, or straight to
 * the view when there is none. A recording is opened by setTraitsDrawable() and closed by
 * restoreTraitsDrawable(), and these may nest: the state of the interrupted recording waits on a
 * stack. startEntity() may come before the opening to supply the entity's values. In between, each
 * primitive is given the marks of the current traits before it is batched or drawn.
 */
#include "capture/GsGeometryCollector.h"

#include "common/GsGlobals.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "drawables/containers/GsAttributeContainer.h"
#include "host/Spanlet.h"
#include "scene/GsContainer.h"
#include "scene/GsGeometry.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

// The pending polyline is constructed before the batcher, in the order of their declaration, so
// its constructor must not use the batcher through this reference.
GsGeometryCollector::GsGeometryCollector(QorDrawState& draw) : m_draw(draw), m_pending(*this), m_batcher(draw.view) {}

GsContainer* GsGeometryCollector::setTraitsDrawable(GsContainer* container, bool drawImmediately) {
    // What waits belongs to the former container.
    m_pending.tessellateWithLinetype();
    if (m_batcher.target)
        m_batcher.flushPrimitiveBatch();
    m_batcher.forgetAttributes();
    m_isCutNoted = false;
    GsContainer* former = m_batcher.target;
    m_batcher.target = container;
    // The counts restart at zero so that closing this recording pops only what was pushed within
    // it. The former container isn't kept here; the caller gets it as the answer and hands it back
    // on restoring.
    m_interrupted.push_back({std::exchange(m_batcher.drawImmediately, drawImmediately),
                             std::exchange(m_openTransforms, 0), std::exchange(m_openClips, 0)});
    m_deviation.node = nullptr;
    traits().batcher = &m_batcher;
    const GsNode* node = currentNode();
    // Values from startEntity() hold for one recording of the same node. Otherwise they are read
    // from the node's world results, or stay at their defaults if it has none.
    if (!node || std::exchange(m_startedNode, nullptr) != node) {
        GsOwnTraits values;
        if (const GsContainer* attributes = node ? node->worldResults() : nullptr)
            values = QorSubEntityTraitsBase::valuesOf(*attributes);
        if (node) {
            values.selectionMarker = node->selectionMarker();
            values.selectionGeom = node->selectionGeom();
        }
        traits().setOwnValues(values);
    }
    return former;
}

void GsGeometryCollector::startEntity(const GsOwnTraits& attributes) {
    m_startedNode = currentNode();
    traits().setOwnValues(attributes);
}

void GsGeometryCollector::restoreTraitsDrawable(GsContainer* previous) {
    // The open fill and the waiting polyline are completed while the target is still this
    // container; after the switch below they would land in the previous one.
    flushOpenFill();
    m_pending.tessellateWithLinetype();
    curvePolyline = false;
    linetypeDecision = kUndecided;
    // What an entity leaves open must not fill, move or cut those that are drawn after it.
    if (m_interrupted.size() == 1)
        view().traits().setOpenFill(nullptr);
    while (m_openClips > 0)
        popClipBoundary();
    // Undefined transforms are forgotten without a pop, while the open ones each have theirs
    // recorded before the batch is finished.
    m_undefinedTransforms = 0;
    while (m_openTransforms > 0)
        recordPop();
    m_batcher.finish();
    m_batcher.forgetAttributes();
    m_isCutNoted = false;
    m_batcher.target = previous;
    if (!m_interrupted.empty()) {
        m_batcher.drawImmediately = m_interrupted.back().drawImmediately;
        m_openTransforms = m_interrupted.back().openTransforms;
        m_openClips = m_interrupted.back().openClips;
        m_interrupted.pop_back();
    }
    traits().batcher = previous ? &m_batcher : nullptr;
}

bool GsGeometryCollector::canDraw() const {
    return m_undefinedTransforms == 0 && !Spanlet::global()->config()->geometrySuppressed &&
           !GsGlobals::get().pollUserBreak(view().isDrawing());
}

bool GsGeometryCollector::beginPrimitive() {
    // Tested before the fill is flushed, so a suppressed primitive leaves the open fill as it is.
    if (!canDraw())
        return false;
    flushOpenFill();
    return true;
}

bool GsGeometryCollector::isShown() const {
    return (view().traits().bundle().common().layerState.value & GsAttributeBundle::kShown) != 0;
}

bool canDrawDirectly(GsViewState& view) {
    const GsViewWalk& walk = view.walk();
    return (view.traits().bundle().common().layerState.value & GsAttributeBundle::kShown) != 0 && !walk.isRolloverOff();
}

GsGeometryMarks GsGeometryCollector::marks() const {
    const GsAttributeBundle::CommonAttributes& common = view().traits().bundle().common();
    const GsOwnTraits& entity = traits().ownValues();
    return {entity.selectionGeom ? uint32_t(GsGeometry::kSelectionOnly) : 0u, entity.drawFlags,
            common.selectionFlags.value, common.selectionMarker.value, common.selectionMarkerExtra.value};
}

void GsGeometryCollector::add(GsPtr<GsGeometry> primitive, int64_t marker) {
    if (m_undefinedTransforms > 0)
        return;
    GsGeometryMarks marks = this->marks();
    // The primitive's own flags join those of the entity, but its draw flags replace the entity's.
    // Both are settled before applyTo() writes the marks.
    marks.primitiveFlags |= primitive->primitiveFlags;
    marks.drawFlags = primitive->drawFlags;
    marks.applyTo(*primitive);
    // Set after applyTo(), so the marker passed in wins over the one from the traits.
    primitive->selectionMarker = marker;
    if (m_batcher.target)
        m_batcher.addDrawableBatched(std::move(primitive));
    else if (canDrawDirectly(view()))
        primitive->draw(view());
}

void GsGeometryCollector::add(GsPtr<GsGeometry> primitive) {
    add(std::move(primitive), traits().currentSelectionMarker());
}
