/*
 * Checks a node that shows its base until a finer level has come. While it is walked it asks for
 * the level with a GsLODRequestPacket, which the fixture catches in asked() in place of the main
 * thread. A test answers by filling in the packet and passing it to sendLOD().
 */
#include "DrawFixture.h"

#include "render/device/ADrawContext.h"
#include "render/scene/TraversalState.h"
#include "worlds/GsLODRenderNode.h"

#include <gtest/gtest.h>

namespace {

using namespace VYR::Graphics;
using List = GsLODRenderNode::List;

class LevelOfDetail : public testing::TestWithParam<bool> {
protected:
    LevelOfDetail() {
        asked().clear();
        GsLODRequestPacket::toMainThread = [](const GsPtr<GsLODRequestPacket>& packet) { asked().push_back(packet); };
    }
    // Static, because the hook captures nothing and stays set after the test. The list therefore
    // outlives a test and is emptied before and after each.
    static std::vector<GsPtr<GsLODRequestPacket>>& asked() {
        static std::vector<GsPtr<GsLODRequestPacket>> packets;
        return packets;
    }
    // Runs before draw is destroyed, so the nodes in the answers go while the kernel is still
    // there.
    ~LevelOfDetail() override { asked().clear(); }

    AutoPtr<List> shows(uint32_t rgb) {
        const AutoPtr<List> list = new List;
        list->Add(draw.rectangle({0, 0, 0}, 64, 64, rgb).Get());
        return list;
    }

    DrawFixture draw{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(InlineAndThreaded, LevelOfDetail, testing::Bool());

TEST_P(LevelOfDetail, ShowsTheBaseUntilTheLevelComes) {
    const AutoPtr<GsLODRenderNode> node = new GsLODRenderNode;
    node->setBase(shows(DrawFixture::kRed).Get());
    const GsPtr<GsChangePacketQueue> queue(new GsChangePacketQueue);
    queue->pushAddNode(GsWorldType::Main, 0, node.Get());
    draw.thread().commitChangePacket(draw.view, queue);
    const auto shown = [&] {
        // Makes the view draw its content again, so the node is walked in every frame.
        draw.thread().invalidate(draw.view, 0);
        draw.redraw();
        return draw.pixel(32, 32);
    };
    EXPECT_EQ(shown(), DrawFixture::kRed);
    EXPECT_EQ(shown(), DrawFixture::kRed);
    // The first frame asked for the level, the second found it asked for and did not ask again.
    ASSERT_EQ(asked().size(), 1u);
    // The answer has to be in the packet before it is sent.
    asked()[0]->answer = shows(DrawFixture::kGreen);
    draw.thread().sendLOD(asked()[0]);
    EXPECT_EQ(shown(), DrawFixture::kGreen);
    EXPECT_EQ(shown(), DrawFixture::kGreen);
    EXPECT_EQ(asked().size(), 1u);
}

TEST_P(LevelOfDetail, TakesTheNearestLevel) {
    const AutoPtr<ADrawContext> context = new ADrawContext(nullptr);
    const AutoPtr<GsLODRenderNode> node = new GsLODRenderNode;
    const SBox3 unknown({0, 0, 0}, {10, 10, 10});
    // Before it has a base, the node reports this box of 10 units; afterwards it takes the box of
    // what it shows.
    EXPECT_EQ(node->WorldBox(), unknown);
    // Tells whether the node gives out children at a level. Nothing is drawn, so the context needs
    // no device.
    const auto walks = [&](int level) {
        const AutoPtr<TraversalState> state = new TraversalState(node.Get(), VYR::Objects::ADevMatrix());
        state->Level() = level;
        IteratorPtr children;
        node->RealizeNode(*context, *state, children);
        return children != nullptr;
    };
    EXPECT_FALSE(walks(8)); // nothing to show yet
    node->setBase(shows(0).Get());
    EXPECT_EQ(node->WorldBox().mMax.x, 64);
    // Levels 0 and 1 show nothing and ask for nothing, even with a base.
    EXPECT_FALSE(walks(0));
    EXPECT_FALSE(walks(1));
    EXPECT_TRUE(asked().empty());
    // One of each level asks first, the others find it asked for.
    for (const auto& [levels, slot] :
         {std::pair(std::array{6, 2, 3, 5, 4}, 1u), {{10, 7, 9, 8, 8}, 2u}, {{11, 12, 13, 15, 16}, 3u}}) {
        // Levels 2 to 6 want slot 1, 7 to 10 slot 2, and 11 to 16 slot 3. No answer comes, so the
        // base is what they show. Each group adds one request, so the slot is also the number of
        // requests so far.
        for (const int level : levels)
            EXPECT_TRUE(walks(level)) << level;
        ASSERT_EQ(asked().size(), slot);
        EXPECT_EQ(asked().back()->level, slot);
    }
}

} // namespace
