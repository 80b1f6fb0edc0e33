/*
 * Tests primitives that can be cut down, filtered or moved: highlighting of marked parts, edges
 * chosen by crease angle, and circles under transformation. Vertices lie in a row with x equal to
 * their number, so the x values of a result tell which ones were taken. In the connectivity lists
 * a complemented number ends a run of vertices, and the number after it selects the attribute of
 * that run.
 */
#include "common/GsMatrixHelpers.h"
#include "drawables/primitives/GsCircle.h"
#include "drawables/primitives/GsCircularArc.h"
#include "drawables/primitives/GsFacetEdgeFilter.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawables/primitives/GsPolypoint.h"
#include "drawables/primitives/GsTristrip.h"
#include "drawables/primitives/KvPointSets.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

std::vector<ZxGePoint3d> row(int count) {
    std::vector<ZxGePoint3d> points;
    for (int i = 0; i < count; ++i)
        points.emplace_back(i, 0, 0);
    return points;
}

/// x of the vertices.
std::vector<double> places(const KV_Segment_Set& set) {
    std::vector<double> all;
    for (const KV_Point_D& p : set->double_points())
        all.push_back(p.x);
    return all;
}
std::vector<int32_t> list(const KV_Segment_Set& set) {
    return {set->connectivity().begin(), set->connectivity().end()};
}

} // namespace

TEST(Primitives, highlightJustTheMarkedParts) {
    const auto points = row(10);
    const GsPtr<GsPolyline> polyline(new GsPolyline(10, points.data(), 0));
    polyline->baseMarker = 0;
    // With a base marker of 0, the nine segments between ten points are marked 0 to 8. No match
    // gives null, and a full match gives the polyline itself instead of a copy.
    EXPECT_EQ(polyline->cloneForSubHighlight({-1, 99}), nullptr);
    EXPECT_EQ(polyline->cloneForSubHighlight({0, 1, 2, 3, 4, 5, 6, 7, 8}).get(), polyline.get());
    const GsPtr<GsDrawable> one = polyline->cloneForSubHighlight({4});
    ASSERT_EQ(one->drawableType(), uint32_t(GsDrawableType::Polyline));
    EXPECT_THAT(places(static_cast<GsPolyline&>(*one).points()), ElementsAre(4, 5));
    // Markers may come unsorted and twice. Segments 3, 4 and 7 remain, each with its own two
    // vertices, so vertex 4 appears twice.
    const GsPtr<GsDrawable> some = polyline->cloneForSubHighlight({7, 3, 4, 4});
    ASSERT_EQ(some->drawableType(), uint32_t(GsDrawableType::Linestrip));
    EXPECT_THAT(places(static_cast<GsLinestrip&>(*some).points()), ElementsAre(3, 4, 4, 5, 7, 8));

    // Three strips of one triangle; the second and the last one are wanted.
    KV_Segment_Set faces(9, toKvPoints(points.data()));
    // Strips of vertices 0 to 2, 3 to 5 and 6 to 8, followed by the colour indices 0, 1 and 2. The
    // last index is complemented because it ends the list.
    const int32_t strips[] = {0, 1, ~2, 0, 3, 4, ~5, 1, 6, 7, ~8, ~2};
    faces.object()->set_connectivity(12, strips);
    const KV_RGB32 colors[] = {{1, 0, 0, 255}, {2, 0, 0, 255}};
    faces.object()->set_segment_colors(2, colors);
    const GsPtr<GsTristrip> shell(new GsTristrip(faces, 0));
    // Before face markers are set, no face can match.
    EXPECT_EQ(shell->cloneForSubHighlight({5}), nullptr);
    shell->setFaceMarkers({5, 6, 6});
    const GsPtr<GsDrawable> part = shell->cloneForSubHighlight({6});
    ASSERT_TRUE(part);
    const KV_Segment_Set& chosen = static_cast<GsTristrip&>(*part).segmentSet();
    EXPECT_THAT(places(chosen), ElementsAre(3, 4, 5, 6, 7, 8));
    // Vertices and colours are numbered anew: 3 to 8 become 0 to 5, and colours 1 and 2 become 0
    // and 1. There were just two colours, so old index 2 has none and gets black.
    EXPECT_THAT(list(chosen), ElementsAre(0, 1, ~2, 0, 3, 4, ~5, ~1));
    EXPECT_EQ(chosen->segment_colors()[0].blue, 2);
    EXPECT_EQ(chosen->segment_colors()[1], (KV_RGB32{0, 0, 0, 255})); // a face without a colour

    const int64_t markers[] = {10, 11, 12};
    const GsPtr<GsPolypoint> dots(new GsPolypoint(3, points.data(), markers, 0));
    const GsPtr<GsDrawable> two = dots->cloneForSubHighlight({12, 10, 99});
    ASSERT_TRUE(two);
    // The result follows the order of the request, not that of the points, and drops unknown
    // markers.
    EXPECT_THAT(static_cast<GsPolypoint&>(*two).markers(), ElementsAre(12, 10));
    EXPECT_EQ(dots->cloneForSubHighlight({99}), nullptr);
}

TEST(Primitives, facetEdgesShowFromTheCreaseAngleOn) {
    const auto points = row(4);
    // As cosines these are 120 degrees, about 26, and a hair over 90, so at a crease angle of 90
    // the first and third edges show.
    GsFacetEdgeFilter filter(makePolylinePointSet(4, points.data()), {-0.5f, 0.9f, -1e-6f});
    filter.setCreaseAngle(0);
    EXPECT_EQ(filter.visibleCount(), 3u);
    filter.setCreaseAngle(180);
    EXPECT_EQ(filter.visibleCount(), 0u);
    EXPECT_FALSE(filter.visibleEdges());
    filter.setCreaseAngle(90);
    // Each visible edge is a strip of its own, followed by its original number: edge 0 from vertex
    // 0 to 1, edge 2 from 2 to 3.
    EXPECT_THAT(list(filter.visibleEdges()), ElementsAre(0, ~1, 0, 2, ~3, ~2));
    // Seven numbers are one strip of 4 vertices and 3 edge numbers; separate edges would take
    // nine.
    EXPECT_EQ(filter.allEdges()->connectivity().size(), 7u);
}

TEST(Primitives, circlesStayRoundWhenTheyAreMoved) {
    // The points lie at a distance of 2 around the origin, so scaling by 3 must reach 6 in x and
    // y.
    const GsPtr<GsCircle> circle(new GsCircle({2, 0, 0}, {0, 2, 0}, {-2, 0, 0}, true));
    const GsPtr<GsCircularArc> arc(new GsCircularArc({2, 0, 0}, {0, 2, 0}, {-2, 0, 0}, false));
    const KV_Matrix larger = toKvMatrix(ZxGeMatrix3d::scaling(3, 3, 3)),
                    wider = toKvMatrix(ZxGeMatrix3d::scaling(2, 1, 1));
    for (GsGeometry* curve : {static_cast<GsGeometry*>(circle.get()), static_cast<GsGeometry*>(arc.get())}) {
        curve->selectionMarker = 5;
        // Stretching x alone would make an ellipse, which these curves refuse.
        EXPECT_FALSE(curve->canTransformBy(wider));
        ASSERT_TRUE(curve->canTransformBy(larger));
        curve->transformBy(larger);
        EXPECT_NEAR(curve->bounds().max[0], 6, 1e-6);
        EXPECT_NEAR(curve->bounds().max[1], 6, 1e-6);
        EXPECT_EQ(curve->selectionMarker, 5);
    }
    EXPECT_TRUE(circle->curve().Fillable());
}
