/*
 * Checks that copies share one value until a write separates them, with a stamp that grows on
 * writing, and that colors compare by the parts their kind uses.
 */
#include "common/GsCopyOnWrite.h"
#include "common/GsColorValue.h"

#include <gtest/gtest.h>

TEST(GsCopyOnWrite, copiesShareUntilOneWrites) {
    GsCopyOnWrite<int> first, second;
    EXPECT_TRUE(first.sharesWith(second));
    first.edit() = 5;
    EXPECT_EQ(*second, 0);
    EXPECT_GT(first.stamp(), 0u);

    GsCopyOnWrite<int> third = first;
    // Kept to show below that a sole owner is written in place.
    const int* place = &*first;
    third.edit() = 5;
    EXPECT_FALSE(third.sharesWith(first));
    EXPECT_EQ(third, first);
    EXPECT_GT(third.stamp(), first.stamp());
    first.edit() = 6; // nobody shares it any more
    EXPECT_EQ(place, &*first);
    EXPECT_EQ(*third, 5);
}

TEST(GsColorValue, comparesWhatItsKindUses) {
    EXPECT_EQ((GsColorValue{GsColorValue::kByLayer, 1}), GsColorValue::byLayer());
    // The bits above the index don't count.
    EXPECT_EQ((GsColorValue{GsColorValue::kIndexed, 0x10007}), GsColorValue::indexed(7));
    EXPECT_FALSE(GsColorValue::trueColor(1, 2, 3) == GsColorValue::trueColor(1, 2, 3, 0));
    EXPECT_FALSE(GsColorValue::none() == GsColorValue::byBlock());
}
