/*
 * Tests the containers that hold render nodes, and then how whole worlds behave in a view. The
 * first half fills cells and lists with nodes that have nothing but a box, changes them and
 * compares traversal order, counts and boxes with what a plain vector would give. The second half
 * goes through a drawing fixture: it resets a view, moves a sprite sub-world and hides a layer,
 * and reads counts or pixels afterwards. Changes to a view are handed to the drawing thread first
 * and show in the next redraw.
 */
#include "DrawFixture.h"

#include "common/GsNames.h"
#include "frame/GsLayerFilter.h"
#include "host/ZxGeMatrix3d.h"
#include "render/scene/SpatialCells.h"
#include "worlds/DrawOrderPackets.h"
#include "worlds/RenderOrderedList.h"
#include "worlds/RenderSkipList.h"

#include <gtest/gtest.h>
#include <random>

namespace {

using namespace VYR::Graphics;
using VYR::Tessaro::RenderOrderedList;
using VYR::Tessaro::RenderSkipList;

// Flattens what an iterator yields: a cell is replaced by its own nodes, found by recursion, so
// callers compare plain nodes however the container groups them. A null iterator counts as empty,
// which also covers cells without one.
std::vector<ARenderNode*> nodesOf(IteratorPtr iterator) {
    std::vector<ARenderNode*> nodes;
    while (ARenderNode* node = iterator ? iterator->Next() : nullptr) {
        if (!node->IsCell()) {
            nodes.push_back(node);
            continue;
        }
        const std::vector<ARenderNode*> inner = nodesOf(node->GetIterator(Traversal));
        nodes.insert(nodes.end(), inner.begin(), inner.end());
    }
    return nodes;
}

/// A node that is nothing but its box.
class BoxNode : public ARenderNode {
public:
    explicit BoxNode(double x) { moveTo(x); }
    void moveTo(double x) { ARenderNode::WorldBox(SBox3({x, 0, 0}, {x + 1, 1, 1})); }
};

TEST(SpatialCell, FindsByBoxWhateverChanges) {
    std::mt19937 random(7);
    LocaleCell cell;
    std::vector<AutoPtr<BoxNode>> nodes;
    // Boxes are one wide, so places from 99 to 120 count: the box at 99 ends exactly at 100.
    const auto inside = [](const SBox3& box) { return box.mMin.x <= 120 && box.mMax.x >= 100; };
    for (int step = 0; step < 4000; ++step) {
        const size_t at = nodes.empty() ? 0 : random() % nodes.size();
        const double x = step; // sorted places are the worst case
        // From 20 nodes on, about two steps in three add one, so the cell keeps growing while
        // others move or go. The fixed seed makes a failure repeatable.
        if (nodes.size() < 20 || random() % 3 != 0) {
            nodes.push_back(new BoxNode(x));
            cell.Add(nodes.back().Get());
        } else if (random() % 2) {
            // The cell hears of the move after the box has changed. The node keeps its place in
            // the vector, and so must keep it in the order of the cell.
            nodes[at]->moveTo(double(random() % 200));
            cell.Update(nodes[at].Get());
        } else {
            // The vector still holds its reference, so the node is alive for the second Remove as
            // well.
            EXPECT_TRUE(cell.Remove(nodes[at].Get()));
            EXPECT_FALSE(cell.Remove(nodes[at].Get()));
            nodes.erase(nodes.begin() + ptrdiff_t(at));
        }
        if (step % 50)
            continue;
        SBox3 whole;
        std::vector<ARenderNode*> expected;
        for (const auto& node : nodes) {
            whole.IncludeBox(node->WorldBox());
            if (inside(node->WorldBox()))
                expected.push_back(node.Get());
        }
        // The box has to shrink as well when a node at its edge moves or goes.
        EXPECT_EQ(cell.WorldBox(), whole);
        // Neighbours may come along; the order is that of adding.
        std::vector<ARenderNode*> found = nodesOf(cell.Find(inside));
        EXPECT_LE(found.size(), expected.size() + 200);
        std::erase_if(found, [&](ARenderNode* node) { return !inside(node->WorldBox()); });
        ASSERT_EQ(found, expected) << step;
    }
}

TEST(RenderSkipList, MovesNodesThatLoseTheirPlace) {
    RenderSkipList world(nullptr, RenderSkipList::kLocaleCell);
    const AutoPtr<BoxNode> a = new BoxNode(0), b = new BoxNode(10);
    EXPECT_TRUE(nodesOf(world.GetIterator(Traversal)).empty());
    world.Add(a.Get());
    world.Add(b.Get());
    EXPECT_EQ(world.WorldBox(0, 0x10000000).mMax.x, 11);
    // The flag decides where the world keeps the node, so a change is announced before it and
    // confirmed after it. Setting the flag without the two calls would leave the node in the wrong
    // place.
    const auto setFlag = [&](bool on) {
        world.NodeAboutToChange(b.Get(), 0);
        on ? b->mFlags |= 0x100u : b->mFlags &= ~0x100u;
        world.NodeChanged(b.Get(), 0);
    };
    setFlag(true);
    EXPECT_EQ(world.Count(), 2);
    // The flagged b no longer adds to the box, which now ends with a at 1, but it is still counted
    // and traversed.
    EXPECT_EQ(world.WorldBox(0, 0x10000000).mMax.x, 1);
    EXPECT_EQ(nodesOf(world.GetIterator(Traversal)), (std::vector<ARenderNode*>{a.Get(), b.Get()}));
    setFlag(false);
    EXPECT_EQ(world.Count(), 2);
    EXPECT_EQ(world.WorldBox(0, 0x10000000).mMax.x, 11);
    EXPECT_EQ(world.GetIterator(LightsOnly), nullptr);
    // The same node twice needs two removals.
    world.Add(a.Get());
    EXPECT_EQ(nodesOf(world.GetIterator(Traversal)).size(), 3u);
    EXPECT_TRUE(world.Remove(a.Get()) && world.Remove(a.Get()));
    EXPECT_FALSE(world.Remove(a.Get()));
}

TEST(RenderOrderedList, KeepsItsNodesInTheirOrder) {
    const AutoPtr<RenderOrderedList> world = new RenderOrderedList(nullptr);
    const AutoPtr<BoxNode> a = new BoxNode(0), b = new BoxNode(1), c = new BoxNode(2), stranger = new BoxNode(3);
    const auto order = [&] { return nodesOf(world->GetIterator(Traversal)); };
    // a keeps its default order and comes out before the two with order 2. Those tie and stay in
    // the order of adding.
    ASpatialCell::SetOrder(*b, 2);
    ASpatialCell::SetOrder(*c, 2);
    for (BoxNode* node : {b.Get(), c.Get(), a.Get()})
        EXPECT_TRUE(world->Add(node));
    // A node can be in this list once, unlike in the skip list, where a second Add counts.
    EXPECT_FALSE(world->Add(a.Get()));
    EXPECT_EQ(order(), (std::vector<ARenderNode*>{a.Get(), b.Get(), c.Get()}));
    for (BoxNode* node : {b.Get(), stranger.Get()}) { // one that has gone meanwhile stays away
        // Order -1 takes b to the front, before a.
        const AutoPtr<IChangePacket> packet = new VYR::Tessaro::RenderOrderChangePacket(node, world.Get(), -1);
        EXPECT_TRUE(packet->UpdateNode());
    }
    EXPECT_EQ(order(), (std::vector<ARenderNode*>{b.Get(), a.Get(), c.Get()}));
    EXPECT_TRUE(world->Remove(a.Get()));
    EXPECT_FALSE(world->Remove(a.Get()));
}

TEST(ObjectManagers, KeepTheWorldsThatSurviveAReset) {
    DrawFixture draw;
    for (uint32_t type = 0; type < GsDrawView::kWorldTypes; ++type)
        if (type != GsWorldType::Sprite)
            draw.add(draw.rectangle({0, 0, 0}, 1, 1, 0), type);
    draw.view->reset(false);
    // Types 0 and 4 to 11 come out empty, the others keep their one node. Sprite is left out here
    // because it got no node above.
    for (uint32_t type = 0; type < GsDrawView::kWorldTypes; ++type)
        if (type != GsWorldType::Sprite)
            EXPECT_EQ(draw.view->objectManager(type)->world()->Count(), type == 0 || (type >= 4 && type <= 11) ? 0 : 1)
                << type;
}

TEST(Sprites, MoveWithTheirModel) {
    DrawFixture draw;
    auto* const model = reinterpret_cast<GsSceneModel*>(8); // only a key
    draw.thread().createSpriteSubWorld(draw.view, model);
    // The model's address serves as the key, so 8 is taken already; the node below is added under
    // the same 8.
    EXPECT_FALSE(draw.view->spriteManagers().front()->createSubWorld(8));
    const GsPtr<GsChangePacketQueue> queue(new GsChangePacketQueue);
    queue->pushAddNode(GsWorldType::Sprite, 8, draw.rectangle({0, 0, 0}, 8, 8, DrawFixture::kRed).Get());
    draw.thread().commitChangePacket(draw.view, queue);
    draw.redraw();
    EXPECT_EQ(draw.pixel(4, 4), DrawFixture::kRed);
    ZxGeMatrix3d transform;
    // Row 0, column 3 is the shift along x: the square from 0 to 8 moves to 32 to 40, which clears
    // (4, 4) and covers (36, 4).
    transform(0, 3) = 32;
    draw.thread().updateSpriteSubWorldTransform(draw.view, model, transform);
    draw.redraw();
    EXPECT_EQ(draw.pixel(4, 4), DrawFixture::kBlack);
    EXPECT_EQ(draw.pixel(36, 4), DrawFixture::kRed);
    draw.thread().destorySpriteSubWorld(draw.view, model);
    draw.redraw();
    EXPECT_EQ(draw.pixel(36, 4), DrawFixture::kBlack);
}

TEST(LayerFilter, HidesALayerInEveryView) {
    DrawFixture draw;
    const auto red = draw.rectangle({0, 0, 0}, 64, 64, DrawFixture::kRed);
    red->AddVoidAttachment(GsName::kLayerId, 17);
    draw.add(red);
    // Invalidates the view first, as a redraw alone could keep the picture made before the filter
    // changed.
    const auto shown = [&] {
        draw.thread().invalidate(draw.view, 0);
        draw.redraw();
        return draw.pixel(32, 32) == DrawFixture::kRed;
    };
    EXPECT_TRUE(shown());
    GsLayerFilterPacket::post(GsLayerFilterPacket::kInsert, 17);
    EXPECT_FALSE(shown());
    GsLayerFilterPacket::post(GsLayerFilterPacket::kRemove, 17);
    EXPECT_TRUE(shown());
}

} // namespace
