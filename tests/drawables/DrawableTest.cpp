/*
 * Tests drawables as plain values: finding them in a list by type or family, growing and moving
 * bounds, and comparing attributes. The attribute cache is shared by the whole process, so its
 * tests compare the pointers it hands out, while the comparison test makes its own objects.
 */
#include "DrawableFixture.h"

#include "common/GsMatrixHelpers.h"
#include "common/MatrixStack.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "host/ZxGeMatrix3d.h"

namespace {

TEST(Drawable, isFoundByKindOrFamily) {
    GsAttributeCache& cache = GsAttributeCache::get();
    const GsPtr<GsDrawable> line = new BoxGeometry(), weight = cache.lineWeightAttribute(7);
    // The null entry is part of the test: the searches below have to step over it.
    const GsDrawableList list = {cache.white, nullptr, line, weight};
    EXPECT_EQ(findDrawableOfType(list, GsDrawableType::Geometry), line.get());
    EXPECT_EQ(findDrawableOfType(list, GsDrawableType::Attribute), cache.white.get());
    EXPECT_EQ(findDrawableOfType(list, GsDrawableType::LineWeight), weight.get());
    EXPECT_EQ(findDrawableOfType(list, GsDrawableType::Point), nullptr);
    GsDrawableList found;
    collectDrawablesOfType(list, GsDrawableType::Attribute, found);
    EXPECT_EQ(found, (GsDrawableList{cache.white, weight}));
}

TEST(Bounds, growAndMove) {
    GsBounds bounds;
    // Adding empty bounds must change nothing, neither in an empty box nor, further down, in one
    // that holds a point.
    bounds.add(GsBounds());
    EXPECT_TRUE(bounds.isEmpty());
    bounds.add(0, 0, 0);
    bounds.add(GsBounds());
    bounds.add(1, 1, 1);
    EXPECT_EQ(bounds, box(0, 1));
    const KV_Matrix none, identity = KV_Matrix::allocate(1);
    bounds.transformBy(&none);
    bounds.transformBy(&identity);
    EXPECT_EQ(bounds, box(0, 1));
    // A quarter turn about z takes (x, y) to (-y, x), so x runs from -1 to 0 afterwards. The
    // cosine of the rounded angle isn't exactly zero, hence the tolerance.
    const KV_Matrix quarter = toKvMatrix(ZxGeMatrix3d().setToRotation(std::acos(-1.0) / 2, {0, 0, 1}));
    bounds.transformBy(&quarter);
    EXPECT_NEAR(bounds.min[0], -1, 1e-12);
    EXPECT_NEAR(bounds.max[0], 0, 1e-12);
}

TEST(AttributeCache, sharesCommonAttributes) {
    GsAttributeCache& cache = GsAttributeCache::get();
    EXPECT_EQ(cache.colorAttribute(GsColorValue::indexed(255)), cache.indexColorAttribute(255));
    EXPECT_FALSE(cache.indexColorAttribute(0) || cache.indexColorAttribute(256));
    // A difference of 5e-7 still shares the attribute, one of 1e-5 does not, so the cache's
    // tolerance lies between them.
    EXPECT_EQ(cache.linetypeScaleAttribute(1.0000005), cache.linetypeScaleAttribute(1.0));
    EXPECT_FALSE(cache.linetypeScaleAttribute(1.00001) == cache.linetypeScaleAttribute(1.0));
    EXPECT_EQ(cache.transparencyAttribute({0x020000FF}), cache.transparencyAttribute({0x020000FF}));
    EXPECT_EQ(cache.transparencyAttribute({0x020000FE})->value().alpha(), 254);
    EXPECT_EQ(cache.trueColorAttribute(0xFFFFFFFF), cache.white);

    const GsPtr<GsColorAttribute> blue = cache.trueColorAttribute(0xFF0000F0);
    EXPECT_EQ(blue->value(), GsColorValue::trueColor(0, 0, 0xF0));
    EXPECT_EQ(cache.trueColorAttribute(0xFF0000F0), blue);
    const GsPtr<GsColorAttribute> neighbour = cache.trueColorAttribute(0xFF0000F1);
    EXPECT_EQ(neighbour->value(), GsColorValue::trueColor(0, 0, 0xF1));
    // Read again after the neighbour was fetched: a cached object that is already in use must not
    // take on another colour.
    EXPECT_EQ(blue->value(), GsColorValue::trueColor(0, 0, 0xF0));

    // The two lists differ in their top bytes alone, which the palette key ignores; the number of
    // colours does count.
    const uint32_t colors[] = {0x11223344, 0x55667788}, sameColors[] = {0x00223344, 0x00667788};
    EXPECT_EQ(cache.colorPalette(colors, 2), cache.colorPalette(sameColors, 2));
    EXPECT_FALSE(cache.colorPalette(colors, 1) == cache.colorPalette(colors, 2));
}

TEST(Attribute, comparesByValue) {
    // Doubles just above 1 are about 2.2e-16 apart, so 1.0 + 1e-16 rounds back to 1.0 and both
    // objects hold the same value.
    const GsPtr<GsDrawable> thin = new GsThickness(1.0), same = new GsThickness(1.0 + 1e-16),
                            thick = new GsThickness(2.0), scale = new GsLinetypeScale(1.0);
    EXPECT_TRUE(thin->isEqual(same.get()));
    EXPECT_FALSE(thin->isEqual(thick.get()) || thin->isEqual(scale.get()) || thin->isEqual(nullptr));
    EXPECT_EQ(thin->className(), "GsThickness");
    EXPECT_EQ(GsPtr<GsDrawable>(new GsLightSwitch(true))->className(), "GsAttribute");
}

} // namespace
