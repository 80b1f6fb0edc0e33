/*
 * Checks how drawing attribute drawables changes the traits of a view, and how the bundle that
 * holds them tracks those changes. Some values carry their own stamps, while groups such as the
 * common attributes have a stamp for the whole, which is to move only when contents differ. A
 * typical test sets values in the bundle, draws an attribute on the view and reads the bundle
 * back. State builds up within a test, so the order of draws matters.
 */
#include "DrawableFixture.h"

#include "drawables/attributes/GsAttributeCache.h"
#include "drawables/attributes/GsPartialVisualStyle.h"
#include "drawables/attributes/GsPlotStyles.h"
#include "drawables/attributes/GsTransforms.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGiLineAttrUtils.h"
#include "host/ZxGiVariant.h"

namespace {

using Common = GsAttributeBundle::CommonAttributes;
using AttributeState = ViewTest;

TEST_F(AttributeState, copiesShareUntilWritten) {
    GsAttributeBundle first;
    first.editCommon().thickness.value = 1.0;
    GsAttributeBundle second = first;
    EXPECT_TRUE(second.sharesCommon(first));
    const uint64_t stamp = first.commonStamp();
    // Three writes in turn: 1.0 with stamp 0 changes nothing and keeps the sharing; 1.0 with stamp
    // 4 still answers false but records the stamp; 2.0 answers true, and second goes on with its
    // own copy while first keeps 1.0.
    EXPECT_FALSE(second.setCommon(&Common::thickness, 1.0, 0));
    EXPECT_TRUE(second.sharesCommon(first));
    EXPECT_FALSE(second.setCommon(&Common::thickness, 1.0, 4));
    EXPECT_EQ(second.common().thickness.stamp, 4u) << "the same, but set anew";
    EXPECT_TRUE(second.setCommon(&Common::thickness, 2.0, 5));
    EXPECT_EQ(first.common().thickness.value, 1.0);
    EXPECT_EQ(first.commonStamp(), stamp);
    EXPECT_GT(second.commonStamp(), stamp);

    // Equal contents keep the stamp, other ones renew it.
    GsAttributeBundle third;
    third.editCommon().thickness.value = 1.0;
    const uint64_t own = third.commonStamp();
    third.assign(first);
    EXPECT_EQ(third.commonStamp(), own);
    third.assign(second);
    EXPECT_GT(third.commonStamp(), own);
}

TEST_F(AttributeState, resolvesColorsByBlockAndLayer) {
    // By block leads to by layer, and by layer leads to index 3. The result carries 50, the
    // by-block stamp, which is also the larger of the two.
    traits().bundle().setCommon(&Common::byBlockColor, GsColorValue::byLayer(), 50);
    traits().bundle().setCommon(&Common::byLayerColor, GsColorValue::indexed(3), 40);
    GsAttributeCache::get().colorByBlock->draw(view);
    EXPECT_EQ(common().color.value, GsColorValue::indexed(3));
    EXPECT_EQ(common().color.stamp, 50u);

    GsAttributeCache::get().indexColorAttribute(7)->draw(view);
    EXPECT_EQ(common().color.value.kind, GsColorValue::kTrueColor);
    const uint64_t stamp = traits().bundle().commonStamp();
    GsAttributeCache::get().indexColorAttribute(7)->draw(view);
    GsAttributeCache::get().colorNone->draw(view);
    EXPECT_EQ(traits().bundle().commonStamp(), stamp);
}

TEST_F(AttributeState, popBringsEverythingBack) {
    // The rendition has to exist before the push, as the pop restores its value pair along with
    // the traits.
    view.walk().renditions.emplace_back();
    GsRendition& rendition = view.walk().renditions.back();
    const GsRendition::ValuePair before = rendition.misc().valuePairA;
    pushTraitsState(view);
    const uint32_t version = rendition.misc().version;
    GsPtr<GsDrawable>(new GsThickness(3.0))->draw(view);
    rendition.setValuePairA({1, 2});
    popTraitsState(view);
    EXPECT_EQ(common().thickness.value, 0.0);
    EXPECT_EQ(rendition.misc().valuePairA, before);
    // The old pair is back, yet the version has moved on, so a reader that compares versions
    // notices the return.
    EXPECT_GT(rendition.misc().version, version);

    popTraitsState(view); // the bottom record stays
    EXPECT_EQ(traits().records().size(), 1u);
}

TEST_F(AttributeState, contentByBlockFollowsWhatIsSet) {
    traits().bundle().setCommon(&Common::color, GsColorValue::indexed(4), 9);
    traits().bundle().setCommon(&Common::dimming, 5);
    // The current colour becomes the by-block colour together with its stamp 9, and dimming 5
    // turns into 7. A second call finds this done and leaves the three stamps alone.
    traits().applyTraitsState();
    EXPECT_EQ(common().byBlockColor.value, GsColorValue::indexed(4));
    EXPECT_EQ(common().byBlockColor.stamp, 9u);
    EXPECT_EQ(common().dimming, 7u);
    const uint64_t stamps[] = {traits().bundle().commonStamp(), traits().bundle().uncommonStamp(),
                               traits().bundle().byBlockStamp()};
    traits().applyTraitsState();
    EXPECT_EQ(traits().bundle().commonStamp(), stamps[0]);
    EXPECT_EQ(traits().bundle().uncommonStamp(), stamps[1]);
    EXPECT_EQ(traits().bundle().byBlockStamp(), stamps[2]);
}

TEST_F(AttributeState, lineWeightsCountOnlyWhereShown) {
    const GsPtr<GsDrawable> weight = new GsLineWeight(30);
    // The same attribute gives 0, 30 and 0 in turn: what counts is the display setting and the
    // draw flags at the moment it is drawn.
    weight->draw(view);
    EXPECT_EQ(common().lineWeight.value.weight, 0);
    view.deviceSettings().lineWeightDisplay.set(true);
    weight->draw(view);
    EXPECT_EQ(common().lineWeight.value.weight, 30);
    GsPtr<GsDrawable>(new GsDrawFlagsAttribute(GsDrawFlagsAttribute::kNoLineWeight))->draw(view);
    weight->draw(view);
    EXPECT_EQ(common().lineWeight.value.weight, 0);
}

TEST_F(AttributeState, plotStylesKeepTheWeightThatIsSet) {
    GsLineAttributes lines;
    for (int step = 1; step <= 24; ++step) {
        lines.setLineWeight(zxgiIndexToLineWeight(step));
        EXPECT_EQ(lines.lineWeight(), zxgiIndexToLineWeight(step));
    }
    // Words 13 and 14 both give 50, so a weight does not tell its word; the loop above therefore
    // compares weights, not words.
    for (const auto& [word, weight] : {std::pair(0u, 0), {12u, 40}, {13u, 50}, {14u, 50}, {27u, 211}, {28u, 0}})
        EXPECT_EQ(GsLineAttributes(word).lineWeight(), weight);
}

TEST_F(AttributeState, layerFlagsHide) {
    struct Case {
        uint32_t before;
        uint8_t flags;
        uint32_t after;
    };
    // Flags 2 turn 3 into 0x10 and flags 0 turn that back into 3; 4 becomes 7 without flags but
    // stays with flags 4.
    for (const Case& test : {Case{3, 0, 3}, Case{3, 2, 0x10}, Case{4, 0, 7}, Case{4, 4, 4}, Case{0x10, 0, 3}}) {
        traits().bundle().setCommon(&Common::layerState, test.before, 0);
        GsPtr<GsDrawable>(new GsLayerFlagsAttribute(test.flags))->draw(view);
        EXPECT_EQ(common().layerState.value, test.after) << test.before << ' ' << int(test.flags);
    }
}

TEST_F(AttributeState, visualStylesChangeInPart) {
    const auto& style = [&]() -> const GsVisualStyleProps& {
        return traits().bundle().uncommon().attributeStyle.value;
    };
    const GsPtr<GsVisualStyleAttribute> attribute = new GsVisualStyleAttribute();
    EXPECT_TRUE(attribute->setProperty(7, 1, ZxGiVariant(2)));
    EXPECT_TRUE(attribute->setProperty(14, 3, ZxGiVariant(0x102)));
    EXPECT_FALSE(attribute->setProperty(7, 1, ZxGiVariant(2.0)));
    attribute->draw(view);
    EXPECT_EQ(style().misc().flags, GsVisualStyleProps::kFacetEdges);
    EXPECT_EQ(style().misc().facetEdgeStyle, GsVisualStyleProps::kJitter | GsVisualStyleProps::kWiggle);
    const uint64_t stamp = style().stamp();
    attribute->draw(view);
    EXPECT_EQ(style().stamp(), stamp);

    // Two empty ones do not count as equal. Once both hold a value for the same property, 0.5 and
    // 0.5 + 1e-12 do; the later 0.5 has replaced 0.9.
    const GsPtr<GsPartialVisualStyle> half = new GsPartialVisualStyle(), same = new GsPartialVisualStyle();
    EXPECT_FALSE(half->isEqual(same.get()));
    half->setDoubleProperty(0.9);
    half->setDoubleProperty(0.5);
    same->setProperty(GsPartialVisualStyle::kProp26Value, 0.5 + 1e-12);
    EXPECT_TRUE(half->isEqual(same.get()));
    // The function joins the own value with the one in force at the draw: 2 times 5 gives the 10
    // expected below, while the flags, which half does not set, stay.
    half->setProperty(GsPartialVisualStyle::kProp18Value, uint16_t(2), [](const auto& own, const auto& current) {
        return GsPartialVisualStyle::Value(uint16_t(std::get<uint16_t>(own) * std::get<uint16_t>(current)));
    });
    half->draw(view);
    EXPECT_EQ(style().misc().prop26Value, 0.5);
    EXPECT_EQ(style().misc().prop18Value, 10);
    EXPECT_EQ(style().misc().flags, GsVisualStyleProps::kFacetEdges);
}

TEST_F(AttributeState, transformsNestAndComeBack) {
    const size_t depth = view.transforms().depth();
    const KV_Matrix before = view.transforms().top();
    const GsPtr<GsPushTransform> outer = new GsPushTransform(ZxGeMatrix3d::scaling(2, 2, 2));
    const GsPtr<GsPushTransform> inner = new GsPushTransform(ZxGeMatrix3d::translation({3, 0, 0}));
    outer->draw(view);
    inner->draw(view);
    // The bundle holds the innermost push's own matrix; the product with the outer one comes from
    // the view's stack, here 2 * 3 = 6.
    EXPECT_EQ(traits().bundle().lessCommon().transform, inner->matrix());
    // A point is moved first and scaled then.
    EXPECT_EQ(view.transforms().currentMatrix(view.parameters())(0, 3), 6.0);
    GsAttributeCache::get().popTransform->draw(view);
    EXPECT_EQ(traits().bundle().lessCommon().transform, outer->matrix());
    GsAttributeCache::get().popTransform->draw(view);
    EXPECT_EQ(view.transforms().depth(), depth);
    EXPECT_EQ(view.transforms().top(), before);
    EXPECT_FALSE(traits().bundle().lessCommon().transform);
}

} // namespace
