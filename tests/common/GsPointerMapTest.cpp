/*
 * Applies the same random changes to GsPointerMap and to a standard map, then asks both for all
 * keys. The fixed seed repeats the same steps for each stride.
 */
#include "common/GsPointerMap.h"

#include <gtest/gtest.h>

#include <random>
#include <unordered_map>

/// Whatever lies side by side or at round addresses comes, goes and is found as in a common map.
TEST(GsPointerMapTest, AnswersLikeACommonMap) {
    for (const uintptr_t stride : {uintptr_t(64), uintptr_t(360), uintptr_t(4096), uintptr_t(1) << 20}) {
        GsPointerMap<char, int> map;
        std::unordered_map<const char*, int*> expected;
        std::mt19937 random(3);
        std::vector<int> values(8);
        // The largest offset, 699 times 1 << 20, stays below bit 32, so the keys are distinct.
        // They are never dereferenced.
        const auto keyAt = [&](size_t i) { return reinterpret_cast<const char*>(uintptr_t(1) << 32 | i * stride); };
        for (int step = 0; step < 20000; ++step) {
            const char* key = keyAt(random() % 700);
            // Two steps in five erase, often a key that isn't there.
            if (random() % 5 < 2) {
                map.erase(key);
                expected.erase(key);
            } else {
                int* value = &values[random() % values.size()];
                map.set(key, value);
                expected[key] = value;
            }
        }
        EXPECT_EQ(map.size(), expected.size());
        for (size_t i = 0; i < 700; ++i) {
            const auto found = expected.find(keyAt(i));
            // A key that isn't there answers null.
            ASSERT_EQ(map.find(keyAt(i)), found == expected.end() ? nullptr : found->second) << stride << ' ' << i;
        }
    }
}
