/*
 * Checks the world that draws its nodes segment by segment: a later segment covers an earlier one
 * whatever the depths, and within a segment the nearest node wins. The DrawOrder tests send nodes
 * and moves through the draw thread and read the pixel in the middle of the window. The
 * DrawOrderWorld tests work on a DrawZDepthWorld directly and look at its segments, the places of
 * its nodes, its depth steps and its agents.
 */
#include "DrawFixture.h"

#include "raytracer/LumexObjectManager.h"
#include "render/scene/ARenderNode.h"
#include "render/traversal/ConsolidatedWorld.h"
#include "render/traversal/ListOfAgents.h"
#include "worlds/DrawOrderPackets.h"
#include "worlds/DrawZDepthSegment.h"
#include "worlds/newDrawOrderWorld.h"

#include <gtest/gtest.h>

namespace {

using namespace VYR::Graphics;
using VYR::Tessaro::DrawZDepthWorld;

constexpr uint32_t kBlue = 0x0000FF;

class DrawOrder : public testing::TestWithParam<bool> {
protected:
    // The fixture is complete by now, and no test has added a node yet, so all nodes of a test
    // meet the renderer set here.
    DrawOrder() { draw.thread().resetRenderer(draw.view, true); }

    // Fills the whole window, so the pixel that shown() reads is decided by order and opacity
    // alone. Until it is moved, the node is in segment 0.
    DrawFixture::Node add(uint32_t rgb, double z, float opacity = 1) {
        const auto node = draw.rectangle({0, 0, z}, 64, 64, rgb);
        dynamic_cast<SolidEffectInstance&>(*node->EffectInst()).Opacity(opacity);
        draw.add(node);
        return node;
    }
    // Only queues the change; it shows with the next redraw. The default z is the one that a node
    // has when it is added.
    void move(const DrawFixture::Node& node, uint32_t segment, float z = 1) {
        const GsPtr<GsChangePacketQueue> queue(new GsChangePacketQueue);
        queue->push(GsWorldType::Main, 0, new GsZDepthChangePacketWrapper(node.Get(), segment, z, -1));
        draw.thread().commitChangePacket(draw.view, queue);
    }
    uint32_t shown() {
        draw.redraw();
        return draw.pixel(32, 32);
    }

    DrawFixture draw{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(InlineAndThreaded, DrawOrder, testing::Bool());

TEST_P(DrawOrder, LaterSegmentsCoverEarlierOnes) {
    const auto red = add(DrawFixture::kRed, 5), green = add(DrawFixture::kGreen, 0);
    EXPECT_EQ(shown(), DrawFixture::kRed); // one segment: the nearest
    // Green lies 5 units behind red and still covers it, as segment 3 comes after segment 0. The
    // segments between need not exist.
    move(green, 3);
    EXPECT_EQ(shown(), DrawFixture::kGreen);
    // A new place among its like, as after an edit further up, leaves a node in its segment.
    const GsPtr<GsChangePacketQueue> queue(new GsChangePacketQueue);
    queue->push(GsWorldType::Main, 0, new GsRenderOrderChangePacketWrapper(green.Get(), 7));
    queue->pushAddNode(GsWorldType::Main, 0, green.Get());
    draw.thread().commitChangePacket(draw.view, queue);
    EXPECT_EQ(shown(), DrawFixture::kGreen);
    // Now red is in the later segment, 4 after 3.
    move(red, 4);
    EXPECT_EQ(shown(), DrawFixture::kRed);
    draw.remove(red);
    EXPECT_EQ(shown(), DrawFixture::kGreen);
    draw.remove(green);
    EXPECT_EQ(shown(), DrawFixture::kBlack);
}

TEST_P(DrawOrder, TransparencyEndsWithItsSegment) {
    const auto red = add(DrawFixture::kRed, 5, 0.5f);
    add(kBlue, 0);
    const uint32_t mixed = shown();
    // Half of red over blue is 127.5 in both channels, which may be rounded either way.
    EXPECT_NEAR(mixed >> 16, 0x80, 1);
    EXPECT_NEAR(mixed & 0xFF, 0x7F, 1);
    const auto green = add(DrawFixture::kGreen, 1);
    // Opaque green in segment 1 hides all of segment 0, the transparent red included. If
    // transparent things were kept until after the last segment, red would still tint the green.
    move(green, 1);
    EXPECT_EQ(shown(), DrawFixture::kGreen);
    // From segment 2 red mixes with the green below it. Blue has to be exactly 0, since green has
    // covered it before.
    move(red, 2);
    const uint32_t over = shown();
    EXPECT_NEAR(over >> 16, 0x80, 1);
    EXPECT_NEAR(over >> 8 & 0xFF, 0x7F, 1);
    EXPECT_EQ(over & 0xFF, 0u);
}

TEST_P(DrawOrder, DepthsOrderWhatAsksForThem) {
    // The farther one by its place is the nearer one by its order.
    const auto red = add(DrawFixture::kRed, 5), green = add(DrawFixture::kGreen, 0);
    for (const auto& node : {red, green})
        dynamic_cast<SolidEffectInstance&>(*node->EffectInst()).UseDrawOrderZ(true);
    // Both stay in segment 0, so only the z of the order decides, and the smaller one is nearer:
    // green's 0.25 beats 0.5, then red's 0.125 beats 0.25.
    move(green, 0, 0.25f);
    move(red, 0, 0.5f);
    EXPECT_EQ(shown(), DrawFixture::kGreen);
    move(red, 0, 0.125f);
    EXPECT_EQ(shown(), DrawFixture::kRed);
}

TEST_P(DrawOrder, HoldsWhereRaysCanBeTraced) {
    const auto reset = [&](bool traced) {
        GsGlobals::get().rayTracerRunning = traced;
        draw.thread().resetGsDrawView(draw.view);
        // The view has to be reset before the test goes on to add nodes or ends.
        draw.thread().waitForQueueEmpty();
    };
    reset(true);
    add(DrawFixture::kRed, 5);
    const auto green = add(DrawFixture::kGreen, 0);
    move(green, 1);
    EXPECT_EQ(shown(), DrawFixture::kGreen);
    // Makes sure that the order was kept by a world for ray tracing; the pixels alone would look
    // the same with an ordinary one.
    EXPECT_TRUE(dynamic_cast<VYR::Lumex::ILumexWorld*>(draw.view->objectManager(GsWorldType::Main)->world()));
    // The flag is global and would carry over into the next test.
    reset(false);
}

struct PlainNode : ARenderNode {};

TEST(DrawOrderWorld, KeepsSegmentsAndPlaces) {
    const AutoPtr<DrawZDepthWorld> world = new DrawZDepthWorld(nullptr, false, nullptr, 0x1p-23f, 0x1p-23f);
    const AutoPtr<PlainNode> a = new PlainNode, b = new PlainNode;
    const auto segments = [&] {
        std::vector<int32_t> found;
        // The world's own iterator yields its segments, not the nodes in them, which is what the
        // cast below relies on.
        const IteratorPtr nodes = world->GetIterator(AllNodes);
        while (ARenderNode* node = nodes->Next())
            found.push_back(static_cast<VYR::Tessaro::DrawZDepthSegment*>(node)->index);
        return found;
    };
    EXPECT_FALSE(world->Add(nullptr));
    EXPECT_TRUE(world->Add(a.Get()) && world->Add(b.Get()));
    EXPECT_EQ(world->SegmentOf(a.Get()), 0);
    EXPECT_EQ(world->AttachmentOf(a.Get())->z, 1.0f);
    world->InsertSegment(1);

    const auto move = [&](PlainNode* node, int32_t segment, uint32_t flagsLeft) {
        const AutoPtr<IChangePacket> packet =
            new VYR::Tessaro::ZDepthChangePacket(node, world.Get(), segment, 0.5f, 0.25f);
        EXPECT_TRUE(packet->UpdateNode());
        EXPECT_EQ(packet->mFlags, flagsLeft);
    };
    // Node a is in segment 0 already, so this changes only its depths, and a flag is left on the
    // packet. The move to segment 5 leaves none. It also makes segment 5, without 2 to 4.
    move(a.Get(), 0, 0x2000);
    move(a.Get(), 5, 0);
    EXPECT_EQ(segments(), (std::vector<int32_t>{0, 1, 5}));
    // Segment 1 exists, so it and all after it move up by one, 1 to 2 and 5 to 6, and node a goes
    // along with its segment.
    world->InsertSegment(1);
    EXPECT_EQ(segments(), (std::vector<int32_t>{0, 1, 2, 6}));
    EXPECT_EQ(world->SegmentOf(a.Get()), 6);
    world->Add(a.Get()); // again: it stays where it is, and one removal is enough
    EXPECT_EQ(world->SegmentOf(a.Get()), 6);
    EXPECT_EQ(world->Count(), 2);
    EXPECT_TRUE(world->Remove(a.Get()));
    EXPECT_FALSE(world->Remove(a.Get()));

    // A node may be in several worlds; each takes only its own place along.
    AutoPtr<DrawZDepthWorld> second = new DrawZDepthWorld(nullptr, false, nullptr, 0, 0);
    second->Add(b.Get());
    EXPECT_EQ(second->SegmentOf(b.Get()), 0);
    // The end of one world must not take away the place that the node has in the other.
    second = nullptr;
    EXPECT_EQ(world->SegmentOf(b.Get()), 0);
    // Forgets the nodes and their places, and leaves segment 0 as the only one.
    world->Clear();
    EXPECT_EQ(world->AttachmentOf(b.Get()), nullptr);
    EXPECT_EQ(world->Count(), 0);
    EXPECT_EQ(segments(), std::vector<int32_t>{0});

    struct Case {
        float spacing, step, expectedSpacing, expectedStep;
    };
    // Values become powers of two, rounded down: 1e-6 gives 2^-20, about 9.5e-7, and a step of
    // 1e-7 gives 2^-24, as 2^-23 is already more. Spacing is also kept within 2^-24 and 2^-14, so
    // 0 is raised and 0.001 lowered, while a step of 0 stays 0.
    for (const Case& c : {Case{0x1p-23f, 0x1p-23f, 0x1p-23f, 0x1p-23f}, Case{0, 0, 0x1p-24f, 0},
                          Case{0.001f, 1e-7f, 0x1p-14f, 0x1p-24f}, Case{1e-6f, 0x1p-23f, 0x1p-20f, 0x1p-23f}}) {
        world->ResetSegments(c.spacing, c.step);
        world->Clear();
        EXPECT_EQ(world->ZSpacing(), c.expectedSpacing) << c.spacing;
        EXPECT_EQ(world->ZStep(), c.expectedStep) << c.step;
    }
}

TEST(DrawOrderWorld, LevelsOfDetailGetTheSystemsAgents) {
    DrawFixture draw; // knows the agents
    const AutoPtr<DrawZDepthWorld> world = new DrawZDepthWorld(nullptr, true, nullptr, 0, 0);
    setUpDrawOrderAgents(*world);
    // The order of the agents counts too. A space follows each name, the last one included.
    const auto names = [](const ListOfAgents& agents) {
        std::wstring text;
        for (int i = 0; i < agents.Count(); ++i)
            text += agents[i]->ClassName()->Text() + std::wstring(L" ");
        return text;
    };
    const std::wstring realizing =
        L"DrawOrderParentAgent RealizeBoxAgent ImposterSwapAgent DrawOrderSetZAgent GsRenderStateAgent ";
    EXPECT_EQ(names(world->RealizeAgents()), realizing);
    // A segment has a world of its own, which needs the same agents as the outer one. The cast
    // also shows that it is the kind with levels of detail.
    auto* part = dynamic_cast<LODConsolidatedWorld*>(world->InsertSegment(0)->World());
    ASSERT_NE(part, nullptr);
    EXPECT_EQ(names(part->RealizeAgents()), realizing);
}

} // namespace
