#include "frame/GsVisualStyle.h"

#include <gtest/gtest.h>

TEST(GsVisualStyleProps, stampsOnlyEffectiveChanges) {
    GsVisualStyleProps first, second;
    first.assign(second);
    EXPECT_EQ(first.stamp(), 0u);
    first.setProp18Value(5);
    EXPECT_EQ(first.stamp(), 0u);
    first.setProp18Value(6);
    const uint64_t stamp = first.stamp();
    EXPECT_GT(stamp, 0u);
    EXPECT_EQ(second.misc().prop18Value, 5);

    second.setProp18Value(6); // equal, but written apart
    EXPECT_TRUE(first.isEqual(second));
    EXPECT_FALSE(first.sharesWith(second));
    first.assign(second);
    EXPECT_EQ(first.stamp(), stamp);
    EXPECT_TRUE(first.sharesWith(second));
    first.reset();
    EXPECT_GT(first.stamp(), stamp);
    EXPECT_TRUE(first.isEqual(GsVisualStyleProps()));
}

TEST(GsVisualStyleProps, shadingFieldsClampAndRenewTheIncarnation) {
    GsVisualStyleProps style;
    const uint32_t incarnation = style.incarnation();
    style.setProp4Factor(1.7);
    EXPECT_EQ(style.misc().prop4Factor, 1.0f);
    EXPECT_NE(style.incarnation(), incarnation);
    style.setProp4Factor(-0.2);
    EXPECT_EQ(style.misc().prop4Factor, 0.0f);
    style.setProp13Angle(200);
    EXPECT_EQ(style.misc().prop13Angle, 180.0);
    style.setProp5(0.3);
    EXPECT_FLOAT_EQ(style.misc().prop5Level, 0.71f);
    EXPECT_NEAR(style.misc().prop5Power, 5.13, 0.01);
    style.setProp5(0);
    EXPECT_EQ(style.misc().prop5Power, 1.0f);

    GsVisualStyleProps copy = style;
    EXPECT_EQ(copy.incarnation(), style.incarnation());
    copy.setProp18Value(9);
    EXPECT_EQ(copy.incarnation(), incarnation);
}

TEST(GsVisualStyleEx, partsAreSharedUntilWritten) {
    GsVisualStyleEx first;
    first.setText(L"sketch");
    GsVisualStyleEx second = first;
    EXPECT_TRUE(first.isEqual(second));
    second.setText(L"other");
    EXPECT_EQ(*first.globalEffect().prop54Text, L"sketch");
    second.setText(L"sketch");
    EXPECT_FALSE(first.isEqual(second)); // the same text, made apart
    first.setText(L"");
    second.setText(L"");
    EXPECT_TRUE(first.isEqual(second));
    const uint64_t stamp = first.stamp();
    first.set(&GsVisualStyleEx::NetData::scene, &GsVisualStyleEx::SceneData::effectFlags, 0u);
    EXPECT_EQ(first.stamp(), stamp);
}
