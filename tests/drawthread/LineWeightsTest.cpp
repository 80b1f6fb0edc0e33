/*
 * Checks how a line weight index becomes a whole number of pixels, first directly and then through
 * resolvers, which answer 0 until the weights are displayed.
 */
#include "frame/agents/GsLineWeightResolver.h"
#include "render/objects/AutoPtr.h"

#include <gtest/gtest.h>

TEST(GsLineWeights, pixelsFollowTheDeviceSize) {
    GsLineWeights weights;
    weights.pixelWidths[3] = 2.6f;
    weights.devicePixels = 1'000'000;
    EXPECT_EQ(weights.toPixels(3), 3u);
    // The width follows the ratio of the areas, not of the sides: 2.6 * 1'000'000 / 2'000'000 =
    // 1.3 rounds to 1, while the square root of the ratio would give 1.84 and so 2.
    weights.referenceArea = 2'000'000;
    EXPECT_EQ(weights.toPixels(3), 1u);
    EXPECT_EQ(weights.toPixels(-1), 0u);
    EXPECT_EQ(weights.toPixels(24), 0u);
}

TEST(GsLineWeightResolver, answersOnlyWhenWeightsAreShown) {
    GsLineWeights weights;
    weights.pixelWidths = {1, 2, 3, 4};
    const VYR::Objects::AutoPtr<GsLineWeightResolver> shared(GsDefaultLineWeightResolver::instance());
    const VYR::Objects::AutoPtr<GsLineWeightResolver> third(new GsNonDefaultLineWeightResolver(2));
    EXPECT_EQ(third->resolve(&weights), 0u);
    weights.display = true;
    EXPECT_EQ(third->resolve(&weights), 3u);
    EXPECT_EQ(third->resolve(nullptr), 0u);
    EXPECT_EQ(shared->resolve(&weights), 0u);
    weights.defaultIndex = 1;
    EXPECT_EQ(shared->resolve(&weights), 2u);
    EXPECT_EQ(shared.Get(), GsDefaultLineWeightResolver::instance());
    EXPECT_TRUE(third->GetInterface(GsLineWeightResolver::InterfaceID));
    // The interface query above has left no extra reference behind.
    EXPECT_EQ(third->CurObjectCount(), 1);
}
