/*
 * Checks which parts of small meshes a window region picks, and how regions compare with boxes.
 * The tests share a fixture that holds a draw context, a node, a traversal state and the selection
 * settings. Regions are initialised from that context, then Hits runs SelectTest and returns the
 * indexes from the result list. Tests change settings, camera, world matrix or clipping planes
 * between calls, and a new camera is activated before the regions that look through it are built.
 */
#include "Canvas.h"

#include "render/geometry/XPlaneSet.h"
#include "render/objects/SceneFlags.h"
#include "render/scene/ARegion.h"
#include "render/scene/ARenderNode.h"
#include "render/scene/TraversalState.h"

namespace {

using VYR::Graphics::ARenderNode;
using VYR::Graphics::TraversalState;

// A window of 100 x 100 pixels over as many units, y up in both.
struct Pick {
    Pick() {
        context = new ADrawContext(nullptr);
        LookDown({50, 50, 0}, 100, 100)->Activate(*context);
        node = new ARenderNode;
        state = new TraversalState(node, ADevMatrix());
        // Kind 3 takes whatever the region touches, 1 wants the primitive wholly inside, and 2
        // goes with an open fence and takes what it crosses.
        selection.Kind = 3;
        selection.Mode = 16;
    }

    AutoPtr<ARegion> Rectangle(double x0, double y0, double x1, double y1) {
        AutoPtr<RectangleRegion> region = new RectangleRegion;
        region->WindowSize(100, 100);
        region->Corners({x0, y0, 0}, {x1, y1, 0});
        region->Initialize(*context);
        return region;
    }
    AutoPtr<ARegion> Polygon(bool closed, std::initializer_list<double2> points) {
        AutoPtr<PolygonRegion> region = new PolygonRegion;
        region->WindowSize(100, 100);
        region->Closed(closed);
        for (const double2& point : points)
            region->AddPoint({point.x, point.y, 0});
        region->Initialize(*context);
        return region;
    }

    // Numbers of what was hit.
    std::vector<std::uint32_t> Hits(const AutoPtr<SimpleMesh>& mesh, const AutoPtr<ARegion>& region) {
        list.Clear();
        const bool reported = mesh->SelectTest(*context, selection, *state, region, nullptr, nullptr, list);
        // A counted miss also makes SelectTest report true. The counter is not reset here, so
        // after one miss a later call with an empty list is still expected to report true.
        EXPECT_EQ(reported, list.Count() > 0 || misses > 0);
        std::vector<std::uint32_t> numbers;
        for (int i = 0; i < list.Count(); ++i)
            numbers.push_back(list.Item(i)->Index());
        return numbers;
    }

    AutoPtr<ADrawContext> context;
    AutoPtr<ARenderNode> node;
    AutoPtr<TraversalState> state;
    SelectionContext selection;
    IIntersectionList list;
    int misses = 0;
};

AutoPtr<SimpleMesh> Mesh(int type, std::initializer_list<float> xyz) {
    VertexBufferBuilder vertices;
    vertices.AddPositions(static_cast<std::uint32_t>(xyz.size() / 3), xyz.begin());
    return new SimpleMesh(static_cast<std::uint32_t>(type), vertices.ToVertexBuffer(nullptr).Get());
}

using Numbers = std::vector<std::uint32_t>;

TEST(Pick, FindsFacetsSegmentsAndPointsByRegion) {
    Pick pick;
    const auto faces = Mesh(kTriangleList, {0, 0, 0, 0, 40, 0, 40, 0, 0, 60, 60, 0, 60, 90, 0, 90, 60, 0});
    const auto lines = Mesh(kLineStrip, {10, 10, 0, 90, 10, 0, 90, 90, 0});
    const auto points = Mesh(kPointList, {10, 10, 0, 50, 50, 0, 90, 90, 0});
    // Segment 1 climbs x = 90 from y = 10 to 90, so the rectangle 45..95 touches it under kind 3
    // but does not contain it under kind 1. The fence at x = 50 passes between the triangles,
    // which end at 40 and begin at 60, and crosses segment 0.
    const struct {
        int kind;
        AutoPtr<ARegion> region;
        Numbers faces, lines, points;
    } cases[] = {
        {3, pick.Rectangle(5, 5, 12, 12), {0}, {0}, {0}},
        {3, pick.Rectangle(45, 45, 95, 95), {1}, {1}, {1, 2}},
        {1, pick.Rectangle(45, 45, 95, 95), {1}, {}, {1, 2}},
        {1, pick.Rectangle(5, 5, 95, 95), {1}, {0, 1}, {0, 1, 2}},
        {3, pick.Rectangle(41, 41, 49, 49), {}, {}, {}},
        {3, pick.Polygon(true, {{-5, -5}, {95, -5}, {-5, 95}}), {0}, {0}, {0}},
        {1, pick.Polygon(true, {{-5, -5}, {95, -5}, {-5, 95}}), {0}, {}, {0}},
        {2, pick.Polygon(false, {{50, 0}, {50, 100}}), {}, {0}, {}},
        {2, pick.Polygon(false, {{-5, 20}, {70, 20}, {70, 100}}), {0, 1}, {}, {}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(&test - cases);
        pick.selection.Kind = test.kind;
        EXPECT_EQ(pick.Hits(faces, test.region), test.faces);
        EXPECT_EQ(pick.Hits(lines, test.region), test.lines);
        EXPECT_EQ(pick.Hits(points, test.region), test.points);
    }
}

TEST(Pick, HitsTellNodePlaceAndKind) {
    Pick pick;
    Matrix4<double> world;
    // Shifts the segment from x = 10..60 to 30..80. The square reaches 3 units either side of 50,
    // so the line enters it at 47, which is 27 before the shift.
    world.m[3][0] = 20;
    pick.context->WorldMatrix(world);
    AutoPtr<PointRegion> point = new PointRegion(3);
    point->WindowSize(100, 100);
    point->Point(50, 10);
    point->Initialize(*pick.context);
    ASSERT_EQ(pick.Hits(Mesh(kLineList, {10, 10, 0, 60, 10, 0}), point), Numbers{0});
    // Hits clears the list before filling it, so this reference is good until the next call.
    const IIntersection& hit = *pick.list.Item(0);
    EXPECT_EQ(hit.HitNode(), pick.node.Get());
    EXPECT_EQ(hit.HitType(), 0x20u);
    EXPECT_NEAR(hit.Point().x, 27, 0.01); // where the line enters the square, before the matrix
    EXPECT_NE(hit.Geometry(), nullptr);
}

TEST(Pick, WholeItemsAreReportedOnceAndMissesToo) {
    Pick pick;
    // Mode 1 answers for the mesh as a whole: both segments meet the rectangle, yet one entry
    // comes back.
    pick.selection.Mode = 1;
    pick.selection.Data = &pick;
    pick.selection.OnMiss = [](SelectionCBData& data) {
        EXPECT_EQ(data.Hit->HitType(), 0x80u);
        ++static_cast<Pick*>(data.Data)->misses;
        return false;
    };
    const auto lines = Mesh(kLineList, {10, 10, 0, 20, 10, 0, 10, 20, 0, 80, 20, 0});
    EXPECT_EQ(pick.Hits(lines, pick.Rectangle(5, 5, 50, 50)).size(), 1u);
    EXPECT_EQ(pick.misses, 0);
    // Now the whole mesh must lie inside. Its second segment ends at x = 80, past the edge at 50,
    // so it misses until the edge moves to 90.
    pick.selection.Kind = 1;
    EXPECT_EQ(pick.Hits(lines, pick.Rectangle(5, 5, 50, 50)).size(), 0u);
    EXPECT_EQ(pick.misses, 1);
    EXPECT_EQ(pick.Hits(lines, pick.Rectangle(5, 5, 90, 50)).size(), 1u);

    // A callback that has seen enough ends the walk.
    pick.selection.Mode = 4;
    pick.selection.Kind = 3;
    pick.selection.OnHit = [](SelectionCBData&) { return true; };
    // The hit on which the callback stopped stays in the list.
    EXPECT_EQ(pick.Hits(lines, pick.Rectangle(5, 5, 50, 50)).size(), 1u);
    EXPECT_TRUE(pick.context->Abort());
}

TEST(Pick, WhatIsClippedOrBehindTheEyeIsNotFound) {
    Pick pick;
    const auto line = Mesh(kLineList, {10, 10, 0, 90, 10, 0});
    AutoPtr<XPlaneSet<double>> planes = new XPlaneSet<double>;
    // Keeps -x + 50 >= 0, so the line survives up to x = 50 and a rectangle starting at 60 finds
    // nothing.
    planes->mPlane[0].Set(-1, 0, 0, 50);
    planes->mMask = 1;
    pick.context->ClippingPlanes(planes);
    EXPECT_EQ(pick.Hits(line, pick.Rectangle(60, 5, 80, 15)).size(), 0u);
    EXPECT_EQ(pick.Hits(line, pick.Rectangle(40, 5, 80, 15)).size(), 1u);
    pick.context->ClippingPlanes(nullptr);

    using Matrix = Matrix4<double>;
    AutoPtr<ARenderCamera> eye = new ARenderCamera(Matrix::ComputeViewMatrix<double>({0, 0, 10}, {0, 0, -1}, {0, 1, 0}),
                                                   nullptr, Matrix::ComputeFOVProjection<double>(1.5, 1, 1, 100));
    eye->Activate(*pick.context);
    const auto region = pick.Rectangle(0, 0, 100, 100);
    // The eye is at z = 10 and looks towards smaller z. This segment passes the eye plane and is
    // found by its front part; the next one, from z = 15 to 20, is wholly behind.
    EXPECT_EQ(pick.Hits(Mesh(kLineList, {0, 0, 0, 0, 1, 20}), region).size(), 1u);
    EXPECT_EQ(pick.Hits(Mesh(kLineList, {0, 0, 15, 0, 1, 20}), region).size(), 0u);
}

TEST(Region, ComparesBoxes) {
    Pick pick;
    const auto rectangle = pick.Rectangle(10, 10, 50, 50);
    // 2 means the box lies wholly in the region, 1 that they meet, 0 that they are apart. A box
    // that encloses the region gives 1, not 2.
    EXPECT_EQ(rectangle->TestBox({{20, 20, 0}, {30, 30, 5}}), 2);
    EXPECT_EQ(rectangle->TestBox({{20, 20, 0}, {60, 30, 5}}), 1);
    EXPECT_EQ(rectangle->TestBox({{0, 0, 0}, {90, 90, 5}}), 1);
    EXPECT_EQ(rectangle->TestBox({{60, 0, 0}, {90, 90, 5}}), 0);
    EXPECT_EQ(rectangle->TestBox(SBox3()), 0);
    EXPECT_EQ(rectangle->TestBox(SBox3::Whole()), 1);
    const auto fence = pick.Polygon(false, {{0, 50}, {100, 50}});
    EXPECT_EQ(fence->TestBox({{20, 40, 0}, {30, 60, 5}}), 1);
    EXPECT_EQ(fence->TestBox({{20, 20, 0}, {30, 40, 5}}), 0);

    // From within: what reaches behind the eye is met where it is seen.
    using Matrix = Matrix4<double>;
    AutoPtr<ARenderCamera> eye = new ARenderCamera(Matrix::ComputeViewMatrix<double>({0, 0, 10}, {0, 0, -1}, {0, 1, 0}),
                                                   nullptr, Matrix::ComputeFOVProjection<double>(1.5, 1, 1, 100));
    eye->Activate(*pick.context);
    const auto left = pick.Rectangle(0, 0, 40, 100), right = pick.Rectangle(60, 0, 100, 100);
    // Dividing by depth mirrors corners behind the eye to the other side of the window. The first
    // box straddles z = 10 and must be found on the right, where its front part shows, and not on
    // the left.
    const SBox3 besideTheEye({-6, -1, 0}, {-5, 1, 20}), behindIt({-5, -5, 11}, {5, 5, 20}),
        aroundIt({-5, -5, 0}, {5, 5, 20});
    EXPECT_EQ(right->TestBox({{-6, -1, 0}, {-5, 1, 5}}), 1); // this eye has x to its left
    EXPECT_EQ(left->TestBox(besideTheEye), 0);
    EXPECT_EQ(right->TestBox(besideTheEye), 1);
    EXPECT_EQ(right->TestBox(behindIt), 0);
    EXPECT_EQ(right->TestBox(aroundIt), 1);
}

} // namespace
