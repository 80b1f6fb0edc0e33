/*
 * Checks the camera values of a view and the matrices made from them. Commands are run on fresh
 * parameters and compared with the eye, target and field expected; a refused command must leave
 * all of them alone and raise a flag. Further tests watch the change stamps, which must stay put
 * when a value is set to what it already was or when parameters are copied. The last one follows
 * world points through the whole chain of transforms down to pixels.
 */
#include "scene/state/GsViewParameters.h"

#include "common/GsMatrixHelpers.h"
#include "host/ZxGsDCRect.h"
#include "scene/state/GsViewTransforms.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

namespace {

// The tolerance is an absolute distance, so it suits only the small coordinates used here.
void expectNear(const ZxGePoint3d& actual, const ZxGePoint3d& expected, const char* what) {
    EXPECT_LT((actual - expected).length(), 1e-9) << what << ": " << actual.x << " " << actual.y << " " << actual.z
                                                  << " for " << expected.x << " " << expected.y << " " << expected.z;
}

} // namespace

TEST(GsViewParameters, CommandsMoveEyeTargetAndField) {
    struct Case {
        const char* name;
        std::function<void(GsViewParameters&)> command;
        ZxGePoint3d eye, target;
        double field;
        bool refused;
    };
    const double kInfinity = std::numeric_limits<double>::infinity();
    // Turns an edit of the setup into a command. The setup is read first, so values the edit does
    // not touch keep their present state, and all go back in one call that is accepted or refused
    // as a whole.
    const auto apply = [](auto edit) {
        return [edit](GsViewParameters& parameters) {
            GsViewSetup setup;
            parameters.read(setup);
            edit(setup);
            parameters.apply(setup);
        };
    };
    const ZxGePoint3d eye(0, 0, 5), origin;
    // Moves are given in the camera's own axes and carry the target along: one step forwards takes
    // the eye from z = 5 to 4 and the target from 0 to -1. Turns leave the eye in place and swing
    // the target around it at the same distance, so a quarter turn away from the origin ends at
    // (-5, 0, 5).
    const Case cases[] = {
        {"start", [](auto&) {}, eye, origin, 1, false},
        {"zoom in", [](auto& p) { p.zoom(2); }, eye, origin, 0.5, false},
        {"zoom by nothing", [](auto& p) { p.zoom(0); }, eye, origin, 1, true},
        {"forwards",
         [](auto& p) {
             p.moveCamera({0, 0, 1});
         },
         {0, 0, 4},
         {0, 0, -1},
         1,
         false},
        {"sideways",
         [](auto& p) {
             p.moveCamera({2, 1, 0});
         },
         {2, 1, 5},
         {2, 1, 0},
         1,
         false},
        {"too far",
         [](auto& p) {
             p.moveCamera({3e13, 0, 0});
         },
         eye, origin, 1, true},
        {"out of range",
         [](auto& p) {
             p.moveCamera({1.5e13, 0, 0});
         },
         eye, origin, 1, true},
        {"turn away", [](auto& p) { p.turnCamera(std::numbers::pi / 2, 0); }, eye, {-5, 0, 5}, 1, false},
        {"turn up", [](auto& p) { p.turnCamera(0, -std::numbers::pi / 2); }, eye, {0, 5, 5}, 1, false},
        {"endless turn", [=](auto& p) { p.turnCamera(kInfinity, 0); }, eye, origin, 1, true},
        {"eye on target", apply([](GsViewSetup& s) { s.eyePosition = s.target; }), eye, origin, 1, true},
        {"field without number", apply([](GsViewSetup& s) { s.fieldWidth = std::nan(""); }), eye, origin, 1, true},
        {"new eye",
         apply([](GsViewSetup& s) {
             // The target stays at the origin, so only the eye and the direction of sight change.
             s.eyePosition = {3, 4, 0};
         }),
         {3, 4, 0},
         origin,
         1,
         false},
    };
    for (const Case& c : cases) {
        // Each case needs new parameters, since a move or a refusal left over from the case before
        // would spoil the comparison.
        GsViewParameters parameters;
        c.command(parameters);
        expectNear(parameters.position(), c.eye, c.name);
        expectNear(parameters.camera.target, c.target, c.name);
        EXPECT_DOUBLE_EQ(parameters.camera.fieldWidth, c.field) << c.name;
        EXPECT_EQ(parameters.refusedChange, c.refused) << c.name;
        // What looks ahead lies on the view's z axis, away from the eye, in both modes.
        const ZxGePoint3d seen = parameters.viewingMatrix() * parameters.position();
        EXPECT_LT(seen.z, 0) << c.name;
    }
}

TEST(GsViewParameters, CopiesKeepStampsAndUnchangedValuesRebuildNothing) {
    GsViewParameters parameters;
    parameters.zoom(2);
    const uint64_t stamp = parameters.stamp();
    // Taken before the setter runs and compared with the copy's at the end, so a rebuild by either
    // the setter or the copying would show.
    const uint64_t matrix = parameters.camera.projectionMatrix().value->changeStamp;
    parameters.camera.setFieldWidth(parameters.camera.fieldWidth);
    EXPECT_EQ(parameters.updateStamp(), stamp);
    // The counter is shared by everything that is stamped. If it stands still, the call has handed
    // out no new stamp anywhere, not just none in these parameters.
    const uint64_t before = GsChangeCounter::current();
    parameters.camera.setViewportCorners({0, 0}, {1, 1});
    EXPECT_EQ(GsChangeCounter::current(), before);
    GsViewParameters copy;
    copy.assign(parameters);
    EXPECT_EQ(copy.stamp(), stamp);
    EXPECT_EQ(copy.camera.projectionMatrix().value->changeStamp, matrix);
}

TEST(GsViewParameters, OrbitKeepsTheDistanceAndRollOnlyTurnsTheUpDirection) {
    GsViewParameters parameters;
    GsViewCamera& camera = parameters.camera;
    // The eye starts 5 away from the target at the origin; orbiting moves it over a sphere of that
    // radius.
    camera.orbit(0.7, -0.4);
    EXPECT_NEAR(camera.distance(), 5, 1e-9);
    expectNear(camera.target, {}, "target");
    // A dot product of zero means that up is still at a right angle to the line of sight, which
    // both orbit and roll must preserve.
    EXPECT_NEAR(camera.upDirection().dotProduct(camera.sightDirection()), 0, 1e-9);
    const ZxGePoint3d eye = camera.position;
    camera.roll(std::numbers::pi / 2);
    expectNear(camera.position, eye, "eye");
    EXPECT_NEAR(camera.upDirection().dotProduct(camera.sightDirection()), 0, 1e-9);
}

// A world point must come out at the pixel where the picture shows it: right is right, up is up.
TEST(GsViewTransforms, WorldPointsFallOnTheirPixels) {
    for (int32_t projection : {0, 1}) {
        for (int32_t mirror : {0, 1}) {
            GsViewParameters parameters;
            parameters.mirrorMode.set(mirror);
            GsViewSetup setup;
            setup.eyePosition = {0, 0, 10};
            setup.fieldWidth = 20;
            setup.fieldHeight = 10;
            setup.projection = projection;
            parameters.apply(setup);
            // The viewport is 200 by 100 pixels for a field of 20 by 10, which makes ten pixels
            // per unit in both directions.
            parameters.camera.setViewportCorners({0, 100}, {200, 0});
            parameters.updateMatrices(false);
            parameters.updateStamp();
            GsViewTransforms transforms;
            transforms.setViewportOrigin(30, 40);
            transforms.resetStack(parameters.mirrorMatrix());
            const ZxGeMatrix3d toDevice = transforms.worldToDevice(parameters, true);
            const ZxGePoint3d centre = toDevice * ZxGePoint3d();
            // Half the viewport plus its origin: 30 + 100 = 130 and 40 + 50 = 90.
            EXPECT_NEAR(centre.x, 130, 1e-6) << projection << mirror;
            EXPECT_NEAR(centre.y, 90, 1e-6) << projection << mirror;
            if (mirror == 0)
                continue; // shows the world from behind: the host's choice
            const ZxGePoint3d corner = toDevice * ZxGePoint3d(5, 2, 0);
            // Ten pixels per unit from the centre: 130 + 5 * 10 = 180 and 90 + 2 * 10 = 110.
            EXPECT_NEAR(corner.x, 180, 1e-6) << projection;
            EXPECT_NEAR(corner.y, 110, 1e-6) << projection;
            const ZxGePoint3d same = transforms.modelToDevice(parameters) * ZxGePoint3d(5, 2, 0);
            EXPECT_NEAR(same.x, corner.x, 1e-6) << projection;
            // What is nearer looks larger in perspective only.
            const ZxGePoint3d near = toDevice * ZxGePoint3d(5, 2, 5);
            // The eye is at z = 10, so a point at z = 5 is half as far away as the target plane.
            // In perspective its offset of 50 pixels doubles: 130 + 100 = 230.
            EXPECT_NEAR(near.x, projection ? 230 : 180, 1e-6);
            // In the view volume, the edge of the field is at 1.
            transforms.markProjectionDirty();
            const ZxGePoint3d edge = transforms.deviceFromModel(parameters) * ZxGePoint3d(10, -5, 0);
            EXPECT_NEAR(edge.x, 1, 1e-6) << projection;
            EXPECT_NEAR(edge.y, -1, 1e-6) << projection;
        }
    }
}
