/*
 * Checks a view from its rectangles and clip regions to the scenes it walks on an update. Each
 * test starts with a new view and gives it models, entities and, where something is to be drawn, a
 * renderer without a device. Changes are made through the view or its models, and the effect is
 * read from stamps, from the validity of the view and from how often an entity was asked to draw.
 * Several tests repeat a call on purpose, because doing the same thing twice must cost nothing or
 * be reported as no change.
 */
#include "view/GsView.h"

#include "common/GsGlobals.h"
#include "common/GsViewStampTable.h"
#include "host/ZxArray.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbExtents.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxGiVisualStyle.h"
#include "model/GsModel.h"
#include "scene/state/GsTraitsStack.h"
#include "support/ScriptedEntity.h"
#include "view/GsDevice.h"
#include "view/GsRenderer.h"

#include <gtest/gtest.h>

namespace {

// The framework builds a new fixture for each test, so no model, clip region or camera setting
// passes from one test to the next.
class GsViewTest : public testing::Test {
protected:
    // Without a database the model stands for loose drawables only. The caller must hold on to the
    // returned pointer for as long as it uses the model.
    GsPtr<GsModel> makeModel(ZxGsModel::RenderType type, ZxDbDatabase* database = nullptr) {
        return new GsModel(type, database, &zxdbOpenDrawable, &zxdbCloseDrawable);
    }
    /// Lets the view draw, without a device behind it.
    void attach(int32_t width, int32_t height) {
        // The corners of the rectangle are pixels that belong to it, hence the minus one: a width
        // of 200 runs from 0 to 199.
        const ZxGsDCRect rect{0, 0, width - 1, height - 1};
        view->setViewport(rect);
        auto renderer = std::make_unique<GsRenderer>(rect, rect, GsDevice::kOffscreen);
        // This has to happen before the move below, after which the local pointer is empty.
        renderer->setView(view.get());
        view->setRenderer(std::move(renderer));
    }
    void update() { view->updateOnDevice(nullptr); }

    std::unique_ptr<GsView> view = std::make_unique<GsView>();
};

/// Frames that walked a scene.
int walks = 0;
// Adding the flag counts a frame once, where it begins; a call with 0 adds nothing. The counter is
// a global because the callback is a plain function without a context, and a test must reset it
// before counting.
void countWalk(ZxGsView*, uint8_t begins) { walks += begins; }

// Leaves out the rectangle's stamp, so that two rectangles compare as equal by their coordinates
// alone.
std::array<int32_t, 4> numbers(const ZxGsDCRect& rect) { return {rect.left, rect.bottom, rect.right, rect.top}; }

} // namespace

TEST_F(GsViewTest, RectanglesFollowTheDevice) {
    struct Case {
        ZxGePoint2d lowerLeft, upperRight;
        std::array<int32_t, 4> rect, clipped;
    };
    const std::array<int32_t, 4> empty = numbers({});
    // Fractions are scaled by the size less one and rounded: on 640 by 480, 0.5 gives 319.5 and so
    // 320, and 1.5 gives 958.5 and so 959. Clipping then cuts at 639 and 479, and a view wholly
    // outside ends with the empty rectangle.
    const Case cases[] = {
        {{0, 0}, {1, 1}, {0, 0, 639, 479}, {0, 0, 639, 479}},
        {{0.5, 0}, {1.5, 1}, {320, 0, 959, 479}, {320, 0, 639, 479}},
        {{2, 2}, {3, 3}, {1278, 958, 1917, 1437}, empty},
    };
    for (const Case& c : cases) {
        view->setViewportFromPoints(c.lowerLeft, c.upperRight);
        updateViewDeviceRect(*view, 640, 480);
        EXPECT_EQ(numbers(view->viewport().rect), c.rect);
        EXPECT_EQ(numbers(view->viewport().clippedRect), c.clipped);
        EXPECT_EQ(view->viewport().isClipped, c.rect != c.clipped);
    }
    // Applying the same size again must not make the rectangle look changed, while the view itself
    // still gets a newer stamp.
    const uint64_t rectStamp = view->viewport().rect.stamp;
    const uint64_t viewStamp = GsViewStampTable::stampOf(view.get());
    updateViewDeviceRect(*view, 640, 480);
    EXPECT_EQ(view->viewport().rect.stamp, rectStamp);
    EXPECT_GT(GsViewStampTable::stampOf(view.get()), viewStamp);
}

TEST_F(GsViewTest, ClipRegionsAreKeptInDevicePixelsAndCutToTheView) {
    view->setViewport({10, 20, 110, 220});
    // With no region set, the view's own rectangle decides, and its last pixel is still inside.
    EXPECT_TRUE(view->pointInClipRegion(110, 220));
    EXPECT_FALSE(view->pointInClipRegion(111, 100));
    const uint32_t count = 4;
    const ZxGsDCPoint square[] = {{0, 0}, {50, 0}, {50, 50}, {0, 50}};
    GsViewportBlock& block = view->viewport();
    EXPECT_TRUE(block.setClipRegion(1, &count, square));
    // The same region again is no change, which the return value reports.
    EXPECT_FALSE(block.setClipRegion(1, &count, square));
    // The point lies outside the view, which begins at (10, 20). Once a region is set, it alone
    // answers this question.
    EXPECT_TRUE(view->pointInClipRegion(5, 5));
    EXPECT_FALSE(view->pointInClipRegion(60, 60));
    // Finds the upper right end of the region that drawing uses, which is counted from the view's
    // corner: 50 - 10 = 40 and 50 - 20 = 30.
    const auto extent = [&] {
        double right = 0, top = 0;
        for (int i = 0; i < block.drawViewClip()->point_count(); ++i) {
            right = std::max(right, block.drawViewClip()->points()[i].x);
            top = std::max(top, block.drawViewClip()->points()[i].y);
        }
        return std::pair(right, top);
    };
    ASSERT_TRUE(block.drawViewClip());
    // The four corners and the first one again.
    EXPECT_EQ(block.drawViewClip()->point_count(), 5) << "closed";
    EXPECT_EQ(extent(), std::pair(40.0, 30.0));
    // Moving the view's left side to 20 leaves 50 - 20 = 30, although the region was not set anew.
    // It is kept in device pixels and cut again for the new rectangle.
    view->setViewport({20, 20, 110, 220});
    EXPECT_EQ(extent(), std::pair(30.0, 30.0)) << "follows the view";
    // Each axis has its own factor: the corner (50, 50) goes to (100, 25).
    EXPECT_TRUE(block.scaleClipRegion(2, 0.5f));
    EXPECT_EQ(block.deviceClip()->points()[2].x, 100);
    EXPECT_EQ(block.deviceClip()->points()[2].y, 25);
    view->removeClipRegion();
    // With no region left there is nothing to scale, so the call reports false.
    EXPECT_FALSE(block.scaleClipRegion(2, 2));
}

TEST_F(GsViewTest, ListsItsModelsInOrderAndLeadsWithTheOneThatHasADatabase) {
    ZxDbDatabase database;
    const GsPtr<GsModel> plain = makeModel(ZxGsModel::kMain);
    const GsPtr<GsModel> main = makeModel(ZxGsModel::kMain, &database);
    const GsPtr<GsModel> third = makeModel(ZxGsModel::kDirect);
    const GsPtr<GsModel> seventh = makeModel(ZxGsModel::kDirect);
    const GsPtr<GsModel> fifth = makeModel(ZxGsModel::kDirect);
    // The order values differ from the order of adding: 3, 7, 5 must be listed as 3, 5, 7, which
    // puts the fifth in the middle.
    third->setOrderValue(3);
    seventh->setOrderValue(7);
    fifth->setOrderValue(5);
    ScriptedEntity<> entities[5];
    GsModel* order[] = {plain.get(), main.get(), third.get(), seventh.get(), fifth.get()};
    for (int i = 0; i < 5; ++i)
        ASSERT_TRUE(view->add(&entities[i], order[i]));
    // The plain model was added first, but the one with a database is preferred.
    EXPECT_EQ(view->mainModel(), main.get());
    const auto& direct = view->entries(ZxGsModel::kDirect);
    ASSERT_EQ(direct.size(), 3u);
    EXPECT_EQ(direct[1]->model, fifth);
    EXPECT_EQ(view->modelOf(&entities[3]), seventh.get());
    ZxArray<ZxGsModel*> all;
    view->getModels(all);
    EXPECT_EQ(all.length(), 5);

    EXPECT_TRUE(view->erase(&entities[2]));
    EXPECT_FALSE(view->erase(&entities[2]));
    EXPECT_TRUE(view->eraseModel(main.get()));
    // The plain model is still in the view at this point, yet it does not step in as the main one.
    EXPECT_EQ(view->mainModel(), nullptr);
    view->eraseAll();
    EXPECT_EQ(view->modelOf(&entities[0]), nullptr);
    EXPECT_FALSE(view->isValid());
}

TEST_F(GsViewTest, PendingChangesOfOneNodeMergeAndKeepTheOrderOfTheirModels) {
    const GsPtr<GsModel> model = makeModel(ZxGsModel::kDirect);
    const GsPtr<GsModel> later = makeModel(ZxGsModel::kDirect);
    model->setOrderValue(1);
    later->setOrderValue(2);
    // These only lend two distinct addresses to stand for nodes.
    int nodes[2];
    const auto change = [&](uint32_t kind, const GsPtr<GsModel>& owner, int node) {
        // The local pointer ends with the lambda, so the list has to keep the record alive by
        // itself.
        GsPtr<GsChangeRecord> record(new GsChangeRecord);
        record->kind = kind;
        record->model = owner.get();
        record->node = reinterpret_cast<GsNode*>(&nodes[node]);
        view->addPendingChange(record.get());
    };
    const auto& changes = view->invalidation().types[ZxGsModel::kDirect].changes;
    // Seven calls leave four records. The repeated kinds 1 and 2 of the first node merge into one
    // each, and kind 3 of the second node is taken over by the kind 1 that follows. The record of
    // the later model was added first but comes last, because its model has the higher order
    // value.
    change(1, later, 0);
    change(1, model, 0);
    change(1, model, 0);
    change(2, model, 0);
    change(2, model, 0);
    change(3, model, 1);
    change(1, model, 1);
    ASSERT_EQ(changes.size(), 4u);
    EXPECT_EQ(changes[0]->kind, 1u);
    EXPECT_EQ(changes[1]->kind, 2u);
    EXPECT_EQ(changes[2]->kind, 1u) << "the weaker change becomes a full one";
    EXPECT_EQ(changes[3]->model, later.get());
    view->dropPendingChanges(reinterpret_cast<GsNode*>(&nodes[0]), model.get());
    // Only two of the four records match both the node and the model, yet one is left: the call
    // takes away more than exact matches.
    EXPECT_EQ(changes.size(), 1u);
    // When everything is to be redrawn, single changes have nothing to add and are dropped.
    view->invalidateAll();
    EXPECT_TRUE(changes.empty());
}

TEST_F(GsViewTest, AVisualStyleComesFromOneSourceAtATime) {
    ZxGiVisualStyle style(8), answer;
    EXPECT_FALSE(view->visualStyle(answer));
    view->setVisualStyle(style);
    EXPECT_TRUE(view->visualStyle(answer));
    const uint64_t stamp = view->visualStyleStamp();
    // An equal style keeps the stamp, so whatever was built from it stays usable.
    view->setVisualStyle(style);
    EXPECT_EQ(view->visualStyleStamp(), stamp);
    // The id replaces the style given by value, and setting a value below clears the id again. A
    // view never answers with both.
    view->setVisualStyleId(ZxDbObjectId(77));
    EXPECT_FALSE(view->visualStyle(answer));
    view->setVisualStyle(style);
    EXPECT_TRUE(view->visualStyleId().isNull());
}

TEST_F(GsViewTest, ExcludedLayersAreStampedAndToldToTheModel) {
    ZxDbDatabase database;
    ScriptedEntity<> entity;
    const GsPtr<GsModel> model = makeModel(ZxGsModel::kMain, &database);
    view->add(&entity, model.get());
    const ZxDbObjectId layer(5), other(6);
    view->excludeLayer(layer);
    EXPECT_TRUE(view->isLayerExcluded(layer));
    EXPECT_FALSE(view->isLayerExcluded(other));
    EXPECT_TRUE(model->layerIdSets().contains(layer));
    // Taken while the layer is excluded. Letting it back in is a change too, so the stamp must
    // grow rather than return to an earlier value.
    const uint64_t stamp = view->layerExclusionStamp(layer);
    view->clearExcludedLayers();
    EXPECT_FALSE(view->isLayerExcluded(layer));
    EXPECT_FALSE(model->layerIdSets().contains(layer));
    EXPECT_GT(view->layerExclusionStamp(layer), stamp);
}

TEST_F(GsViewTest, CameraCommandsFitBoxesAndWindows) {
    view->setViewport({0, 0, 100, 100});
    view->setView({0, 0, 10}, {0, 0, 0}, {0, 1, 0}, 2, 2, ZxGsView::kParallel);
    view->zoomToExtents({20, 20, 0}, {30, 30, 0});
    // The box is 10 units high on 100 pixels, or 0.1 per pixel, so six pixels of margin add 0.6.
    EXPECT_NEAR(view->fieldHeight(), 10.6, 1e-9); // three pixels of margin on either side
    EXPECT_NEAR(view->target().x, 25, 1e-9);
    EXPECT_TRUE(view->pointInView({21, 29, 0}));
    EXPECT_FALSE(view->pointInView({40, 25, 0}));
    EXPECT_TRUE(view->extentsInView({20, 20, 0}, {30, 30, 0}));
    // The view reaches from the centre at 25 to 25 + 5.3 = 30.3, so a box up to 31 no longer fits.
    EXPECT_FALSE(view->extentsInView({20, 20, 0}, {31, 30, 0}));

    for (const ZxGsView::Projection kind : {ZxGsView::kParallel, ZxGsView::kPerspective}) {
        view->setView({0, 0, 10}, {0, 0, 0}, {0, 1, 0}, 10, 10, kind);
        const ZxGePoint3d corner(2, 3, 0);
        const ZxGePoint3d before = view->worldToDeviceMatrix() * corner;
        // The window around the corner fills the view afterwards.
        view->zoomToWindow({before.x - 10, before.y - 10}, {before.x + 10, before.y + 10});
        const ZxGePoint3d after = view->worldToDeviceMatrix() * corner;
        EXPECT_NEAR(after.x, 50.5, 1e-6) << kind;
        EXPECT_NEAR(after.y, 50.5, 1e-6) << kind;
        // The window takes 20 of the view's 100 pixels, so the field shrinks from 10 to 10 * 20 /
        // 100 = 2.
        EXPECT_NEAR(view->fieldWidth(), 2, 1e-9) << kind;
    }
    // A perspective keeps its lens and its direction, and goes where the box fills the view.
    const ZxGeVector3d sight = ZxGePoint3d() - ZxGePoint3d(30, -40, 50);
    // The small box draws the eye close. The tall one reaches above the eye's first height of 50,
    // so the camera has to back away.
    for (const double height : {0.01, 100.}) {
        view->setView({30, -40, 50}, {0, 0, 0}, {0, 0, 1}, 10, 10, ZxGsView::kPerspective);
        view->zoomToExtents({0, 0, 0}, {.01, .01, height});
        const ZxGeVector3d now = view->target() - view->position();
        EXPECT_TRUE(now.normal().isEqualTo(sight.normal())) << height;
        // Field height over distance to the target is what the lens keeps, whatever the two values
        // are.
        EXPECT_NEAR(view->fieldHeight() / now.length(), 10 / sight.length(), 1e-9) << height;
        EXPECT_TRUE(view->extentsInView({0, 0, 0}, {.01, .01, height})) << height;
        // A box a fifth taller must not fit, which shows that the view closes tightly around the
        // box and does not merely contain it.
        EXPECT_FALSE(view->extentsInView({0, 0, 0}, {.01, .01, height * 1.2})) << height;
    }
    view->setView({0, 0, 10}, {0, 0, 0}, {0, 1, 0}, 10, 10, ZxGsView::kPerspective);
    EXPECT_FALSE(view->pointInView({0, 0, 20})) << "behind the eye";
    EXPECT_FALSE(view->extentsInView({0, 0, 0}, {.1, .1, 20}));
    // Refused as too large, so the distance stays at 0. Asking for the refusal also clears it,
    // which is why the second question is answered with false.
    view->setFrontClipDistance(2e13);
    EXPECT_EQ(view->frontClipDistance(), 0);
    EXPECT_TRUE(view->takeRefusedChange());
    EXPECT_FALSE(view->takeRefusedChange());
    // A point has a middle, but no size; a window without an area shows nothing.
    const double width = view->fieldWidth();
    view->zoomToExtents({5, 6, 0}, {5, 6, 0});
    EXPECT_FALSE(view->takeRefusedChange());
    EXPECT_NEAR((view->target() - ZxGePoint3d(5, 6, 0)).length(), 0, 1e-9);
    view->zoomToWindow({5, 5}, {5, 5});
    EXPECT_TRUE(view->takeRefusedChange());
    // Covers both calls above: centring on a point moves the target but keeps the field, and the
    // refused window changes nothing.
    EXPECT_EQ(view->fieldWidth(), width);
}

TEST_F(GsViewTest, AnUpdateWalksWhatChangedAndNothingElse) {
    attach(200, 100);
    const GsPtr<GsModel> model = makeModel(ZxGsModel::kDirect);
    ScriptedEntity<> entity;
    entity.world = {script::line({0, 0, 0}, {1, 1, 0})};
    ASSERT_TRUE(view->add(&entity, model.get()));
    update();
    EXPECT_EQ(entity.worldDraws, 1);
    EXPECT_TRUE(view->isValid());
    const uint64_t walked = view->updateStamp();
    // Nothing has changed, so the entity is not asked again, but the update still leaves a newer
    // stamp.
    update();
    EXPECT_EQ(entity.worldDraws, 1);
    EXPECT_GT(view->updateStamp(), walked);
    EXPECT_FALSE(view->isCameraChanged());
    view->setFrontClipDistance(7);
    update();
    // The answer belongs to the latest update: true for the one that first sees the new clip
    // distance, false again after the next.
    EXPECT_TRUE(view->isCameraChanged()) << "asked by what the host draws";
    update();
    EXPECT_FALSE(view->isCameraChanged());

    // The callbacks are global. This one has to be taken out at the end, or frames of other tests
    // would be counted too.
    GsGlobals::get().frameCallbacks.insert(&countWalk);
    walks = 0;
    update();
    EXPECT_EQ(walks, 0) << "nothing to draw";
    // The view covers 200 by 100 pixels, so this rectangle misses it and must not cause a walk.
    view->invalidateRect({300, 300, 400, 400});
    update();
    EXPECT_EQ(walks, 0) << "outside the view";
    view->invalidateRect({10, 10, 20, 20});
    EXPECT_FALSE(view->isValid());
    update();
    EXPECT_EQ(walks, 1);
    EXPECT_TRUE(view->isValid());
    GsGlobals::get().frameCallbacks.erase(&countWalk);
}

TEST_F(GsViewTest, CopiesShowTheSameWithoutDisturbingTheOriginal) {
    attach(200, 100);
    const GsPtr<GsModel> model = makeModel(ZxGsModel::kDirect);
    ScriptedEntity<> entity;
    view->add(&entity, model.get());
    view->setView({1, 2, 3}, {0, 0, 0}, {0, 1, 0}, 5, 6, ZxGsView::kPerspective);
    ZxDbDatabase database;
    const ZxDbObjectId frozen = database.addLayer(L"Frozen", ZxCmEntityColor())->objectId();
    view->excludeLayer(frozen);
    // Begun before cloning, to show that the copy takes over camera, layers and models but not the
    // running interaction.
    view->beginInteractivity(0);
    std::unique_ptr<GsView> copy(static_cast<GsView*>(view->clone(true, 2)));
    EXPECT_TRUE(copy->isLayerExcluded(frozen));
    EXPECT_TRUE(view->isInteractive());
    EXPECT_FALSE(copy->isInteractive());
    EXPECT_EQ(copy->ownerView(), view.get());
    EXPECT_EQ(copy->fieldWidth(), 5);
    EXPECT_EQ(copy->modelOf(&entity), model.get());
    // Destroying the copy must not detach the model from the original, which still lists the
    // entity.
    copy.reset();
    EXPECT_EQ(view->modelOf(&entity), model.get());
    view->endInteractivity();
}

TEST_F(GsViewTest, TheMainSceneIsWalkedOnlyWhenSomethingInItWaits) {
    ZxDbDatabase database;
    // The database takes over the entity, and the plain pointer serves only to read its counters.
    auto* entity = database.addEntity(std::make_unique<ScriptedEntity<>>());
    entity->world = {script::line({0, 0, 0}, {1, 1, 0})};
    attach(200, 100);
    const GsPtr<GsModel> model = makeModel(ZxGsModel::kMain, &database);
    ASSERT_TRUE(view->add(entity, model.get()));
    update();
    EXPECT_EQ(entity->worldDraws, 1);
    EXPECT_TRUE(view->isValid());
    EXPECT_FALSE(view->isUpdatePending());

    // Runs an update and tells whether it walked the root. The reference reads the stamp anew
    // after the update, while the copy keeps the value from before.
    const auto isRootWalked = [&] {
        const uint64_t& walked = view->entries(ZxGsModel::kMain).front()->walkedStamp;
        const uint64_t former = walked;
        update();
        return walked != former;
    };
    // A camera change needs a new picture, but the main scene's contents are as they were, so the
    // root is not walked.
    view->setView({0, 0, 10}, {1, 0, 0}, {0, 1, 0}, 4, 2, ZxGsView::kParallel);
    EXPECT_FALSE(isRootWalked()) << "the camera alone";
    model->notifyModifiedById(entity, {}, 3);
    EXPECT_TRUE(isRootWalked());
    EXPECT_EQ(entity->worldDraws, 2);
    // The one notice was used up by the walk before, so a further update finds nothing waiting.
    EXPECT_FALSE(isRootWalked());
}
