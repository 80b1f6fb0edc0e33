/*
 * Lets entities change, erase or recursively draw parts of the scene from within their own draw
 * callbacks, and takes away models and views while work may be under way. Afterwards the tests
 * look at draw counts, at whether nodes are still registered and valid, and at whether every
 * opened entity under test was closed again. All of it runs with threading off and on, since
 * callbacks and notifications meet differently in the two.
 */
#include "ModelFixture.h"

#include <functional>

namespace {

/// Entities that do while they are drawn what they shouldn't. Two more stand before and behind each.
class MisbehavingEntityTest : public ModelFixture {
protected:
    // The first round runs the script and what it sets off; the second shows whether the scene has
    // settled or still has something left to do.
    void drawTwice() {
        draw();
        draw();
    }

    // The order of these members is the order in model space. The base class has set up the scene
    // by the time they are added.
    Entity* before = add();
    Entity* entity = add();
    Entity* behind = add();
};

TEST_P(MisbehavingEntityTest, ChangesTheSceneWhileItIsDrawn) {
    struct Case {
        const char* name;
        std::function<void()> act;
        bool survives;
    };
    // The cases share one scene and run in this order, so the added entity and the erased
    // neighbours stay that way for those that follow.
    const Case cases[] = {
        {"draws nothing", [] {}, true},
        {"is modified", [&] { entity->changed(); }, true},
        {"modifies its neighbours",
         [&] {
             before->changed();
             behind->changed();
         },
         true},
        {"modifies its block", [&] { model->notifyModifiedAll(space, nullptr); }, true},
        {"invalidates everything", [&] { model->invalidate(ZxGsModel::kHintAll); }, true},
        {"adds another one", [&] { add(); }, true},
        {"is erased", [&] { db.erase(entity->objectId()); }, false},
        {"erases its neighbours",
         [&] {
             db.erase(before->objectId());
             db.erase(behind->objectId());
         },
         true},
        {"erases its block", [&] { model->eraseRoot(space); }, true},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        bool acted = false;
        entity->world = {[&](auto&, auto&) {
            // Acts in the first draw alone. A change made by every draw would call for another
            // draw each time, and the scene would never come to rest.
            if (!std::exchange(acted, true))
                test.act();
        }};
        // Makes the node invalid, so that the script runs even if the last case left everything up
        // to date.
        entity->changed();
        drawTwice();
        EXPECT_TRUE(acted);
        EXPECT_EQ(entity->openCount(), 0);
        EXPECT_EQ(findNodeForDrawable(entity) != nullptr, test.survives);
        // The script refers to locals of this round and must not outlive it.
        entity->world.clear();
        if (!test.survives) {
            // Back again, for the next case.
            db.erase(entity->objectId(), false);
            drawTwice();
        }
    }
}

// The entity draws itself, and also another one that draws it back. Both circles have to end, and
// each entity is asked for its content just once although it is reached by several ways.
TEST_P(MisbehavingEntityTest, DrawsItself) {
    Entity* other = add();
    entity->world = {script::draw(entity), script::draw(other)};
    other->world = {script::draw(entity)};
    drawTwice();
    EXPECT_EQ(entity->worldDraws, 1);
    EXPECT_EQ(other->worldDraws, 1);
}

// With two inserts a level the last entity would stand in 2^40 places, about a million millions,
// so the expansion has to stop somewhere. With one insert a level it is just as deep but has a
// single place, which must not fall victim to that limit.
TEST_P(MisbehavingEntityTest, InsertsMoreThanAnyMachineShows) {
    /// Forty blocks, each of which inserts the next one so many times. Answers what stands in the last one.
    const auto nest = [&](int times) {
        ZxDbObjectId around; // model space
        for (int level = 0; level < 40; ++level) {
            ZxDbBlockTableRecord* block = db.addBlock(L"Level");
            for (int i = 0; i < times; ++i)
                add(around)->world = {script::draw(block)};
            around = block->objectId();
        }
        return add(around);
    };
    // Counts the places in the instance tree whose node is that of the given entity. The lambda is
    // handed to itself in order to recurse.
    const auto places = [&](const Entity* shown) {
        const GsNode* const wanted = findNodeForDrawable(shown);
        int count = 0;
        const auto search = [&](const auto& self, const GsNodeInstance& place) -> void {
            count += place.node() == wanted;
            for (const GsNodeInstance* child = place.firstChildItem(); child; child = child->nextChildItem())
                self(self, *child);
        };
        search(search, *view->entries(ZxGsModel::kMain).front()->root->root());
        return count;
    };
    // Both chains start in model space, the endless one first, so the deep one also shows that
    // what comes behind is still reached.
    const Entity *endless = nest(2), *deep = nest(1);
    draw();
    const auto shown = places(endless);
    EXPECT_GT(shown, 10'000);
    EXPECT_EQ(places(deep), 1);
    // Building everything anew must cut at the same point, or the picture would change without a
    // change of the drawing.
    model->invalidate(ZxGsModel::kHintAll);
    draw();
    EXPECT_EQ(places(endless), shown);
    EXPECT_EQ(places(deep), 1);
}

// A refusal costs the entity its drawing but not its neighbour's.
TEST_P(MisbehavingEntityTest, CannotBeOpened) {
    entity->refuseOpen = true;
    drawTwice();
    EXPECT_EQ(entity->worldDraws, 0);
    EXPECT_EQ(behind->worldDraws, 1);
    entity->refuseOpen = false;
    // Nothing has notified the model that the entity can be opened now, so this draw leaves it
    // alone. The invalidation brings its first draw and the neighbour's second.
    draw();
    model->invalidate(ZxGsModel::kHintAll);
    draw();
    EXPECT_EQ(entity->worldDraws, 1);
    EXPECT_EQ(behind->worldDraws, 2);
}

// Closing comes after drawing, so a notification from there must not make the fresh node invalid
// again; otherwise each draw would cause the next.
TEST_P(MisbehavingEntityTest, NotifiesWhenItIsClosed) {
    entity->onClose = [](ZxDbObject& object) { object.changed(); };
    drawTwice();
    const int draws = entity->worldDraws;
    drawTwice();
    EXPECT_EQ(entity->worldDraws, draws);
    EXPECT_TRUE(findNodeForDrawable(entity)->isValid());
}

TEST_P(MisbehavingEntityTest, VisibilityComesAndGoes) {
    entity->flags = kEntity | kInvisible;
    drawTwice();
    EXPECT_EQ(entity->worldDraws, 0);
    entity->flags = kEntity;
    // Changing the flags alone tells the model nothing; the notification makes it ask again.
    entity->changed();
    drawTwice();
    EXPECT_EQ(entity->worldDraws, 1);
}

TEST_P(MisbehavingEntityTest, ModelGoesWhileWorkIsQueued) {
    walkOnce();
    // This reference keeps the node readable after the model has gone.
    const GsPtr<GsNode> kept = findNodeForDrawable(space);
    view->erase(space);
    // Leaves null behind, so that the fixture's destructor doesn't delete the model a second time.
    kernel->deleteModel(std::exchange(model, nullptr));
    // Jobs that were started still have to finish and close their entities.
    while (view->jobsInFlight() > 0)
        GsMainThread::runRequests(10);
    EXPECT_EQ(findNodeForDrawable(entity), nullptr);
    EXPECT_EQ(findNodeForDrawable(space), nullptr);
    EXPECT_TRUE(kept->hasFlag(GsNodeFlag::kErased));
    EXPECT_EQ(entity->openCount(), 0);
}

TEST_P(MisbehavingEntityTest, ViewGoesWhileWorkIsQueued) {
    entity->worldComplete = false; // draws for each view
    walkOnce();
    kernel->deleteView(view);
    // Takes the place of the deleted view, so that walks and the fixture's destructor use the new
    // one.
    view = static_cast<GsView*>(kernel->createView());
    ASSERT_TRUE(view->add(space, model));
    node = findNodeForDrawable(space);
    drawTwice();
    for (const Entity* shown : {before, entity, behind}) {
        EXPECT_TRUE(findNodeForDrawable(shown)->isValid());
        EXPECT_EQ(shown->openCount(), 0);
    }
    EXPECT_GT(entity->viewportDraws, 0);
}

INSTANTIATE_TEST_SUITE_P(InlineAndThreaded, MisbehavingEntityTest, testing::Bool());

} // namespace
