/*
 * Keeps triangles as strips in one point set of the older library and draws, moves, highlights and
 * merges them. A triangle's position in the strips is also its index in the marker array, so
 * markers and list have to stay in step. Setters for colours, edges and arcs store their data
 * together with a bit of tristripFlags. compareTristripsForMerge tells which strips may go to
 * mergeTristrips together. The list that collectTristrips fills is walked by appendTristripPoints,
 * where transforms act on the strips behind them.
 */
#include "drawables/primitives/GsTristrip.h"

#include "common/GsMatrixHelpers.h"
#include "common/MatrixStack.h"
#include "drawables/attributes/GsAttributes.h"
#include "drawables/primitives/GsBandArcs.h"
#include "drawables/primitives/KvPointSets.h"
#include "drawables/primitives/appendTristripPoints.h"
#include "render/meshes/SimpleMesh.h"
#include "scene/GsInstance.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsColorResolution.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <tuple>

GsTristrip::GsTristrip(KV_Segment_Set points, uint32_t drawFlags)
    : GsGeometry(drawFlags), m_meshes(0.2f), m_points(std::move(points)) {
    if (!segmentSet()->vertex_parameters().empty())
        tristripFlags |= kHasParameters;
}
GsTristrip::~GsTristrip() = default;

void GsTristrip::draw(GsViewState& view) {
    if ((tristripFlags & kCutByHost) && skipForElaborateLinetype(view, true))
        return;
    // The bit is set just around the base class's draw; a strip skipped above leaves the mode as
    // it was.
    view.walk().mode |= GsViewWalk::kGeometry;
    GsGeometry::draw(view);
    view.walk().mode &= ~uint32_t(GsViewWalk::kGeometry);
}

void GsTristrip::accept(GsVisitor& visitor) { visitor.visitTristrip(*this); }

// Old specs go first, together with the colours recorded for them, so new specs start with nothing
// recorded. Two empty lists clear the flag and leave m_colors null.
void GsTristrip::setColorSpecs(std::vector<GsColorValue> vertices, std::vector<GsColorValue> faces) {
    m_colors.reset();
    const bool follow = !vertices.empty() || !faces.empty();
    tristripFlags = follow ? tristripFlags | kFollowingColors : tristripFlags & ~uint32_t(kFollowingColors);
    if (follow)
        m_colors.reset(new ChangingColors{{std::move(vertices), {}}, {std::move(faces), {}}});
}

void GsTristrip::setEdgeLooks(std::vector<EdgeLook> looks) {
    m_edgeLooks = std::move(looks);
    tristripFlags = m_edgeLooks.empty() ? tristripFlags & ~uint32_t(kEdgeLooks) : tristripFlags | kEdgeLooks;
}

void GsTristrip::setBandArcs(std::shared_ptr<const GsBandArcs> arcs) {
    m_bandArcs = std::move(arcs);
    tristripFlags |= kBandArcs;
}

// With one marker for all, m_markers is empty, so each index gets selectionMarker, as do negative
// indices and those past the end.
int64_t GsTristrip::gsMarker(int32_t index) const {
    return index >= 0 && size_t(index) < m_markers.size() ? m_markers[size_t(index)] : selectionMarker;
}

bool GsTristrip::segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const {
    return segmentsForMarkerArray(m_markers.empty() ? nullptr : m_markers.data(), int32_t(m_markers.size()),
                                  selectionMarker, markers, indices);
}

// The base class is asked first. A strip with a single marker takes that answer even when it is
// null; one with face markers goes on to copy the triangles whose markers match.
GsPtr<GsDrawable> GsTristrip::cloneForSubHighlight(const GsMarkerList& markers) {
    if (GsPtr<GsDrawable> all = GsGeometry::cloneForSubHighlight(markers); all || hasSingleMarker())
        return all;
    std::vector<int32_t> triangles;
    segmentsForMarkers(markers, triangles);
    if (triangles.empty())
        return nullptr;
    // subsetOfPointSet finds triangles by their numbers in the list, so a set without a list needs
    // its natural one before the call.
    makeConnectivity();
    return new GsTristrip(subsetOfPointSet(m_points, 2, triangles), 0);
}

void GsTristrip::computeBounds(GsBounds& bounds) const { bounds = boundsOfPointSet(m_points); }

void GsTristrip::transformBy(const KV_Matrix& matrix) {
    // False means that no point moved, so arcs, meshes and instances can stay.
    if (!transformPointSet(m_points, matrix))
        return;
    if (m_bandArcs) {
        // The arcs are shared and const, so a copy is moved and then replaces them.
        const auto moved = std::make_shared<GsBandArcs>(*m_bandArcs);
        moved->transformBy(matrix);
        setBandArcs(moved);
    }
    m_meshes.releaseAll();
    resetInstances();
}

void GsTristrip::makeConnectivity() {
    // Complex sets keep their strips in strip_lengths and not in connectivity(), hence a test of
    // their own. An existing list is left alone in both cases.
    if (const auto* strips = dynamic_cast<const KV_Complex_Segment_Set_Data*>(m_points.get())) {
        if (strips->strip_lengths.empty())
            static_cast<KV_Complex_Segment_Set_Data&>(m_points.writable()).set_natural_connectivity();
    } else if (m_points && m_points->connectivity().empty())
        m_points.writable().set_natural_connectivity(2);
}

// Orders by flags and by which optional parts are there, because concatenation takes these parts
// from the first set alone. A strip with normals and one without thus never count as equal.
// tristripFlags take no part in the order.
bool compareTristripsForMerge(const GsTristrip* a, const GsTristrip* b) {
    const auto key = [](const GsTristrip& strip) {
        const KV_Segment_Set_Data& set = *strip.segmentSet().get();
        return std::tuple(strip.drawFlags, strip.selectionFlags, !set.float_points().empty(),
                          !set.segment_colors().empty(), !set.segment_normals().empty(), !set.vertex_normals().empty(),
                          !set.vertex_colors().empty());
    };
    return key(*a) < key(*b);
}

// Expects at least one strip and takes flags and selection words from the first.
GsPtr<GsTristrip> mergeTristrips(const std::vector<GsPtr<GsTristrip>>& tristrips) {
    std::vector<KV_Segment_Set> sets;
    std::vector<int64_t> markers;
    bool allWound = true;
    for (const GsPtr<GsTristrip>& strip : tristrips) {
        const KV_Segment_Set_Data& set = *strip->segmentSet().get();
        sets.push_back(strip->segmentSet());
        allWound = allWound && (set.flags & 1);
        if (!strip->hasSingleMarker()) {
            markers.insert(markers.end(), strip->faceMarkers().begin(), strip->faceMarkers().end());
            continue;
        }
        // Without a list the points are one strip: 5 points make 3 triangles, fewer than 3 make
        // none.
        size_t triangles = size_t(std::max(set.point_count() - 2, 0));
        if (!set.connectivity().empty()) {
            triangles = 0;
            forEachSegment(set.connectivity(), 2, [&](int32_t) { ++triangles; });
        }
        // One marker for all becomes one for each triangle, since the merged strip has a marker
        // array even where its sources had none.
        markers.insert(markers.end(), triangles, strip->selectionMarker);
    }
    ConcatenatedPointSet all = concatenatePointSetsWithAttributes(sets, 2);
    // Bit 1 stays set when all sources have it; other bits of the set's flags are not carried
    // over.
    all.set.object()->flags = allWound;
    const GsTristrip& first = *tristrips.front();
    const GsPtr<GsTristrip> merged(new GsTristrip(std::move(all.set), first.drawFlags));
    merged->setFaceMarkers(std::move(markers));
    merged->primitiveFlags = first.primitiveFlags;
    merged->selectionFlags = first.selectionFlags;
    merged->selectionWordB = first.selectionWordB;
    merged->selectionWordC = first.selectionWordC;
    // The mask leaves out flags for colour specs, edge looks and arcs, as that data isn't handed
    // to the merged strip.
    merged->tristripFlags |= first.tristripFlags & GsTristrip::kDrawnAlikeFlags;
    return merged;
}

// Keeps transforms and view attributes along with the strips, in their order, since
// appendTristripPoints needs them to place what follows. Null entries count as type 0 and drop
// out.
void collectTristrips(const GsDrawableList& drawables, GsDrawableList& found) {
    for (const GsPtr<GsDrawable>& drawable : drawables) {
        const uint32_t type = drawable ? drawable->drawableType() : 0;
        if (type == GsDrawableType::Tristrip || type == GsDrawableType::PopTransform ||
            GsDrawableType::isKindOf(type, GsDrawableType::ViewRelatedAttribute) ||
            GsDrawableType::isKindOf(type, GsDrawableType::ModifyTransform))
            found.push_back(drawable);
    }
}

void appendTristripPoints(const GsDrawableList& collected, std::vector<ZxGePoint3d>& points) {
    MatrixStack stack;
    GsBounds ignored;
    for (const GsPtr<GsDrawable>& drawable : collected) {
        if (drawable->drawableType() != GsDrawableType::Tristrip) {
            // Called for what it does to the stack; the bounds are thrown away.
            drawable->addTransformedBounds(ignored, stack);
            continue;
        }
        // Strips placed on the screen have no points in the world to add.
        if (stack.isOnScreen())
            continue;
        const KV_Segment_Set_Data& set = *static_cast<const GsTristrip&>(*drawable).segmentSet().get();
        const ZxGeMatrix3d toWorld = copyKvMatrixToGeMatrix(stack.top());
        for (const KV_Point_D& p : set.double_points())
            points.push_back(toWorld * ZxGePoint3d(p.x, p.y, p.z));
        for (const KV_Point& p : set.float_points())
            points.push_back(toWorld * ZxGePoint3d(p.x, p.y, p.z));
    }
}
