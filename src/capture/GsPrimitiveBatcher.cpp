/*
 * Collects drawables into an open run and merges them when something arrives that can't join, or
 * when the owner ends the run. A polyline or shape that opens a run waits alone in m_only; once
 * more joins, polylines gather in m_polylines and the other kinds in m_pending. m_pendingType
 * tells whether a run is open and steers what the next drawable may do. Results pass through emit
 * to the container, so finish has to be called or the last run stays behind. Attributes that
 * change end the run first, which keeps primitives under the settings they were drawn with.
 */
#include "capture/GsPrimitiveBatcher.h"

#include "drawables/containers/GsAttributeContainer.h"
#include "drawables/primitives/GsCompressedLinestrip.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "drawables/primitives/GsPoint.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawables/primitives/GsPolypoint.h"
#include "drawables/primitives/GsRenderBuffer.h"
#include "drawables/primitives/GsTristrip.h"
#include "drawables/primitives/KvPointSets.h"
#include "scene/GsContainer.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <map>
#include <tuple>

namespace {

// Stricter than mayJoin, which overlooks some linetype flags: here the marks have to be equal as
// they stand.
bool haveEqualMarks(const GsGeometry& a, const GsGeometry& b) {
    return GsGeometryMarks::of(a) == GsGeometryMarks::of(b);
}

/// Whether two point sets have the same optional parts.
bool haveEqualParts(const KV_Segment_Set_Data& a, const KV_Segment_Set_Data& b) {
    // Only presence counts, not length: a set with 3 vertex normals matches one with 300, but not
    // one with none.
    const auto parts = [](const KV_Segment_Set_Data& set) {
        return std::tuple(set.float_points().empty(), set.vertex_colors().empty(), set.vertex_normals().empty(),
                          set.segment_colors().empty(), set.segment_normals().empty());
    };
    return parts(a) == parts(b);
}

bool hasColors(const KV_Segment_Set_Data& set) { return !set.vertex_colors().empty() || !set.segment_colors().empty(); }

/// What never becomes one with others of its entity, but may be drawn with those of other entities.
bool isShape(uint32_t type) {
    return type == GsDrawableType::Circle || type == GsDrawableType::CircularArc || type == GsDrawableType::Box ||
           type == GsDrawableType::Polypoint || type == GsDrawableType::PolylineWithMarkers;
}

// The cast is unchecked, so the list must hold nothing but T. The lists of a run do, as each takes
// a single kind.
template <typename T>
std::vector<GsPtr<T>> as(const GsDrawableList& drawables) {
    std::vector<GsPtr<T>> result;
    result.reserve(drawables.size());
    for (const GsPtr<GsDrawable>& drawable : drawables)
        result.emplace_back(static_cast<T*>(drawable.get()));
    return result;
}

/// Merges each group of drawables that order alike; those that can't merge come first.
template <typename T, typename Less, typename CanMerge, typename Merge>
void mergeGroups(const GsDrawableList& pending, Less less, CanMerge canMerge, Merge merge, GsDrawableList& output) {
    // The first member of a group serves as its key, and the group's own pointers keep it alive.
    // Groups come out in the order of less, not of arrival, while members keep their order within
    // a group.
    std::map<T*, std::vector<GsPtr<T>>, Less> groups(less);
    for (const GsPtr<GsDrawable>& drawable : pending) {
        T* primitive = static_cast<T*>(drawable.get());
        if (canMerge(*primitive))
            groups[primitive].emplace_back(primitive);
        else
            output.push_back(drawable);
    }
    for (const auto& [key, group] : groups)
        output.push_back(group.size() == 1 ? GsPtr<GsDrawable>(group[0]) : GsPtr<GsDrawable>(merge(group)));
}

} // namespace

void GsPrimitiveBatcher::addDrawableToTarget(GsPtr<GsDrawable> drawable) {
    // Drawn before it is added, because the move below empties the pointer. Without a target it is
    // still drawn.
    if (drawImmediately)
        drawable->draw(m_view);
    if (target)
        target->addChild(std::move(drawable));
}

// The cast holds because a shape never gets this far: addDrawableBatched flushes it before
// anything else joins, and joinPolylines refuses while one waits.
void GsPrimitiveBatcher::gatherOnly() {
    if (m_only) {
        m_polylines.add(static_cast<const GsPolyline&>(*m_only));
        m_only = {};
    }
}

// Even a caller that only wants to read the list moves a lone polyline out of m_only. If it stayed
// there, flush would emit just that and leave the lists of the run unmerged.
GsDrawableList& GsPrimitiveBatcher::run(Kind kind) {
    gatherOnly();
    return m_pending[kind];
}

void GsPrimitiveBatcher::append(Kind kind, GsPtr<GsDrawable> drawable) {
    // Read before the move in the next step empties the pointer.
    m_pendingType = drawable->drawableType();
    run(kind).push_back(std::move(drawable));
}

void GsPrimitiveBatcher::startPrimitiveBatch(Kind kind, GsPtr<GsDrawable> drawable) {
    flushPrimitiveBatch();
    append(kind, std::move(drawable));
}

void GsPrimitiveBatcher::addAttribute(GsPtr<GsDrawable> drawable, const GsDrawable*& last) {
    // The same object again changes nothing, so it doesn't even end the run.
    if (drawable == last)
        return;
    flushPrimitiveBatch();
    // Passed as a copy, since its address is still needed below.
    addDrawableToTarget(drawable);
    last = drawable.get();
}

void GsPrimitiveBatcher::addDrawableBatched(GsPtr<GsDrawable> drawable) {
    const uint32_t type = drawable->drawableType();
    // A waiting shape is flushed whatever comes next. Of two circles in a row, the first is
    // emitted and the second takes its place in m_only.
    if (isShape(m_pendingType))
        flushPrimitiveBatch();
    if (m_pendingType == 0 && (type == GsDrawableType::Polyline || isShape(type))) {
        m_only = std::move(drawable);
        m_pendingType = type;
    } else {
        addToOthers(std::move(drawable));
    }
}

void GsPrimitiveBatcher::addToOthers(GsPtr<GsDrawable> drawable) {
    switch (drawable->drawableType()) {
    case GsDrawableType::Polyline:
        batchPolyline(std::move(drawable));
        break;
    case GsDrawableType::Point:
        batchPoint(std::move(drawable));
        break;
    case GsDrawableType::Linestrip:
        batchMergeable(kLinestrips, std::move(drawable));
        break;
    case GsDrawableType::Tristrip:
        batchMergeable(kTristrips, std::move(drawable));
        break;
    case GsDrawableType::RenderBuffer:
        batchRenderBuffer(std::move(drawable));
        break;
    case GsDrawableType::ColorAttribute:
        addAttribute(std::move(drawable), m_lastColor);
        break;
    case GsDrawableType::MaterialNode:
        addAttribute(std::move(drawable), m_lastMaterial);
        break;
    // A shape that meets an open run of other primitives also comes here: it ends the run and is
    // added at once instead of waiting in m_only.
    default:
        flushPrimitiveBatch();
        addDrawableToTarget(std::move(drawable));
    }
}

bool GsPrimitiveBatcher::mayJoin(GsGeometryMarks first, GsGeometryMarks next) const {
    constexpr uint32_t runsOn = GsGeometry::kContinuousLinetype | GsGeometry::kEndToEnd;
    // Joined to its neighbour, a line whose dashes run on would go on with the neighbour's.
    if ((next.primitiveFlags & runsOn) == GsGeometry::kContinuousLinetype)
        return false;
    // When either runs end to end, dashes in the linetype now in force keep them apart. Without
    // dashes the linetype flags make no difference, so they are cleared in both copies and an
    // end-to-end line can join a plain one.
    if ((first.primitiveFlags | next.primitiveFlags) & GsGeometry::kEndToEnd) {
        if (hasDashes(m_view.traits().top()))
            return false;
        first.primitiveFlags &= ~runsOn;
        next.primitiveFlags &= ~runsOn;
    }
    return first == next;
}

void GsPrimitiveBatcher::batchPoint(GsPtr<GsDrawable> drawable) {
    if (m_exclusiveRun)
        flushPrimitiveBatch();
    // Comparing with the front is enough, as every later point had to pass the same test.
    // Polylines in the run don't matter here.
    const GsDrawableList& pending = run(kPoints);
    if (!pending.empty() && !mayJoin(GsGeometryMarks::of(static_cast<const GsGeometry&>(*pending.front())),
                                     GsGeometryMarks::of(static_cast<const GsGeometry&>(*drawable))))
        flushPrimitiveBatch();
    append(kPoints, std::move(drawable));
}

bool GsPrimitiveBatcher::mayJoinPolylines(const GsGeometryMarks& next) const {
    // While m_only is set, m_polylines is still empty, so the one polyline speaks for the run.
    // With no polyline yet, any marks will do.
    return m_only ? mayJoin(GsGeometryMarks::of(static_cast<const GsGeometry&>(*m_only)), next)
                  : m_polylines.isEmpty() || mayJoin(m_polylines.marks(), next);
}

void GsPrimitiveBatcher::batchPolyline(GsPtr<GsDrawable> drawable) {
    const auto& polyline = static_cast<const GsPolyline&>(*drawable);
    if (m_exclusiveRun || !mayJoinPolylines(GsGeometryMarks::of(polyline))) {
        flushPrimitiveBatch();
        // The polyline that opens a new run waits as it is, so if nothing joins it leaves
        // unchanged.
        m_only = std::move(drawable);
    } else {
        gatherOnly();
        m_polylines.add(polyline);
    }
    m_pendingType = GsDrawableType::Polyline;
}

bool GsPrimitiveBatcher::joinPolylines(const GsGeometryMarks& marks, uint32_t count, const ZxGePoint3d* points,
                                       int64_t selectionMarker, int64_t baseMarker) {
    // A refusal changes nothing, so the caller can still bring the polyline as a drawable. With no
    // run open it is refused too, which lets the first one wait in m_only.
    if (m_pendingType == 0 || m_exclusiveRun || isShape(m_pendingType) || !mayJoinPolylines(marks))
        return false;
    gatherOnly();
    m_pendingType = GsDrawableType::Polyline;
    m_polylines.add(marks, count, toKvPoints(points), selectionMarker, baseMarker);
    return true;
}

/// Whether two primitives of a kind may become one; both have point sets.
bool GsPrimitiveBatcher::canMerge(Kind kind, const GsDrawable& first, const GsDrawable& next) {
    const auto& a = static_cast<const GsGeometry&>(first);
    const auto& b = static_cast<const GsGeometry&>(next);
    const KV_Segment_Set_Data& setA = pointsOf(kind, first);
    const KV_Segment_Set_Data& setB = pointsOf(kind, next);
    if (!haveEqualMarks(a, b) || !haveEqualParts(setA, setB))
        return false;
    // Only the newcomer is measured: 20000 points still join, 20001 don't. A bigger strip can
    // still open a run, because an empty list takes anything.
    if (setB.point_count() > kMostPoints)
        return false;
    if (kind == kLinestrips)
        return setA.vertex_parameters().empty();
    const uint32_t flagsA = static_cast<const GsTristrip&>(first).tristripFlags;
    const uint32_t flagsB = static_cast<const GsTristrip&>(next).tristripFlags;
    // The exclusive or leaves the flags in which the two differ; of those, just the
    // kDrawnAlikeFlags keep strips apart.
    return !(flagsB & GsTristrip::kNeverMergedFlags) && ((flagsA ^ flagsB) & GsTristrip::kDrawnAlikeFlags) == 0;
}

// Every kind but kTristrips is cast to a linestrip, so this must not be called for render buffers
// or points. The point set has to exist.
const KV_Segment_Set_Data& GsPrimitiveBatcher::pointsOf(Kind kind, const GsDrawable& drawable) {
    return kind == kTristrips ? *static_cast<const GsTristrip&>(drawable).segmentSet().get()
                              : *static_cast<const GsLinestrip&>(drawable).points().get();
}

void GsPrimitiveBatcher::batchMergeable(Kind kind, GsPtr<GsDrawable> drawable) {
    if (hasColors(pointsOf(kind, *drawable)) && m_pendingType != 0 && m_pendingType != drawable->drawableType()) {
        startPrimitiveBatch(kind, std::move(drawable));
        // Set after the batch is started, because the flush in there clears it.
        m_exclusiveRun = true;
        return;
    }
    const GsDrawableList& pending = run(kind);
    const bool joins = pending.empty() || canMerge(kind, *pending.front(), *drawable);
    joinOrAdd(kind, std::move(drawable), joins);
}

void GsPrimitiveBatcher::batchRenderBuffer(GsPtr<GsDrawable> drawable) {
    const auto& next = static_cast<const GsRenderBuffer&>(*drawable);
    // A buffer with colours may join a run whose last drawable was a render buffer; after any
    // other type it begins an exclusive run.
    if (next.hasOwnColors() && m_pendingType != 0 && m_pendingType != GsDrawableType::RenderBuffer) {
        startPrimitiveBatch(kRenderBuffers, std::move(drawable));
        m_exclusiveRun = true;
        return;
    }
    const GsDrawableList& pending = run(kRenderBuffers);
    bool joins = true;
    if (!pending.empty()) {
        const auto& first = static_cast<const GsRenderBuffer&>(*pending.front());
        joins = haveEqualMarks(first, next) && canMergeRenderBuffers(first, next);
    }
    joinOrAdd(kRenderBuffers, std::move(drawable), joins);
}

// What can't join doesn't open a run of its own, unlike a point or polyline. With strips A, B, A
// where B differs, A is flushed, B is added directly, and the second A starts afresh.
void GsPrimitiveBatcher::joinOrAdd(Kind kind, GsPtr<GsDrawable> drawable, bool joins) {
    if (joins) {
        append(kind, std::move(drawable));
        return;
    }
    flushPrimitiveBatch();
    addDrawableToTarget(std::move(drawable));
}

void GsPrimitiveBatcher::mergePending(bool isLast) {
    // Taken out first: drawing the result may record more.
    GsDrawableList pending[kKinds];
    std::swap(pending, m_pending);
    // Reset before anything is emitted, so that whatever drawing records opens a new run.
    m_pendingType = 0;
    m_exclusiveRun = false;

    GsDrawableList output;
    const auto neverMerges = [](const GsGeometry& g) { return (g.primitiveFlags & GsGeometry::kNeverMerged) != 0; };
    mergeGroups<GsTristrip>(
        pending[kTristrips], compareTristripsForMerge,
        [&](const GsTristrip& strip) {
            return !neverMerges(strip) && !(strip.tristripFlags & GsTristrip::kNeverMergedFlags) &&
                   strip.segmentSet()->point_count() <= kMostPoints;
        },
        mergeTristrips, output);
    // No grouping is needed: each buffer was checked against the first when it joined.
    if (pending[kRenderBuffers].size() > 1)
        output.emplace_back(mergeRenderBuffers(as<GsRenderBuffer>(pending[kRenderBuffers])));
    else
        output.insert(output.end(), pending[kRenderBuffers].begin(), pending[kRenderBuffers].end());
    GsDrawableList& linestrips = pending[kLinestrips];
    // A single polyline with no linestrips beside it needs no merging. Otherwise, when linestrips
    // wait, their list is handed over as the destination, so that the polylines can merge with
    // them below.
    if (m_polylines.lines().size() == 1 && linestrips.empty())
        output.push_back(m_polylines.first());
    else if (!m_polylines.isEmpty())
        mergePolylineBatch(m_polylines, linestrips.empty() ? output : linestrips, output);
    // Cleared after its last use above, but before the loop below draws anything.
    m_polylines.clear();
    // Counted only now, as the polylines may have lengthened the list.
    if (linestrips.size() > 1)
        mergeLinestripBatch(as<GsLinestrip>(linestrips), output);
    else
        output.insert(output.end(), linestrips.begin(), linestrips.end());
    compressLinestrips(output);
    if (pending[kPoints].size() > 1)
        mergePointBatch(as<GsPoint>(pending[kPoints]), output);
    else
        output.insert(output.end(), pending[kPoints].begin(), pending[kPoints].end());

    // Only a run that came down to a single drawable may be held back.
    for (GsPtr<GsDrawable>& drawable : output)
        emit(std::move(drawable), isLast && output.size() == 1);
}

// An empty container counts as showing nothing. The target is used unchecked, so it must be set
// whenever holdsBackShape is.
bool GsPrimitiveBatcher::hasOnlySettings() const {
    for (size_t i = 0; i < target->childCount(); ++i)
        if (!isPlainSetting(*target->childAt(i)))
            return false;
    return true;
}

void GsPrimitiveBatcher::emit(GsPtr<GsDrawable> drawable, bool isLast) {
    // The cheap tests come first, so the container is searched only for the last drawable and only
    // if holding back is asked for.
    if (isLast && holdsBackShape && hasOnlySettings() && canMergeShape(static_cast<const GsGeometry&>(*drawable)))
        heldBack = std::move(drawable);
    else
        addDrawableToTarget(std::move(drawable));
}
