/*
 * Drives three caches that share 100 nodes through 5000 random additions and removals, and
 * compares each step with a plain vector that keeps the expected order. Membership, the answer of
 * remove and the listed order must agree throughout. In the end no cache may have left a reference
 * behind.
 */
#include "model/GsCache.h"

#include "host/ZxDbDrawn.h"
#include "host/ZxDbEntity.h"
#include "model/GsStdGenericNode.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

/// Nodes that several models show come, go and stand in the order of arrival in each.
TEST(GsCacheTest, KeepsTheOrderOfArrival) {
    // Declared before the nodes, so the entities outlive the nodes made for them.
    std::vector<ZxDbDrawn<ZxDbEntity>> entities(100);
    std::vector<GsPtr<GsNode>> nodes;
    for (auto& entity : entities)
        nodes.emplace_back(GsStdGenericNode::create(entity));
    {
        // The caches end with this block, before the references are counted: what remains is the
        // one that the vector of nodes holds.
        GsCache caches[3];
        std::vector<GsNode*> expected[3];
        // The fixed seed repeats the same steps in each run.
        std::mt19937 random(5);
        for (int step = 0; step < 5000; ++step) {
            const size_t i = random() % 3;
            GsNode* node = nodes[random() % nodes.size()].get();
            const auto place = std::ranges::find(expected[i], node);
            const bool isThere = place != expected[i].end();
            ASSERT_EQ(caches[i].contains(*node), isThere);
            // Now many, now few.
            if (random() % 4 < (step / 1000 % 2 ? 1u : 3u)) {
                caches[i].add(*node);
                if (!isThere)
                    expected[i].push_back(node);
            } else {
                EXPECT_EQ(caches[i].remove(*node), isThere);
                if (isThere)
                    expected[i].erase(place);
            }
            std::vector<GsNode*> found;
            caches[i].getNodeRefs(found);
            ASSERT_EQ(found, expected[i]);
        }
    }
    for (const auto& node : nodes)
        EXPECT_EQ(node->refCount(), 1u);
}
