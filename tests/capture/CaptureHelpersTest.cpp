/*
 * Checks the helpers of the capture one at a time, with small inputs whose results can be worked
 * out by hand. The packer tests call packShellFace repeatedly on one ShellPacker, which keeps its
 * place in the face list between calls. The others cover curve sampling, the Gaussian kernel and
 * the segment numbers in a connectivity list.
 */
#include "capture/geometry/GsCurveSampler.h"
#include "capture/shells/ShellPacker.h"
#include "common/GsBounds.h"
#include "common/GsMatrixHelpers.h"
#include "drawables/primitives/GsKvUtilities.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiVertexData.h"
#include "older/KV_Segment_Set.h"
#include "support/RecordingDraw.h"

#include <gmock/gmock.h>

#include <numbers>
#include <numeric>

namespace {
using ::testing::ElementsAre;
constexpr double pi = std::numbers::pi;

} // namespace

TEST(ShellPacker, runsReadOnWhereTheLastOneStopped) {
    // A quad, a hole in it (the negative count) and a triangle: 4 + 1, 3 + 1 and 3 + 1 entries
    // make the 13 given to the packer.
    const int32_t list[] = {4, 0, 1, 2, 3, -3, 4, 5, 6, 3, 2, 1, 7};
    ZxGePoint3d points[8];
    for (int i = 0; i < 8; ++i)
        points[i].x = i;
    std::vector<int64_t> markers(10);
    std::iota(markers.begin(), markers.end(), 100);
    const int16_t colors[] = {1, 3};
    ZxGiEdgeData edges;
    edges.setSelectionMarkers(markers.data());
    ZxGiFaceData faces;
    faces.setColors(colors);
    ZxGiVertexData vertices;
    vertices.setMappingCoords(0, points);

    ShellPacker packer(8, 13);
    packShellFace(packer, points, list, &edges, &faces, &vertices);
    EXPECT_THAT(packer.faceList, ElementsAre(4, 0, 1, 2, 3, -3, 4, 5, 6));
    EXPECT_EQ(packer.points.size(), 7u);
    EXPECT_THAT(packer.faceColors, ElementsAre(1));
    EXPECT_FALSE(packer.isAtEnd());

    // Empties the output but not the place in the list, so the next call takes the triangle.
    packer.reset();
    packShellFace(packer, points, list, &edges, &faces, &vertices);
    EXPECT_TRUE(packer.isAtEnd());
    EXPECT_THAT(packer.faceList, ElementsAre(3, 0, 1, 2));
    // Points are numbered anew in each run: 2, 1, 7 become 0, 1, 2.
    EXPECT_EQ(packer.points[0].x, 2);
    EXPECT_EQ(packer.vertexParameters[2].x, 7);
    ZxGiFaceData packedFaces;
    packer.fillFaceData(packedFaces);
    // The hole takes no colour of its own, so the triangle is face 1.
    EXPECT_EQ(packedFaces.colors()[0], 3);
    EXPECT_EQ(packedFaces.normals(), nullptr);
    ZxGiEdgeData packedEdges;
    packer.fillEdgeData(packedEdges);
    // Quad and hole have 4 + 3 edges, so the triangle's first edge is number 7 and its marker 100
    // + 7.
    EXPECT_EQ(packedEdges.selectionMarkers()[0], 107);
}

TEST(ShellPacker, damagedListsReadNothingForeign) {
    const ZxGePoint3d points[3];
    // The first face names point 9 of three, and the last claims seven corners where two entries
    // are left. The middle one is kept with colour 2, so a face that is dropped still counts.
    const int32_t list[] = {3, 0, 1, 9, 3, 0, 1, 2, 7, 0, 1};
    const int16_t colors[] = {1, 2};
    ZxGiFaceData faces;
    faces.setColors(colors);
    ShellPacker packer(3, 11);
    for (int i = 0; i < 3; ++i)
        packShellFace(packer, points, list, nullptr, &faces, nullptr);
    EXPECT_TRUE(packer.isAtEnd());
    EXPECT_THAT(packer.faceList, ElementsAre(3, 0, 1, 2));
    EXPECT_THAT(packer.faceColors, ElementsAre(2));
}

TEST(GsCurveSampler, followsTheDeviation) {
    RecordingDraw draw;
    const ZxGeCircArc3d quarter({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 10, 0, pi / 2);
    draw.deviationAnswer = 0.1;
    ZxArray<ZxGePoint3d> points;
    sampleCurvePoints(draw, ZxGeCircArc3d({0, 0, 0}, {0, 0, 1}, 10), points);
    EXPECT_TRUE(points.last().isEqualTo(points[0]));
    const int closed = points.length();
    sampleCurvePoints(draw, quarter, points); // appends
    EXPECT_GT(points.length(), closed);
    EXPECT_TRUE(points.last().isEqualTo({0, 10, 0}));
}

TEST(GsMatrixHelpers, kernelAddsUp) {
    const std::vector<float> kernel = gaussianKernel(2, 0, 0.8, 9, 2);
    EXPECT_NEAR(std::accumulate(kernel.begin(), kernel.end(), 0.0f), 2, 1e-6);
    // Nine weights mirror each other about index 4.
    EXPECT_EQ(kernel[1], kernel[7]);
    EXPECT_TRUE(gaussianKernel(1, 0, 1, -1, 1).empty());
}

TEST(GsKvUtilities, largestSegmentOfAList) {
    KV_Segment_Set set(5);
    EXPECT_EQ(connectivityMaxSegmentIndex(set), -1);
    // A run is a first vertex, then pairs of vertex and segment; a complemented vertex ends it.
    // Segments may be complemented, too: the second list holds 4, 7 and 2.
    const int32_t one[] = {0, -2, -1}, two[] = {0, 1, 4, ~2, 7, 3, ~4, ~2};
    set.writable().set_connectivity(3, one, true, false);
    EXPECT_EQ(connectivityMaxSegmentIndex(set), 0);
    const KV_Segment_Set other = set;
    set.writable().set_connectivity(8, two, true, false);
    EXPECT_EQ(connectivityMaxSegmentIndex(set), 7);
    // The copy shares nothing that a later write could change.
    EXPECT_EQ(connectivityMaxSegmentIndex(other), 0);
}
