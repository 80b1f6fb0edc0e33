/*
 * Picks nodes by region from a view's selection world and compares what comes back, once with the
 * drawing work inline and once on a thread. A pick posts its request and then drains the result
 * queue until something other than a single hit arrives, so the same code serves both modes.
 * Regions count y from above, while nodes are placed with y from below. The last test leaves the
 * drawing thread's queue aside and drives a selection world directly.
 */
#include "DrawFixture.h"

#include "frame/GsSelectionRendererData.h"
#include "frame/GsTsSelectionDeque.h"
#include "host/ZxQorSelectionRequest.h"
#include "worlds/GsSelectionWorld.h"

#include <ctime>
#include <gtest/gtest.h>

namespace {

using VYR::Graphics::ARenderNode;
using Data = GsSelectionRendererData;

class Pick : public testing::TestWithParam<bool> {
protected:
    Pick() : draw(GetParam()) {}

    /// Corners with y from above, like the window's.
    std::vector<ARenderNode*> pick(Data::RegionKind kind, std::array<double, 4> leftRightTopBottom, bool single = false,
                                   std::vector<ZxGePoint3d> points = {}) {
        ZxQorSelectionRequest request;
        request.singleHit = single;
        Data data;
        data.regionKind = kind;
        data.rect = leftRightTopBottom;
        data.points = std::move(points);
        GsTsSelectionDeque results;
        // The request, the data and the queue live on this stack frame, so the function must not
        // return before the closing result has been popped.
        const auto posted = draw.thread().select(draw.view, request, data, results);
        std::vector<ARenderNode*> nodes;
        for (;;) {
            const GsSelectionResult result = results.pop(std::nullopt);
            if (result.state == GsSelectionResult::kHit) {
                nodes.push_back(result.node.Get());
                continue;
            }
            // Nodes may come one by one or as a list with the closing result; other closing states
            // add nothing here.
            for (int i = 0; result.state == GsSelectionResult::kFinishedWithList && i < results.intersections.Count();
                 ++i)
                nodes.push_back(results.intersections.Item(i)->HitNode());
            nodes.erase(std::unique(nodes.begin(), nodes.end()), nodes.end()); // each triangle is a hit
            return nodes;
        }
    }

    DrawFixture draw;
};
INSTANTIATE_TEST_SUITE_P(InlineAndThreaded, Pick, testing::Bool());

TEST_P(Pick, FindsWhatTheRegionTouchesOrHolds) {
    // In a window 64 high, low covers 48 to 56 from above and high covers 16 to 24.
    const auto low = draw.rectangle({8, 8, 0}, 8, 8, 0), high = draw.rectangle({8, 40, 0}, 8, 8, 0);
    EXPECT_TRUE(pick(Data::kRectangleTouching, {0, 63, 0, 63}).empty()); // an empty world answers, too
    draw.add(low, GsWorldType::Selection);
    draw.add(high, GsWorldType::Selection);
    using Nodes = std::vector<ARenderNode*>;
    EXPECT_EQ(pick(Data::kRectangleTouching, {10, 12, 50, 52}), Nodes{low.Get()});
    EXPECT_EQ(pick(Data::kRectangleTouching, {10, 12, 18, 20}), Nodes{high.Get()});
    EXPECT_TRUE(pick(Data::kRectangleTouching, {30, 40, 0, 63}).empty());
    EXPECT_TRUE(pick(Data::kRectangleInside, {10, 12, 50, 52}).empty());
    EXPECT_EQ(pick(Data::kRectangleInside, {4, 20, 40, 60}), Nodes{low.Get()});
    EXPECT_EQ(pick(Data::kRectangleInside, {1, 62, 1, 62}, true).size(), 2u);
    // The outline ends where it began. Its slanted side is at y = 41.8 where x = 16, so low's
    // corner (16, 48) lies inside, while high ends at y = 24 and stays outside.
    const std::vector<ZxGePoint3d> triangle{{2, 62, 0}, {40, 62, 0}, {2, 30, 0}, {2, 62, 0}};
    EXPECT_EQ(pick(Data::kPolygonInside, {}, false, triangle), Nodes{low.Get()});
    // The line crosses high at y = 20 and stops at y = 40, short of low, which begins at 48.
    EXPECT_EQ(pick(Data::kFence, {}, false, {{0, 20, 0}, {12, 20, 0}, {12, 40, 0}}), Nodes{high.Get()});
}

TEST_P(Pick, TellsTheNearestFirst) {
    // The order of adding is neither of the two orders by depth, so an answer that isn't sorted
    // can't pass by chance.
    const auto below = draw.rectangle({0, 0, -5}, 64, 64, 0), above = draw.rectangle({0, 0, 5}, 64, 64, 0),
               middle = draw.rectangle({0, 0, 0}, 64, 64, 0);
    for (const auto& node : {below, above, middle})
        draw.add(node, GsWorldType::Selection);
    EXPECT_EQ(pick(Data::kRectangleTouching, {30, 32, 30, 32}, true),
              (std::vector<ARenderNode*>{above.Get(), middle.Get(), below.Get()}));
}

TEST_P(Pick, StaysFastInALargeDrawing) {
    constexpr int kRows = 150;
    const GsPtr<GsChangePacketQueue> queue(new GsChangePacketQueue);
    // The integer arithmetic comes before the multiplication: i = 151 gives column 1 and row 1, so
    // (10, 10).
    for (int i = 0; i < kRows * kRows; ++i)
        queue->pushAddNode(GsWorldType::Selection, 0,
                           draw.rectangle({i % kRows * 10.0, i / kRows * 10.0, 0}, 5, 5, 0).Get());
    draw.thread().commitChangePacket(draw.view, queue);
    // This pick isn't timed, which keeps work that is done once after the commit out of the
    // measurement.
    EXPECT_EQ(pick(Data::kRectangleTouching, {1, 3, 60, 62}).size(), 1u);
    // Milliseconds of work, and the least of them: other programs hardly change it.
    double least = 1e9;
    for (int i = 0; i < 20; ++i) {
        const std::clock_t start = std::clock();
        EXPECT_EQ(pick(Data::kRectangleTouching, {11, 13, 60, 62}).size(), 1u);
        least = std::min(least, double(std::clock() - start) * 1e3 / CLOCKS_PER_SEC);
    }
    EXPECT_LT(least, 5); // under a millisecond in a release build; a search of all nodes takes longer in any
}

TEST(SelectionWorld, ChangesItsFormWithItsSize) {
    DrawFixture draw;
    GsSelectionWorld world;
    std::vector<DrawFixture::Node> nodes;
    for (int i = 0; i < 12; ++i) {
        nodes.push_back(draw.rectangle({i * 2.0, 0, 0}, 1, 1, 0));
        EXPECT_TRUE(world.Add(nodes.back().Get()));
        EXPECT_FALSE(world.Add(nodes.back().Get()));
        EXPECT_EQ(world.Count(), i + 1);
        EXPECT_EQ(world.WorldBox(0).mMax.x, i * 2 + 1);
    }
    // The flag changes while the node is in the world, and Remove must find it all the same. Added
    // again, the node makes the box unbounded.
    nodes[11]->mFlags |= 0x100;
    EXPECT_TRUE(world.Remove(nodes[11].Get()));
    EXPECT_TRUE(world.Add(nodes[11].Get()));
    EXPECT_TRUE(world.hasFlaggedNode());
    EXPECT_FALSE(world.WorldBox(0).IsBounded());
    for (int i = 11; i >= 0; --i) {
        EXPECT_TRUE(world.Remove(nodes[i].Get()));
        EXPECT_FALSE(world.Remove(nodes[i].Get()));
        // Nodes go from the end, so the last one left must be the one added before: the order of
        // adding survives the change of form.
        VYR::Graphics::ListOfNodes left;
        world.appendNodes(left);
        ASSERT_EQ(left.Count(), i);
        if (i > 0)
            EXPECT_EQ(left[i - 1], nodes[i - 1].Get());
    }
    EXPECT_TRUE(world.WorldBox(0).IsEmpty());
}

} // namespace
