/*
 * Checks which part of the world a camera shows, how deep it sees and when it is made anew. The
 * first test goes through the draw thread and reads pixels; the others read the matrices and the
 * stamp of a GsDrawCamera, the last one by way of a view. A camera takes its geometry and viewport
 * from update() and its depth range from setSceneBox(), so the depth tests call them in that order
 * before they read renderCamera().
 */
#include "DrawFixture.h"

#include "host/ZxGeContext.h"

#include <gtest/gtest.h>

namespace {

struct Place {
    const char* name;
    VYR::Objects::double3 corner;
    bool perspective;
};

class Camera : public testing::TestWithParam<Place> {};
// The places far out show whether coordinates stay exact on their way to the picture. Near 3e7
// neighbouring floats are 2 apart, so a corner kept as a float in world coordinates could miss its
// pixel.
INSTANTIATE_TEST_SUITE_P(Places, Camera,
                         testing::Values(Place{"ParallelAtHome", {0, 0, 0}, false},
                                         Place{"ParallelFarOut", {3e7, -2e7, 0}, false},
                                         Place{"PerspectiveAtHome", {0, 0, 0}, true},
                                         Place{"PerspectiveFarOut", {3e7, -2e7, 5e6}, true}),
                         [](const auto& info) { return info.param.name; });

TEST_P(Camera, ShowsThingsWhereTheyAre) {
    const auto& [name, corner, perspective] = GetParam();
    DrawFixture draw;
    GsDrawCameraGeometry geometry;
    geometry.target = {corner.x + 32, corner.y + 32, corner.z};
    geometry.eye = {corner.x + 32, corner.y + 32, corner.z + 100};
    geometry.perspective = perspective;
    draw.thread().setCamera(draw.view, geometry, {64, 64, 64, 64, false});
    // At the target's distance one unit is one pixel in both projections.
    draw.add(draw.rectangle(corner + VYR::Objects::double3(10, 40, 0), 10, 4, DrawFixture::kRed));
    draw.redraw();
    // The rectangle covers columns 10 to 19 and rows 40 to 43. Two of its corner pixels are in,
    // and the pixels next to them are out. A mirrored picture would show it at column 63 - 10 =
    // 53, one upside down at row 63 - 40 = 23.
    for (const auto& [x, y, inside] : {std::tuple(10, 40, true),
                                       {19, 43, true},
                                       {9, 40, false},
                                       {20, 43, false},
                                       {10, 39, false},
                                       {19, 44, false},
                                       {53, 40, false},
                                       {10, 23, false}})
        EXPECT_EQ(draw.pixel(x, y), inside ? DrawFixture::kRed : DrawFixture::kBlack) << x << ", " << y;
}

TEST(DrawCamera, IsRemadeByRealChangesOnly) {
    GsDrawCameraGeometry geometry;
    GsDrawCameraViewport viewport{10, 5, 1000, 1000, false};
    GsDrawCamera camera;
    camera.update(geometry, viewport);
    const auto matrix = camera.renderCamera()->ProjectionMatrix();
    EXPECT_DOUBLE_EQ(matrix.m[0][0], -2 * 5 / 10.0); // the distance is 5
    EXPECT_DOUBLE_EQ(matrix.m[1][1], 2 * 5 * 0.5 / 5);

    const uint64_t stamp = camera.stamp();
    // Half the tolerance is no change, and neither is a scene box that the camera already has, so
    // the stamp stays. The near fraction below is not held to that tolerance: 1e-12 more is enough
    // for a new stamp.
    geometry.eye.x += ZxGeContext::gTol.equalPoint / 2;
    camera.update(geometry, viewport);
    camera.setSceneBox(camera.sceneBox());
    EXPECT_EQ(camera.stamp(), stamp);
    geometry.nearFraction += 1e-12;
    camera.update(geometry, viewport);
    EXPECT_GT(camera.stamp(), stamp);
}

TEST(DrawCamera, SeesPreviewsBelowTheSceneInSteps) {
    GsDrawCameraGeometry geometry;
    geometry.perspective = false;
    geometry.eye = {0, 0, 50};
    GsDrawCamera camera;
    camera.update(geometry, {100, 100, 100, 100, false});
    const VYR::Objects::SBox3 scene{{-10, -10, 0}, {10, 10, 10}};
    camera.setSceneBox(scene);
    const uint64_t before = camera.stamp();
    // The second box is wider than the scene but lies within its heights, 2 to 8 in 0 to 10. Seen
    // from above it needs no more depth, so nothing is remade.
    camera.setSceneBox(scene, {{-40, -40, 2}, {40, 40, 8}});
    EXPECT_EQ(camera.stamp(), before);
    int changes = 0;
    // The preview sinks by one unit a step, 99 steps in all. Its bottom must stay in front of the
    // far plane, at depth 1 or less, yet the camera may change at most 8 times on the way. So the
    // depth has to grow by more than is needed just then.
    for (double z = -1; z > -100; --z) {
        const uint64_t stamp = camera.stamp();
        camera.setSceneBox(scene, {{-1, -1, z}, {1, 1, z + 1}});
        changes += camera.stamp() != stamp;
        const auto toClip = camera.renderCamera()->ViewMatrix() * camera.renderCamera()->ProjectionMatrix();
        EXPECT_LE(toClip.TransformPoint({0, 0, z}).z, 1) << z;
    }
    EXPECT_LT(changes, 9);
    // Without a preview the depth shrinks again. The eye is at 50 and the scene ends at 0, which
    // leaves the far plane one unit to spare.
    camera.setSceneBox(scene);
    EXPECT_LE(camera.renderCamera()->Far(), 51);
}

TEST(DrawCamera, SeesTheWorkPlaneOverTheWholeField) {
    GsDrawCameraGeometry geometry;
    geometry.perspective = false;
    geometry.eye = {30, -40, 50};
    geometry.up = {0, 0, 1};
    GsDrawCamera camera;
    camera.update(geometry, {1000, 600, 1000, 600, false});
    // The box is tiny against a field of 1000 by 600, so a depth range made from the box alone
    // would cut the plane z = 0 off towards the corners of the picture.
    camera.setSceneBox({{-1, -1, -1}, {1, 1, 1}});
    const auto toClip = camera.renderCamera()->ViewMatrix() * camera.renderCamera()->ProjectionMatrix();
    const auto back = toClip.Inverse();
    for (const auto& [x, y] : {std::pair(-0.99, -0.99), {0.99, -0.99}, {0.99, 0.99}, {-0.99, 0.99}}) {
        // The point of the plane that is seen there.
        const auto near = back.TransformPoint({x, y, 0}), far = back.TransformPoint({x, y, 1});
        // Follows the line of sight from depth 0 to depth 1 until z is 0. With near.z = 20 and
        // far.z = -60 that is 20 / 80 = 0.25; a result outside 0 to 1 means that the plane is
        // clipped there.
        const double depth = near.z / (near.z - far.z);
        EXPECT_GE(depth, 0) << x << ", " << y;
        EXPECT_LE(depth, 1) << x << ", " << y;
    }
}

TEST(DrawCamera, SeesAllDepthsOfThePartThatItShows) {
    GsDrawCameraGeometry geometry;
    geometry.perspective = false;
    geometry.eye = {100, 0, 100};
    geometry.up = {0, 1, 0};
    for (const float offset : {0.0f, 9.0f, -9.0f}) {
        GsDrawCamera camera;
        camera.update(geometry, {100, 100, 100, 100, false}, {offset, 0});
        // The box is much longer than the field is wide, and the view is oblique. Only points that
        // fall within the picture's width have to lie between the near and the far plane, also
        // when the picture is shifted by the offset.
        camera.setSceneBox({{-1000, -10, -100}, {1000, 10, 100}});
        const auto toClip = camera.renderCamera()->ViewMatrix() * camera.renderCamera()->ProjectionMatrix();
        int seen = 0;
        for (int x = -1000; x <= 1000; x += 10)
            for (const double z : {-100, 100})
                if (const auto at = toClip.TransformPoint({double(x), 0, z}); std::abs(at.x) <= 1) {
                    ++seen;
                    EXPECT_TRUE(at.z >= 0 && at.z <= 1) << offset << ": " << x << ", " << z << " at " << at.z;
                }
        // Without this the test would pass with no point in the picture at all.
        EXPECT_GT(seen, 10);
    }
}

TEST(DrawView, ShowsAPartOfItsPicture) {
    DrawFixture draw;
    draw.device->setSize(100, 100);
    draw.view->setViewport({0, 1, 59, 60}); // both ends belong to it, and rows count from 1
    draw.view->setVisibleRegion({0, 1, 29, 60});
    GsDrawCameraGeometry geometry;
    geometry.perspective = false;
    geometry.eye = {0, 0, 5};
    draw.view->setCamera(geometry, {60, 60, 60, 60, true});
    // The region is the left half of the viewport, 30 of 60 columns and all rows. So 30 units fill
    // the clip range of 2, and the middle of the whole picture lands on the region's right edge,
    // at 1. Nothing shifts vertically.
    const auto matrix = draw.view->camera().renderCamera()->ProjectionMatrix();
    EXPECT_DOUBLE_EQ(matrix.m[3][0], 1);
    EXPECT_DOUBLE_EQ(std::abs(matrix.m[0][0]), 2 / 30.0);
    EXPECT_DOUBLE_EQ(matrix.m[3][1], 0);
}

} // namespace
