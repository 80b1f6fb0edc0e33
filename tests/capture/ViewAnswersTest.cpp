/*
 * Sets up a camera or the color attributes of a recorded view and checks what the view answers for
 * them. The viewport tests change one thing at a time and compare with earlier answers. The color
 * tests follow references from block to layer to a final device color.
 */
#include "capture/Recording.h"
#include "host/ZxGiViewport.h"
#include "scene/state/GsColorResolution.h"

#include <gtest/gtest.h>

TEST(ViewportAnswers, followTheCamera) {
    Recording recording;
    GsView& view = recording.view;
    const ZxGiViewport& viewport = recording.viewportDraw.viewport();
    // Corners are inclusive, so this is 100 by 50 pixels, the same 2 to 1 shape as the field of 4
    // by 2 below.
    view.setViewport({0, 0, 99, 49});
    view.setView({0, 0, 10}, {0, 0, 0}, {0, 1, 0}, 4, 2, ZxGsView::kParallel);
    EXPECT_EQ(viewport.viewDir(), ZxGeVector3d(0, 0, 1));
    ZxGePoint3d point(1, 1, 9.9);
    // A parallel view has no perspective to apply: the answer is false and the point stays as it
    // was.
    EXPECT_FALSE(viewport.doPerspective(point));
    EXPECT_TRUE(point.isEqualTo({1, 1, 9.9}));
    ZxGePoint2d low, high;
    viewport.getViewportDcCorners(low, high);
    EXPECT_NEAR(high.x - low.x, 4, 0.1);

    view.setView({0, 0, 10}, {0, 0, 0}, {0, 1, 0}, 4, 2, ZxGsView::kPerspective);
    ZxGePoint3d atEye(0, 0, 10);
    // A point at the depth of the eye has no distance to divide by, so it can't be projected.
    EXPECT_FALSE(viewport.doPerspective(atEye));
    EXPECT_TRUE(viewport.doPerspective(point));
    // Both calls change the point in place, so the inverse works on the projected point and must
    // lead back to z 9.9, just 0.1 from the eye.
    EXPECT_TRUE(viewport.doInversePerspective(point));
    EXPECT_TRUE(point.isEqualTo({1, 1, 9.9}, {1e-6, 1e-6}));
    ZxGePoint2d perspectiveLow, perspectiveHigh;
    viewport.getViewportDcCorners(perspectiveLow, perspectiveHigh);
    EXPECT_NEAR(low.x, perspectiveLow.x, 1e-9);
    EXPECT_NEAR(high.y, perspectiveHigh.y, 1e-9);

    // Moved but still 100 by 50 pixels, so the corners stay the same.
    view.setViewport({30, 20, 129, 69});
    viewport.getViewportDcCorners(perspectiveLow, perspectiveHigh);
    EXPECT_NEAR(low.x, perspectiveLow.x, 1e-9);
    EXPECT_NEAR(high.y, perspectiveHigh.y, 1e-9);

    view.clientViewInfo()->viewKind = 0x10003;
    // The window is the low half of the kind: 0x10003 gives 3.
    EXPECT_EQ(viewport.windowId(), 3);

    ZxGeMatrix3d toEye, toModel;
    viewport.getModelToEyeTransform(toEye);
    viewport.getEyeToModelTransform(toModel);
    EXPECT_TRUE((toEye * toModel).isEqualTo(ZxGeMatrix3d::kIdentity, {1e-9, 1e-9}));
}

TEST(ColorResolution, followsBlockAndLayer) {
    Recording recording;
    GsAttributeBundle::CommonAttributes& common = recording.view.traits().bundle().editCommon();
    common.byBlockColor.value = GsColorValue::byLayer();
    common.byLayerColor.value = GsColorValue::trueColor(10, 20, 30);
    common.color.value = GsColorValue::none();
    GsView& view = recording.view;
    // By block leads to by layer, and that to 10, 20, 30, which is 0A 14 1E under a full alpha.
    EXPECT_EQ(resolveColor(view, GsColorValue::byBlock()), 0xFF0A141Eu);
    EXPECT_EQ(resolveColor(view, GsColorValue::none()), 0xFF000000u);
    EXPECT_EQ(resolveColor(view, GsColorValue::indexed(7)), view.frameColors().foreground.value);
    // Block and layer now refer to each other; the search has to end, and does so in white.
    common.byLayerColor.value = GsColorValue::byBlock();
    EXPECT_EQ(resolveColor(view, GsColorValue::byBlock()), kDeviceWhite);
    view.walk().model = nullptr;
    // Without a model index 7 no longer takes the foreground of the frame.
    EXPECT_EQ(resolveColor(view, GsColorValue::indexed(7)), kDeviceWhite);
}
