/*
 * Converts small face lists and meshes whose areas can be worked out by hand and reads the
 * resulting strips back. The area checks go through trianglesOf, which decodes a strip list into
 * sorted triangles with their segments, and areaOf, which sums them, so they don't depend on where
 * a strip starts. Other tests compare the connectivity literally and so fix the encoding itself,
 * in which a complemented vertex ends a strip or line.
 */
#include "capture/DrawableText.h"
#include "capture/shells/StripBuilder.h"
#include "capture/shells/buildKvShellData.h"
#include "capture/shells/makeNamedEdges.h"
#include "drawables/primitives/GsTristrip.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <random>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Triangle = std::array<int32_t, 4>; // corners in order, segment

// A strip is two vertices followed by pairs of vertex and segment. {0, 3, 1, 0, ~4, 1} gives
// triangle 0 1 3 in segment 0, then 1 3 4 in segment 1, where ~4 ends the strip. The list must be
// well formed, as nothing here checks for its end inside a strip.
std::vector<Triangle> trianglesOf(std::span<const int32_t> strips) {
    std::vector<Triangle> triangles;
    for (size_t at = 0; at < strips.size();) {
        int32_t old = strips[at], middle = strips[at + 1];
        at += 2;
        for (bool ends = false; !ends; at += 2) {
            ends = strips[at] < 0;
            const int32_t vertex = ends ? ~strips[at] : strips[at];
            // The last segment of a whole list is expected complemented too, so both signs are
            // accepted.
            Triangle triangle{old, middle, vertex, strips[at + 1] < 0 ? ~strips[at + 1] : strips[at + 1]};
            // Leaves the segment in fourth place. Sorting the corners loses the winding, so a
            // flipped triangle goes unnoticed here.
            std::sort(triangle.begin(), triangle.begin() + 3);
            triangles.push_back(triangle);
            old = middle;
            middle = vertex;
        }
    }
    std::ranges::sort(triangles);
    return triangles;
}

// Points 0 to 3 are a square of area 100, 4 to 7 one of area 9 inside it that runs the other way
// round.
const std::vector<ZxGePoint3d> squareInSquare = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0},
                                                 {3, 3, 0}, {3, 6, 0},  {6, 6, 0},   {6, 3, 0}};

KvShellResult convert(const std::vector<ZxGePoint3d>& points, const std::vector<int32_t>& faces,
                      const ZxGiFaceData* data = nullptr) {
    return buildKvShellData(
        {uint32_t(points.size()), points.data(), uint32_t(faces.size()), faces.data(), nullptr, data}, nullptr, true);
}

// Half the cross product in x and y, so it holds for flat shapes at constant z. Triangles that
// overlap count twice.
double areaOf(const KV_Segment_Set& set) {
    double area = 0;
    for (const Triangle& t : trianglesOf(set->connectivity())) {
        const auto p = set->double_points();
        const KV_Point_D &a = p[size_t(t[0])], &b = p[size_t(t[1])], &c = p[size_t(t[2])];
        area += std::abs((b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)) / 2;
    }
    return area;
}

} // namespace

TEST(StripBuilder, writesOneTriangleFromItsLastEdge) {
    StripBuilder builder(3, 4);
    builder.addTriangle(0, 1, 2, 0);
    EXPECT_THAT(builder.buildStrips(), ElementsAre(1, 2, ~0, ~0));
}

// Whatever the triangles are, also with edges that more than two of them share.
TEST(StripBuilder, keepsEveryTriangleOnce) {
    // The fixed seed makes a failing round repeatable.
    std::mt19937 random(1);
    for (int round = 0; round < 300; ++round) {
        const int32_t vertices = 4 + int32_t(random() % 30);
        StripBuilder builder(size_t(vertices), 100);
        std::vector<Triangle> given;
        for (int32_t i = 0; i < 60; ++i) {
            // The segment i differs for each triangle, so two triangles on the same corners can
            // still be told apart after sorting.
            Triangle t{int32_t(random()) & 31, int32_t(random()) & 31, int32_t(random()) & 31, i};
            for (int corner = 0; corner < 3; ++corner)
                t[corner] %= vertices;
            // Triangles with a repeated corner are handed over as well but not expected back: the
            // builder has to drop them.
            builder.addTriangle(t[0], t[1], t[2], i);
            if (t[0] == t[1] || t[1] == t[2] || t[2] == t[0])
                continue;
            std::sort(t.begin(), t.begin() + 3);
            given.push_back(t);
        }
        std::ranges::sort(given);
        ASSERT_EQ(trianglesOf(builder.buildStrips()), given) << "round " << round;
    }
}

TEST(ShellConversion, cutsHolesOut) {
    // A negative count starts a hole in the face before it, here -4 for points 4 to 7.
    const KvShellResult shell = convert(squareInSquare, {4, 0, 1, 2, 3, -4, 4, 5, 6, 7});
    EXPECT_EQ(shell.loopCount, 2);
    EXPECT_DOUBLE_EQ(areaOf(shell.set), 100 - 9);
    EXPECT_EQ(shell.set->vertex_normals()[0].z, 1);
}

// The data have an entry for each face, whether or not it can be drawn, and none for holes.
TEST(ShellConversion, findsTheDataOfEachFace) {
    const int64_t markers[] = {10, 20, 30};
    const uint8_t visibility[] = {1, 1, 0};
    ZxGiFaceData data;
    data.setSelectionMarkers(markers);
    data.setVisibility(visibility);
    // The face of two corners can't be drawn but still uses up marker 10. The square and its hole
    // both get 20, and the hidden triangle keeps its 30 while adding no area, hence 100 - 9 = 91.
    const KvShellResult shell = convert(squareInSquare, {2, 0, 1, 4, 0, 1, 2, 3, -4, 4, 5, 6, 7, 3, 0, 1, 2}, &data);
    EXPECT_THAT(shell.markers, ElementsAre(20, 20, 30));
    EXPECT_DOUBLE_EQ(areaOf(shell.set), 91);
}

TEST(ShellConversion, readsNothingBeyondBadFaceLists) {
    struct Case {
        std::vector<int32_t> faces;
        double area;
        bool isValid;
    };
    // A bad face is passed over and reading goes on where its count allows: the triangle naming
    // point 8 is dropped, the square after it still gives 100. INT32_MIN has no positive
    // counterpart, so it can't simply be negated to get a count. A repeated corner is valid,
    // though it has no area.
    for (const Case& c : std::vector<Case>{
             {{4, 0, 1, 2, 3}, 100, true},
             {{4, 0, 1, 2, 3, 4, 0, 1}, 100, false},     // runs past the end
             {{3, 0, 1, 8, 4, 0, 1, 2, 3}, 100, false},  // no such point
             {{3, 0, 1, -2, 4, 0, 1, 2, 3}, 100, false}, //
             {{3, 0, 1, 8, -4, 4, 5, 6, 7}, 0, false},   // a hole in nothing
             {{INT32_MIN, 0, 1}, 0, false},
             {{0, 3, 0, 1, 2}, 50, false},
             {{3, 1, 1, 2}, 0, true},
         }) {
        SCOPED_TRACE(testing::PrintToString(c.faces));
        EXPECT_EQ(isValidFaceList(8, uint32_t(c.faces.size()), c.faces.data()), c.isValid);
        EXPECT_DOUBLE_EQ(areaOf(convert(squareInSquare, c.faces).set), c.area);
    }
}

TEST(ShellConversion, drawsVisibleEdgesAsLines) {
    const std::vector<int32_t> faces = {3, 0, 1, 2, 2, 3, 4};
    KvShellSource shell{8, squareInSquare.data(), uint32_t(faces.size()), faces.data()};
    // Edges are numbered through all faces: 0 to 2 close the triangle, 3 and 4 go from point 3 to
    // 4 and back.
    EXPECT_THAT(buildKvEdges(shell)->connectivity(), ElementsAre(0, 1, 0, 2, 1, ~0, 2, 3, 4, 3, ~3, ~4));
    const uint8_t visibility[] = {1, 0, 1, 0, 0};
    ZxGiEdgeData edges;
    edges.setVisibility(visibility);
    shell.edgeData = &edges;
    // With edge 1 hidden the loop breaks into two lines, 0 to 1 as edge 0 and 2 to 0 as edge 2.
    EXPECT_THAT(buildKvEdges(shell)->connectivity(), ElementsAre(0, ~1, 0, 2, ~0, ~2));
}

TEST(MeshConversion, makesAStripOfEachPairOfRows) {
    std::vector<ZxGePoint3d> points;
    for (int i = 0; i < 9; ++i)
        points.emplace_back(i % 3, i / 3, 0);
    const KvShellResult mesh = buildKvMeshData({3, 3, points.data()}, nullptr, true);
    // Each strip zigzags between two rows, 0 3 1 4 2 5 and then 3 6 4 7 5 8, four triangles
    // apiece. That makes segments 0 to 7.
    EXPECT_THAT(mesh.set->connectivity(), ElementsAre(0, 3, 1, 0, 4, 1, 2, 2, ~5, 3, 3, 6, 4, 4, 7, 5, 5, 6, ~8, ~7));
    EXPECT_EQ(mesh.set->vertex_normals()[4].z, 1);
    EXPECT_EQ(mesh.set->segment_normals().size(), 8u);
}

// The seam of a tube is as smooth as the rest.
TEST(MeshConversion, joinsNormalsOfEqualNeighbours) {
    // Columns 0 and 4 coincide. Unjoined, vertex 0 would take the slant of its one facet, with x
    // and y both about 0.71; averaged with the facet across the seam, y cancels out.
    const std::vector<ZxGePoint3d> tube = {{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}, {1, 0, 0},
                                           {1, 0, 1}, {0, 1, 1}, {-1, 0, 1}, {0, -1, 1}, {1, 0, 1}};
    const KvShellResult mesh = buildKvMeshData({2, 5, tube.data()}, nullptr, true);
    for (const size_t vertex : {0u, 4u, 5u, 9u}) {
        EXPECT_NEAR(std::abs(mesh.set->vertex_normals()[vertex].x), 1, 1e-6);
        EXPECT_NEAR(mesh.set->vertex_normals()[vertex].y, 0, 1e-6);
    }
}
