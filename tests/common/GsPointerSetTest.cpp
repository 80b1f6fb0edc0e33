/*
 * Takes GsPointerSet through insertion, copying, erasing during a walk and emptying, and compares
 * it with a plain vector after the main steps. Sizes, starting form and key patterns are combined.
 */
#include "common/GsPointerSet.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace {

std::vector<uint64_t> keysOf(const GsPointerSet& set) { return {set.begin(), set.end()}; }

/// Keys that all choose the same branch at the root of the trie.
std::vector<uint64_t> collidingKeys(size_t count) {
    std::vector<uint64_t> keys;
    for (uint64_t key = 1; keys.size() < count; ++key) {
        constexpr uint64_t basis = 0xcbf29ce484222325, prime = 0x100000001b3;
        // Repeats the hash of the trie, two rounds of FNV-1a style mixing, and keeps about one
        // number in 31. If the trie hashed otherwise, these keys would no longer collide.
        if ((((key ^ basis) * prime) ^ basis) * prime % 31 == 0)
            keys.push_back(key);
    }
    return keys;
}

TEST(PointerSet, BehavesLikeAnOrderedListInEveryForm) {
    std::vector<uint64_t> ids(3000);
    for (size_t i = 0; i < ids.size(); ++i)
        ids[i] = 0x1000 + i * 16;
    for (const std::vector<uint64_t>& source : {ids, collidingKeys(500)})
        for (size_t count : {0, 1, 2, 5, 16, 17, 300, 3000})
            for (bool startAsTrie : {false, true}) {
                // There are just 500 colliding keys, so a count of 3000 uses those 500.
                std::vector<uint64_t> keys(source.begin(), source.begin() + std::min(count, source.size()));
                GsPointerSet set;
                if (startAsTrie)
                    set.convertToTrie();
                for (uint64_t key : keys)
                    ASSERT_TRUE(set.insert(key));
                for (uint64_t key : keys)
                    ASSERT_FALSE(set.insert(key));
                ASSERT_EQ(set.size(), keys.size());
                ASSERT_EQ(keysOf(set), keys);
                ASSERT_FALSE(set.contains(uint64_t{7}) && !std::ranges::count(keys, 7u));

                // Taken before anything is erased; its size is checked at the end to show that it
                // shares no changes.
                const GsPointerSet copy = set;
                // Every third key goes during a walk; the others keep their order.
                size_t i = 0;
                // Erasing returns the next position, since the old one can't be advanced any more.
                // i counts erased keys too, as the vector's count below does.
                for (auto position = set.begin(); position != set.end(); ++i)
                    position = i % 3 == 0 ? set.erase(position) : std::next(position);
                i = 0;
                std::erase_if(keys, [&](uint64_t) { return i++ % 3 == 0; });
                ASSERT_EQ(keysOf(set), keys);
                for (uint64_t key : keys)
                    ASSERT_TRUE(set.erase(key));
                ASSERT_TRUE(set.empty());
                ASSERT_EQ(set.begin(), set.end());
                // An emptied set must still accept keys.
                ASSERT_TRUE(set.insert(uint64_t{7}));
                ASSERT_EQ(copy.size(), std::min(count, source.size()));
            }
}

} // namespace
