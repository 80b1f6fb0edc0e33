#include "styles/GsVisualStyle.h"

#include "host/Spanlet.h"
#include "host/ZxGiVisualStyle.h"

#include <gtest/gtest.h>

using Style = ZxGiVisualStyle;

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

TEST(VisualStyleConversion, facesFollowTheDevicesAbilities) {
    Spanlet::Config& bridge = *Spanlet::global()->config();
    const int level = bridge.hardwareInfo.featureLevel;
    struct Case {
        int model, featureLevel;
        uint32_t flag, expected;
    } cases[] = {{Style::kNoFaces, 30, 0, 1},
                 {Style::kUnlitFaces, 30, 1, 0},
                 {Style::kMaterialFaces, 30, 1, 0},
                 {Style::kLitFaces, 30, 1, 0},
                 {Style::kStripedFaces, 29, 1, 0},
                 {Style::kStripedFaces, 30, 1, 3},
                 {9, 30, 0, 1}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.model);
        bridge.hardwareInfo.featureLevel = c.featureLevel;
        ZxGiVisualStyle host;
        host.setTrait(Style::kFaces, c.model);
        GsVisualStyleProps props;
        props.setFromVisualStyle(host);
        EXPECT_EQ(props.misc().flags & GsVisualStyleProps::kFacesShown, c.flag);
        EXPECT_EQ(props.misc().prop0Model, c.expected);
    }
    bridge.hardwareInfo.featureLevel = level;
}

TEST(VisualStyleConversion, propertiesComeBackAsTheyWere) {
    ZxGiVisualStyle host;
    host.setTrait(Style::kFaces, Style::kUnlitFaces);
    host.setTrait(Style::kFaceColors, Style::kOneColor);
    host.setTrait(Style::kFaceColor, ZxCmColor(10, 20, 30));
    host.setTrait(Style::kFaceModifiers, Style::kOwnHighlight);
    host.setTrait(Style::kHighlight, 30.0);
    host.setTrait(Style::kEdges, Style::kFacetEdges);
    host.setTrait(Style::kEdgeModifiers, Style::kJitters | Style::kOwnEdgeColor);
    host.setTrait(Style::kEdgeColor, ZxCmColor(1, 2, 3));
    host.setTrait(Style::kEdgeJitter, 3);
    host.setTrait(Style::kSilhouetteColor, ZxCmColor(4, 5, 6));
    host.setTrait(Style::kHiddenEdgePattern, Style::kSparseDots);
    host.setTrait(Style::kColorStrength, 0.0);
    GsVisualStyleProps props;
    props.setFromVisualStyle(host);
    EXPECT_FLOAT_EQ(props.misc().prop5Level, 0.71f);
    EXPECT_EQ(props.misc().prop26Value, 1.0);
    EXPECT_EQ(props.misc().prop11Pattern, 16u);

    const ZxGiVisualStyle back = props.toZxGiVisualStyle();
    for (int property :
         {Style::kFaces, Style::kFaceColors, Style::kEdges, Style::kHiddenEdgePattern, Style::kEdgeJitter})
        EXPECT_EQ(back.trait(property).asInt(), host.trait(property).asInt()) << property;
    for (int property : {Style::kFaceColor, Style::kEdgeColor, Style::kSilhouetteColor})
        EXPECT_EQ(back.trait(property).asColor().blue(), host.trait(property).asColor().blue()) << property;
    EXPECT_NEAR(back.trait(Style::kHighlight).asDouble(), 30.0, 1e-4);
    EXPECT_EQ(back.operation(Style::kEdgeColor), Style::kBitsOn);
}

TEST(VisualStyleConversion, effectsNeedACapableDevice) {
    Spanlet::Config& bridge = *Spanlet::global()->config();
    const int level = bridge.hardwareInfo.featureLevel;
    ZxGiVisualStyle host;
    host.setTrait(Style::kSketches, true);
    host.setTrait(Style::kSketchPattern, Style::kHalftone);
    for (int featureLevel : {29, 30}) {
        bridge.hardwareInfo.featureLevel = featureLevel;
        GsVisualStyleEx ex;
        ex.setFromVisualStyle(host);
        EXPECT_EQ(ex.scene().effectFlags,
                  featureLevel == 30 ? GsVisualStyleEx::kSketch | GsVisualStyleEx::kAnyEffect : 0u);
        EXPECT_EQ(ex.globalEffect().prop40Value, featureLevel == 30 ? 2 : 0);
    }
    bridge.hardwareInfo.featureLevel = level;
}
