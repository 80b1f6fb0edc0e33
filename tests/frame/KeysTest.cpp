/*
 * Checks two kinds of keys: interned strings made from a name and binary data, which are equal
 * when their pointers are, and bucket keys that decide which nodes may be drawn together.
 */
#include "common/GsNames.h"
#include "frame/fragments/FragmentParameters.h"
#include "worlds/GsBucketKey.h"
#include "worlds/GsRecordKey.h"

#include "render/objects/UString.h"
#include "render/scene/GeometryNode.h"

#include <gtest/gtest.h>

using namespace VYR::Objects;

TEST(RecordKey, equalsOnlyForEqualNamesAndRecords) {
    const UString* name = Intern(L"a record");
    const auto key = [name](std::vector<uint16_t> units) {
        // The length is in bytes, two for each unit.
        return internBinaryKey(name, units.data(), units.size() * 2);
    };
    EXPECT_EQ(key({1, 2, 3}), key({1, 2, 3}));
    // Units that are escaped neither collide nor swallow what follows.
    std::set<const UString*> keys;
    // Five values in each place give 25 pairs. If one unit swallowed or altered its neighbour, two
    // pairs would share a key and the set would be smaller.
    for (uint16_t a : {0, 1, 16, 17, 18})
        for (uint16_t b : {0, 1, 16, 17, 18})
            keys.insert(key({a, b}));
    EXPECT_EQ(keys.size(), 25u);
    // The bytes are those of the unit 1 in little-endian order, so the name alone makes the
    // difference.
    EXPECT_NE(key({1}), internBinaryKey(Intern(L"another"), "\1\0", 2));
    // An odd last byte counts as a unit whose upper byte is zero.
    EXPECT_EQ(internBinaryKey(name, "\5", 1), internBinaryKey(name, "\5\0", 2));
    EXPECT_NE(key(std::vector<uint16_t>(500, 16)), key(std::vector<uint16_t>(500, 17)));
}

TEST(BucketKey, tellsApartWhatIsDrawnDifferently) {
    using VYR::Graphics::GeometryNode;
    AutoPtr<GeometryNode> plain = new GeometryNode, black = new GeometryNode, specific = new GeometryNode;
    black->SetVoidAttachment(GsName::kObjectColor, 0);
    specific->SetVoidAttachment(GsName::kSpecificColor, 5);
    AutoPtr<GsBucketKey> keys[] = {new GsBucketKey(plain, nullptr), new GsBucketKey(black, nullptr),
                                   new GsBucketKey(specific, nullptr)};
    EXPECT_FALSE(keys[0]->MatchKey(keys[1].Get())); // colour 0 is a colour
    // A specific colour keeps nodes in one bucket: the keys match and, as matching keys must, hash
    // alike. The key still records the colour.
    EXPECT_TRUE(keys[0]->MatchKey(keys[2].Get()));
    EXPECT_EQ(keys[0]->HashCode(), keys[2]->HashCode());
    EXPECT_EQ(keys[2]->specificColor, 5u);
    EXPECT_FALSE(keys[0]->MatchKey(nullptr));
    AutoPtr<VYR::Graphics::BaseBucketKey> base = new VYR::Graphics::BaseBucketKey;
    EXPECT_FALSE(keys[0]->MatchKey(base.Get()));
}
