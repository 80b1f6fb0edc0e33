/*
 * Checks that results pushed by one thread reach another in the order of pushing, and that pop
 * gives up after its time limit but waits when it has none.
 */
#include "frame/GsTsSelectionDeque.h"

#include <gtest/gtest.h>

#include <thread>

TEST(GsTsSelectionDeque, HandsOverInOrderAndOnlyWaitsAsLongAsAllowed) {
    GsTsSelectionDeque deque;
    EXPECT_EQ(deque.pop(std::chrono::milliseconds(1)).state, GsSelectionResult::kNothing);
    std::thread producer([&] {
        for (uint32_t i = 0; i < 2000; ++i) {
            GsSelectionResult hit{nullptr, new VYR::Devices::IIntersection(nullptr), GsSelectionResult::kHit};
            hit.intersection->Index(i);
            deque.push(hit);
        }
        // The finished mark is held back until the consumer calls stop(), which must therefore
        // come before join(), or the join would never return.
        while (!deque.isStopped())
            std::this_thread::yield();
        deque.push({nullptr, nullptr, GsSelectionResult::kFinished});
    });
    for (uint32_t i = 0; i < 2000; ++i) {
        const GsSelectionResult hit = deque.pop(std::nullopt);
        ASSERT_EQ(hit.state, GsSelectionResult::kHit);
        ASSERT_EQ(hit.intersection->Index(), i);
    }
    deque.stop();
    EXPECT_EQ(deque.pop(std::nullopt).state, GsSelectionResult::kFinished);
    producer.join();
}
