#include "drawables/primitives/GsTristrip.h"

#include "drawables/attributes/GsAttributes.h"
#include "drawables/primitives/KvPointSets.h"
#include "drawables/primitives/appendTristripPoints.h"
#include "drawables/primitives/fadeColors.h"
#include "render/meshes/SimpleMesh.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsRenderNodeBuilders.h"
#include "scene/GsInstance.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsColorResolution.h"
#include "scene/state/GsTraitsStack.h"
#include "view/GsView.h"

#include <algorithm>
#include <tuple>

namespace {

/// Lines and areas that the host hands over as faces keep their own colours, whatever the style makes of faces. The
/// state ends with the build.
void showPlainly(GsView& view, uint32_t drawFlags) {
    GsAttributeBundle& bundle = view.traits().bundle();
    const GsVisualStyleProps::MiscData& style = bundle.uncommon().style().value.misc();
    const uint32_t model = (drawFlags & GsDrawFlagsAttribute::kFacesAsEdge) && bundle.uncommon().lightSwitch.value != 0;
    if (style.prop2Mode == 1 && style.prop0Model == model)
        return;
    GsVisualStyleProps& own = bundle.uncommonAttributesForWrite().style().value;
    own.setProp2Mode(1);
    own.setProp0Model(model);
}

} // namespace

GsTristrip::GsTristrip(KV_Segment_Set points, uint32_t drawFlags)
    : GsGeometry(drawFlags), m_meshes(0.2f), m_points(std::move(points)) {
    if (!segmentSet()->vertex_parameters().empty())
        tristripFlags |= kHasParameters;
}
GsTristrip::~GsTristrip() = default;

void GsTristrip::draw(GsView& view) {
    if ((tristripFlags & kWidePolyline) && skipForElaborateLinetype(view, true))
        return;
    view.walk().mode |= GsViewWalk::kGeometry;
    GsGeometry::draw(view);
    view.walk().mode &= ~uint32_t(GsViewWalk::kGeometry);
}

void GsTristrip::buildRenderNode(GsView& view, GsInstance& instance, uint32_t staleMask) {
    const GsSelectionWordGuard words(view, *this);
    if (drawFlags & (GsDrawFlagsAttribute::kFacesAsEdge | GsDrawFlagsAttribute::kFacesAsFill))
        showPlainly(view, drawFlags);
    resolveColors(view);
    buildTristripRenderNode(instance, view, *this, staleMask);
    if (tristripFlags & kFollowingColors)
        instance.dependencyMask |= GsTraitsStack::kPartColors;
}

void GsTristrip::accept(GsVisitor& visitor) { visitor.visitTristrip(*this); }

void GsTristrip::setColorSpecs(std::vector<GsColorValue> vertices, std::vector<GsColorValue> faces) {
    m_colors.reset();
    const bool follow = !vertices.empty() || !faces.empty();
    tristripFlags = follow ? tristripFlags | kFollowingColors : tristripFlags & ~uint32_t(kFollowingColors);
    if (follow)
        m_colors.reset(new ChangingColors{{std::move(vertices), {}}, {std::move(faces), {}}});
}

void GsTristrip::resolveColors(GsView& view) {
    if (!m_points || (m_points->vertex_colors().empty() && m_points->segment_colors().empty()))
        return;
    const GsAttributeContext context(view);
    const float fade = context.faceOpacity();
    if (!m_colors && (fade <= 0 || fade >= 1))
        return;
    if (!m_colors)
        m_colors = std::make_unique<ChangingColors>();
    const auto resolve = [&](OwnColors& own, std::span<const KV_RGB32> present) {
        if (own.recorded.empty())
            own.recorded.assign(present.begin(), present.end());
        std::vector<KV_RGB32> colors = own.recorded;
        if (own.specs.size() == colors.size())
            for (size_t i = 0; i < colors.size(); ++i)
                if (own.specs[i].follows()) {
                    const uint8_t alpha = colors[i].alpha; // tells invisible faces
                    colors[i] = KV_RGB32::from_word(resolveColor(view, own.specs[i]));
                    colors[i].alpha = alpha;
                }
        fadeColors(colors, fade, context.backgroundColor());
        return colors;
    };
    const std::vector<KV_RGB32> vertices = resolve(m_colors->vertices, m_points->vertex_colors());
    const std::vector<KV_RGB32> faces = resolve(m_colors->faces, m_points->segment_colors());
    if (std::ranges::equal(vertices, m_points->vertex_colors()) &&
        std::ranges::equal(faces, m_points->segment_colors()))
        return;
    KV_Segment_Set_Data& set = m_points.writable();
    std::ranges::copy(vertices, set.vertex_colors().begin());
    std::ranges::copy(faces, set.segment_colors().begin());
    m_meshes.releaseAll();
}

int64_t GsTristrip::gsMarker(int32_t index) const {
    return index >= 0 && size_t(index) < m_markers.size() ? m_markers[size_t(index)] : selectionMarker;
}

bool GsTristrip::segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const {
    return segmentsForMarkerArray(m_markers.empty() ? nullptr : m_markers.data(), int32_t(m_markers.size()),
                                  selectionMarker, markers, indices);
}

GsPtr<GsDrawable> GsTristrip::cloneForSubHighlight(const GsMarkerList& markers) {
    if (GsPtr<GsDrawable> all = GsGeometry::cloneForSubHighlight(markers); all || hasSingleMarker())
        return all;
    std::vector<int32_t> triangles;
    segmentsForMarkers(markers, triangles);
    if (triangles.empty())
        return nullptr;
    makeConnectivity();
    return new GsTristrip(subsetOfPointSet(m_points, 2, triangles), 0);
}

void GsTristrip::computeBounds(GsBounds& bounds) const { bounds = boundsOfPointSet(m_points); }

void GsTristrip::transformBy(const KV_Matrix& matrix) {
    if (!transformPointSet(m_points, matrix))
        return;
    m_meshes.releaseAll();
    resetInstances();
}

void GsTristrip::makeConnectivity() {
    if (const auto* strips = dynamic_cast<const KV_Complex_Segment_Set_Data*>(m_points.get())) {
        if (strips->strip_lengths.empty())
            static_cast<KV_Complex_Segment_Set_Data&>(m_points.writable()).set_natural_connectivity();
    } else if (m_points && m_points->connectivity().empty())
        m_points.writable().set_natural_connectivity(2);
}

bool compareTristripsForMerge(const GsTristrip* a, const GsTristrip* b) {
    const auto key = [](const GsTristrip& strip) {
        const KV_Segment_Set_Data& set = *strip.segmentSet().get();
        return std::tuple(strip.drawFlags, strip.selectionFlags, !set.float_points().empty(),
                          !set.segment_colors().empty(), !set.segment_normals().empty(), !set.vertex_normals().empty(),
                          !set.vertex_colors().empty());
    };
    return key(*a) < key(*b);
}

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
        size_t triangles = size_t(std::max(set.point_count() - 2, 0));
        if (!set.connectivity().empty()) {
            triangles = 0;
            forEachSegment(set.connectivity(), 2, [&](int32_t) { ++triangles; });
        }
        markers.insert(markers.end(), triangles, strip->selectionMarker);
    }
    ConcatenatedPointSet all = concatenatePointSetsWithAttributes(sets, 2);
    all.set.object()->flags = allWound;
    const GsTristrip& first = *tristrips.front();
    const GsPtr<GsTristrip> merged(new GsTristrip(std::move(all.set), first.drawFlags));
    merged->setFaceMarkers(std::move(markers));
    merged->primitiveFlags = first.primitiveFlags;
    merged->selectionFlags = first.selectionFlags;
    merged->selectionWordB = first.selectionWordB;
    merged->selectionWordC = first.selectionWordC;
    merged->tristripFlags |= first.tristripFlags & GsTristrip::kDrawnAlikeFlags;
    return merged;
}

void appendTristripPoints(const GsDrawable& tristrip, std::vector<ZxGePoint3d>& points) {
    const KV_Segment_Set_Data& set = *static_cast<const GsTristrip&>(tristrip).segmentSet().get();
    for (const KV_Point_D& p : set.double_points())
        points.emplace_back(p.x, p.y, p.z);
    for (const KV_Point& p : set.float_points())
        points.emplace_back(p.x, p.y, p.z);
}
