/*
 * Follows a change from its notification to the redraw it causes, and measures it by how often
 * each entity is asked for its world content. Reactors may veto a notification, an erased block
 * affects those who drew it, and changes or other views may come between a job and the use of its
 * results. Three entities in model space serve all tests.
 */
#include "ModelFixture.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxGsModelReactor.h"
#include "model/regeneration/GsViewportDrawContainer.h"

#include <array>
#include <functional>

namespace {

class NotificationTest : public ModelFixture {
protected:
    // A copy of the counters, so that two calls can be compared.
    std::vector<int> worldDraws() const {
        std::vector<int> counts;
        for (const Entity* entity : entities)
            counts.push_back(entity->worldDraws);
        return counts;
    }

    std::vector<Entity*> entities = {add(), add(), add()};
};

TEST_P(NotificationTest, RegeneratesWhatItMust) {
    ZxDbLayerTableRecord* layer = db.addLayer(L"Walls");
    for (Entity* entity : entities)
        entity->setLayerId(layer->objectId());
    struct Case {
        const char* name;
        std::function<void()> change;
        std::vector<int> redrawn;
    };
    // Run in this order on one scene, so later rows have four columns. Changes of the layer and of
    // the model's transform ask no entity to draw again. The erased entity keeps its column but
    // stays at 0 even when everything is invalidated.
    const Case cases[] = {
        {"first draw", [] {}, {1, 1, 1}},
        {"nothing", [] {}, {0, 0, 0}},
        {"modified", [&] { entities[1]->changed(); }, {0, 1, 0}},
        {"modified, no parent", [&] { model->notifyModifiedAll(entities[0], nullptr); }, {1, 0, 0}},
        {"layer off",
         [&] {
             layer->setOff(true);
             layer->changed();
         },
         {0, 0, 0}},
        {"layer colour",
         [&] {
             layer->values.color = ZxCmEntityColor(0xC3000001);
             layer->changed();
         },
         {0, 0, 0}},
        {"added", [&] { entities.push_back(add()); }, {0, 0, 0, 1}},
        {"erased", [&] { db.erase(entities[2]->objectId()); }, {0, 0, 0, 0}},
        {"model transform",
         [&] {
             model->setTransform(ZxGeMatrix3d::translation({1, 0, 0}));
         },
         {0, 0, 0, 0}},
        {"everything", [&] { model->invalidate(ZxGsModel::kHintAll); }, {1, 1, 0, 1}},
    };
    for (const Case& test : cases) {
        const std::vector<int> before = worldDraws();
        test.change();
        draw();
        std::vector<int> redrawn = worldDraws();
        // Goes as far as the old counts: an entity added by the change has none to subtract and
        // keeps its full count, here 1.
        for (size_t i = 0; i < before.size(); ++i)
            redrawn[i] -= before[i];
        EXPECT_EQ(redrawn, test.redrawn) << test.name;
    }
    EXPECT_EQ(findNodeForDrawable(entities[2]), nullptr);
    for (const Entity* entity : entities)
        EXPECT_EQ(entity->openCount(), 0);
}

// One reactor that says no is enough to leave the node valid, but those behind it are still asked.
TEST_P(NotificationTest, ReactorsHaveTheirSay) {
    struct Reactor : ZxGsModelReactor {
        bool modified(ZxGsModel*, ZxGiDrawable*, ZxDbObjectId) override {
            ++asked;
            return agrees;
        }
        int asked = 0;
        bool agrees = true;
    } against, after;
    against.agrees = false;
    draw();
    model->addModelReactor(&against);
    model->addModelReactor(&after);
    model->notifyModifiedByIdAll(entities[0], db.modelSpace());
    EXPECT_TRUE(findNodeForDrawable(entities[0])->isValid());
    EXPECT_EQ(after.asked, 1);
    // Without a drawable there is nothing to ask about, so the counter stays at 1.
    model->notifyModifiedByIdAll(nullptr, db.modelSpace());
    EXPECT_EQ(after.asked, 1);
    model->removeModelReactor(&against);
    model->notifyModifiedByIdAll(entities[0], db.modelSpace());
    // With the objector removed the same notification gets through. Nothing is drawn in between,
    // so the node is seen while it is invalid.
    EXPECT_FALSE(findNodeForDrawable(entities[0])->isValid());
}

// The nodes inside the block go with it, while the entity that inserted it stays and merely
// becomes invalid.
TEST_P(NotificationTest, ErasedBlockTakesItsEntitiesAlong) {
    ZxDbBlockTableRecord* block = db.addBlock(L"Door");
    Entity* part = add(block->objectId());
    entities[0]->world = {script::draw(block)};
    draw();
    EXPECT_EQ(part->worldDraws, 1);
    EXPECT_TRUE(findNodeForDrawable(entities[0])->isValid());
    db.erase(block->objectId());
    EXPECT_EQ(findNodeForDrawable(part), nullptr);
    EXPECT_FALSE(findNodeForDrawable(entities[0])->isValid()) << "it drew the block";
}

TEST_P(NotificationTest, ChangeOvertakesResults) {
    // Single walks instead of draw, which would go on until all is shown: the change is to arrive
    // at a point where results may still be waiting.
    walkOnce();
    while (view->jobsInFlight() > 0)
        GsMainThread::runRequests(10);
    walkOnce();
    while (view->jobsInFlight() > 0)
        GsMainThread::runRequests(10);
    EXPECT_EQ(worldDraws(), std::vector({1, 1, 1}));
    entities[1]->changed();
    draw();
    // The changed entity is drawn exactly once more; old results neither pass for new ones nor
    // cost its neighbours another draw.
    EXPECT_EQ(worldDraws(), std::vector({1, 2, 1}));
}

TEST_P(NotificationTest, EachViewGetsItsOwnResults) {
    // Incomplete world content makes the entity draw for each viewport.
    entities[1]->worldComplete = false;
    entities[1]->viewport = {[&](ZxGiSubEntityTraits&, ZxGiViewportGeometry& geometry) {
        geometry.polylineWithNormal(2, std::array{ZxGePoint3d(0, 0, 0), ZxGePoint3d(1, 0, 0)}.data(), nullptr, -1);
    }};
    GsView* other = static_cast<GsView*>(kernel->createView());
    ASSERT_TRUE(other->add(space, model));
    // The other view comes by when the results that the first one asked for are there.
    for (int walk = 0; walk < 8; ++walk) {
        walkOnce();
        while (view->jobsInFlight() > 0)
            GsMainThread::runRequests(10);
        // walkOnce uses the member, so swapping lets the views take turns, four walks each. After
        // eight swaps both names are back where they began.
        std::swap(view, other);
    }
    const auto* node = static_cast<const GsStdGenericNode*>(findNodeForDrawable(entities[1]));
    for (const GsView* shown : {view, other}) {
        const GsContainer* results = node->viewportResults()->findViewportResult(*shown, node);
        // Each view finds a container of its own with the one polyline in it. Two viewport draws
        // in eight walks mean that neither view drew again or took the other's result.
        ASSERT_TRUE(results);
        EXPECT_EQ(results->childCount(), 1u);
    }
    EXPECT_EQ(entities[1]->viewportDraws, 2);
    // walkOnce leaves the last packets standing, unlike draw, so they are dropped before the view
    // goes.
    view->walk().lastPacket = other->walk().lastPacket = nullptr;
    // The fixture's destructor deletes just the view it holds.
    kernel->deleteView(other);
}

INSTANTIATE_TEST_SUITE_P(InlineAndThreaded, NotificationTest, testing::Bool());

} // namespace
