/*
 * Tests how instances follow a walk over scene nodes and how their changes reach a world. A walk
 * begins at the entry's root, pushes and pops child places, and draws geometry under the current
 * one; later walks are matched against the places left by earlier ones. Changes gather as packets
 * in the view, which the replay test applies by hand to a world without a device. Instances that
 * are given up wait in a list outside the fixture until it is flushed.
 */
#include "DrawableFixture.h"

#include "drawables/attributes/GsAttributeCache.h"
#include "drawables/primitives/GsLinestripFacetEdges.h"
#include "drawables/primitives/KvPointSets.h"
#include "model/regeneration/GsMainThread.h"
#include "model/regeneration/GsTessellation.h"
#include "render/scene/ARenderList.h"
#include "render/scene/PersistentObjectManager.h"
#include "scene/GsChangePacketCollector.h"
#include "scene/GsViewModelEntry.h"
#include "worlds/GsDrawableRenderNode.h"
#include "worlds/GsObjectManager.h"

namespace {

/// The draw side of one world, without a device.
class World final : public GsObjectManager {
public:
    explicit World(VYR::Objects::IWorld* world) : GsObjectManager(0) {
        m_manager = std::make_unique<VYR::Graphics::PersistentObjectManager>(nullptr, world);
    }
};

/// Walks nodes of a scene as a view does, without their own draw.
class Instances : public ViewTest {
protected:
    Instances() : entry(&view, model.get(), nullptr, nullptr, nullptr) {
        for (uint64_t i = 0; i < 4; ++i)
            nodes.emplace_back(new PlainNode(0));
    }
    // Runs while the view, the entry and the nodes still exist, and leaves fewer leftovers for
    // replayIntoTheWorld, which expects an exact count of pending instances.
    ~Instances() override { flushPendingInstances(); }

    // Makes the root the current place. Calling it again starts the next walk over the same root,
    // so the children kept there are compared with the new visits.
    void beginWalk() { traits().beginInstanceStack(entry.root(), nullptr); }
    /// Visits the children with these numbers under the present place.
    std::vector<GsNodeInstance*> visit(const std::vector<int>& children) {
        std::vector<GsNodeInstance*> visited;
        for (const int child : children) {
            // The pointer is kept after the pop: the place stays in the tree and can be compared
            // with that of a later walk.
            visited.push_back(traits().pushChildInstance(nodes[child].get()));
            traits().popChildInstance();
        }
        return visited;
    }
    // There may be no current packet queue yet, which counts as zero entries.
    size_t packetCount() { return view.packets().current() ? view.packets().current()->entries().size() : 0; }

    GsViewModelEntry entry;
    std::vector<GsPtr<PlainNode>> nodes;
};

TEST_F(Instances, followTheWalk) {
    beginWalk();
    const auto first = visit({0, 1, 2});
    // Pops the root itself and so ends the walk. After the second walk has ended the same way,
    // child 2, which it did not visit, is gone and two children remain.
    traits().popChildInstance();
    beginWalk();
    EXPECT_EQ(visit({0, 1}), std::vector(first.begin(), first.begin() + 2));
    traits().popChildInstance();
    EXPECT_EQ(entry.root()->childCount(), 2u);

    beginWalk();
    // Node 3 comes between two known children. The place of node 0 is kept, and the new one is
    // linked in second, in the order of the visit.
    EXPECT_EQ(visit({0, 3, 1})[0], first[0]);
    traits().popChildInstance();
    EXPECT_EQ(entry.root()->childCount(), 3u);
    EXPECT_EQ(entry.root()->firstChildItem()->nextChildItem()->node(), nodes[3].get());
}

TEST_F(Instances, facetEdgesAnswerForTheEdgesThatTheStyleShows) {
    const ZxGePoint3d points[] = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}};
    // The three numbers act as cosines of the angle at each edge: 0.5 is 60 degrees, 0.9 about 26
    // and -0.5 is 120. A crease angle of 100 therefore leaves the edge marked 12, and one of 30
    // leaves 10 and 12.
    const GsPtr<GsLinestripFacetEdges> edges(
        new GsLinestripFacetEdges(makePolylinePointSet(4, points), {0.5f, 0.9f, -0.5f}, 0));
    edges->setSegmentMarkers({10, 11, 12});
    const auto markers = [&](double creaseAngle) {
        beginWalk();
        traits().pushChildInstance(nodes[0].get());
        // The style is written after the push, so it belongs to the place under which the edges
        // are drawn.
        GsVisualStyleProps& style = traits().bundle().uncommonAttributesForWrite().attributeStyle.value;
        style.setFlags(GsVisualStyleProps::kFacetEdges);
        style.setProp13Angle(creaseAngle);
        // The same edges are drawn for both angles; the reset drops what the former draw made.
        edges->reset();
        edges->draw(view);
        traits().popChildInstance();
        traits().popChildInstance();
        std::vector<int64_t> drawn;
        for (int32_t i = 0; i < 3; ++i)
            drawn.push_back(edges->gsMarker(i));
        return drawn;
    };
    EXPECT_EQ(markers(100), (std::vector<int64_t>{12, 0, 0}));
    EXPECT_EQ(markers(30), (std::vector<int64_t>{10, 12, 0}));
}

TEST_F(Instances, keepLeavesAndChildrenInOrder) {
    const GsPtr<BoxGeometry> before = new BoxGeometry(), after = new BoxGeometry();
    beginWalk();
    traits().pushChildInstance(nodes[0].get());
    before->draw(view);
    visit({1});
    after->draw(view);
    // Has to be fetched before the pop, after which the parent is current.
    GsNodeInstance* place = traits().currentInstance();
    traits().popChildInstance();
    EXPECT_TRUE(place->has(GsNodeInstance::kGrouped));
    EXPECT_EQ(place->childCount(), 1u);
    std::vector<GsInstanceProducer*> producers;
    place->forEachLeaf([&](GsInstance* leaf) { producers.push_back(leaf->producer); });
    EXPECT_EQ(producers, (std::vector<GsInstanceProducer*>{before.get(), after.get()}));
    EXPECT_EQ(before->findInstance(place), before->instances().begin()->second);
    // The child remembers the leaves on either side of it, which keeps the order of drawing:
    // before, child, after.
    EXPECT_EQ(place->firstChildItem()->leafBefore(), before->instances().begin()->second);
    EXPECT_EQ(place->firstChildItem()->leafAfter(), after->instances().begin()->second);
}

TEST_F(Instances, areBuiltOnceAndAgainWhenAttributesChange) {
    const GsPtr<BoxGeometry> line = new BoxGeometry();
    // Walks to the same place each time and draws the line with the given colour. The traits state
    // is pushed and popped around it, so the colour does not leak into the next walk.
    const auto draw = [&](GsColorAttribute& color) {
        beginWalk();
        traits().pushChildInstance(nodes[0].get());
        pushTraitsState(view);
        color.draw(view);
        // What a changed node would report.
        if (color.value().index() == 2)
            traits().bundle().editCommon().color.stamp = GsChangeCounter::next();
        line->draw(view);
        popTraitsState(view);
        traits().popChildInstance();
    };
    const auto red = GsAttributeCache::get().indexColorAttribute(1),
               yellow = GsAttributeCache::get().indexColorAttribute(2);
    draw(*red);
    // With the same colour and an unchanged stamp the instance is reused, and builds stays at 1.
    draw(*red);
    EXPECT_EQ(line->builds, 1);
    ASSERT_EQ(line->instances().size(), 1u);
    // Yellow has index 2, so the lambda also renews the stamp. The existing instance is then built
    // again, with the colour bit alone in its mask.
    draw(*yellow);
    EXPECT_EQ(line->builds, 2);
    EXPECT_EQ(line->lastMask, GsTraitsStack::kColor);
    EXPECT_EQ(line->instances().size(), 1u);

    // With a layer state of 0 drawing makes no instance at all.
    traits().bundle().setCommon(&GsAttributeBundle::CommonAttributes::layerState, 0, 0);
    const GsPtr<BoxGeometry> hidden = new BoxGeometry();
    beginWalk();
    hidden->draw(view);
    EXPECT_TRUE(hidden->instances().empty());
}

TEST_F(Instances, replayIntoTheWorld) {
    const GsPtr<BoxGeometry> line = new BoxGeometry();
    beginWalk();
    traits().pushChildInstance(nodes[0].get());
    line->draw(view);
    traits().popChildInstance();
    // The way back from a render node to its instance must work, as picking results depend on it
    // in the drawing tests.
    EXPECT_EQ(GsInstance::instanceOfRenderNode(line->instances().begin()->second->renderNode.Get()),
              line->instances().begin()->second);

    VYR::Objects::AutoPtr<VYR::Graphics::ARenderList> world = new VYR::Graphics::ARenderList();
    World target(world.Get());
    // Lives outside the lambda, so a second replay applies just the entries that were added since
    // the first.
    size_t applied = 0;
    const auto replay = [&] {
        const auto& entries = view.packets().current()->entries();
        for (; applied < entries.size(); ++applied)
            if (entries[applied].worldType == 0)
                entries[applied].packet->apply(&target, entries[applied]);
        // The packets have been applied to the manager; its changes are brought into the list
        // before the nodes are counted.
        target.syncChanges();
        return world->Count();
    };
    EXPECT_EQ(replay(), 1);
    // The reset queues the removal of the node. The instance itself stays pending until the flush.
    line->reset();
    EXPECT_EQ(replay(), 0);
    EXPECT_EQ(pendingInstanceCount(), 1u);
    flushPendingInstances();
    EXPECT_EQ(pendingInstanceCount(), 0u);
}

TEST_F(Instances, goWithTheirPlace) {
    const GsPtr<BoxGeometry> line = new BoxGeometry();
    for (const int place : {0, 1}) {
        beginWalk();
        // Parentheses make this a vector of so many twos: empty in the first walk, {2} in the
        // second. Node 2 then takes the first place, where node 0 with the line's old instance had
        // been.
        visit(std::vector<int>(place, 2));
        traits().pushChildInstance(nodes[place].get());
        line->draw(view);
        traits().popChildInstance();
    }
    EXPECT_EQ(line->instances().size(), 1u); // the second walk had another node at the first place
    // Removing the places also has to take their instances out of the geometry's own map.
    entry.root()->removeChildren();
    EXPECT_TRUE(line->instances().empty());
}

TEST_F(Instances, commitsCountWhatTheyDo) {
    GsChangePacketQueue queue;
    VYR::Objects::AutoPtr<VYR::Graphics::GroupNode> group = new VYR::Graphics::GroupNode(),
                                                    other = new VYR::Graphics::GroupNode(),
                                                    child = new VYR::Graphics::GroupNode();
    queue.pushChildChange(true, group.Get(), child.Get());
    // A second change under the same parent joins the entry that is there; a change under another
    // parent needs a new one.
    queue.pushChildChange(true, group.Get(), other.Get());
    EXPECT_EQ(queue.entries().size(), 1u);
    queue.pushChildChange(false, other.Get(), child.Get());
    EXPECT_EQ(queue.entries().size(), 2u);
    EXPECT_FALSE(queue.isWorthRedraw());
    // Child changes alone don't justify a redraw. Twenty added nodes do, and three removals after
    // them tip the balance back.
    for (int i = 0; i < 20; ++i)
        queue.pushAddNode(0, 0, child.Get());
    EXPECT_TRUE(queue.isWorthRedraw());
    for (int i = 0; i < 3; ++i)
        queue.pushRemoveNode(0, 0, child.Get());
    EXPECT_FALSE(queue.isWorthRedraw());

    view.packets().pushRemoveNode(0, 0, child.Get()); // nothing can be in there yet
    EXPECT_EQ(packetCount(), 0u);
}

TEST_F(Instances, ofLevelsOfDetailAskForThem) {
    const GsPtr<GsTessellationSet> set = new GsTessellationSet();
    beginWalk();
    traits().pushChildInstance(nodes[0].get());
    set->levels().draw(view);
    traits().popChildInstance();
    ASSERT_EQ(set->levels().instances().size(), 1u);
    const GsInstance& instance = *set->levels().instances().begin()->second;
    EXPECT_TRUE(instance.has(GsInstance::kLevelOfDetail));
    auto* node = VYR::Objects::InterfaceOf<GsLODRenderNode>(instance.renderNode.Get());
    ASSERT_NE(node, nullptr);
    GsMainThread thread;
    // The request for level 2 names the render node. Serving it leads back to the set whose levels
    // made that node.
    thread.requestLOD(new GsLODRequestPacket(node, 2));
    thread.serveOne();
    ASSERT_EQ(set->levels().requests().size(), 1u);
    EXPECT_EQ(set->levels().requests()[0]->level, 2u);
}

} // namespace
