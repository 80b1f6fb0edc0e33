/*
 * Builds a small scene of database, model and view, and walks it without a device. Construction
 * links the database to the model and shows model space in the view; add puts scripted entities
 * into the drawing. draw repeats walkOnce and serves the main thread's requests until no job and
 * no packet is left. ModelFixture runs the same scene as a parameterised test.
 */
#pragma once

#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbDatabase.h"
#include "kernel/GsKernelFixture.h"
#include "model/GsModel.h"
#include "model/GsStdGenericNode.h"
#include "model/regeneration/GsMainThread.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsViewModelEntry.h"
#include "scene/state/GsTraitsStack.h"
#include "support/ScriptedEntity.h"
#include "view/GsView.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

/// A drawing whose model space is shown by one view without a device, with the drawing bridge's threading off or on.
/// The model hears of all changes of the database.
struct ModelScene {
    using Entity = ScriptedEntity<>;

    // The node of model space can be looked up once the view shows it, hence the last place.
    explicit ModelScene(bool threaded) : kernel(threaded) {
        kernel->setModelForKey(&db, model, 0);
        EXPECT_TRUE(view->add(space, model));
        node = findNodeForDrawable(space);
    }
    ~ModelScene() {
        kernel->deleteView(view);
        kernel->deleteModel(model);
    }

    // The database owns the entity; the pointer is for looking at it and changing its script.
    // Without a block it lands in model space.
    Entity* add(ZxDbObjectId block = {}) { return db.addEntity(std::make_unique<Entity>(), {}, block); }

    /// One walk over the scene.
    void walkOnce() {
        const GsDoor door; // as the view that walks
        GsView& shown = *view;
        GsViewWalk& walk = shown.walk();
        GsViewEntry& entry = *shown.entries(ZxGsModel::kMain).front();
        if (walk.renditions.empty())
            walk.renditions.emplace_back();
        // These hold for the time of the walk and are reset below, so the view keeps no pointers
        // to the model or the entry between walks.
        walk.model = model;
        walk.entry = &entry;
        walk.adapters = model->findViewEntry(shown);
        shown.traits().beginInstanceStack(entry.root->root(), node.get());
        node->draw(shown);
        shown.traits().beginInstanceStack(nullptr, nullptr);
        walk.model = nullptr;
        walk.entry = nullptr;
        walk.adapters = nullptr;
    }
    /// Walks until everything that was regenerated is shown.
    void draw() {
        for (bool busy = true; busy;) {
            walkOnce();
            // Looked at before the jobs are waited for: a walk that started some needs another one
            // after it to take up their results. The last round therefore finds nothing to do.
            busy = view->jobsInFlight() > 0 || view->walk().lastPacket;
            view->walk().lastPacket = nullptr;
            while (view->jobsInFlight() > 0)
                GsMainThread::runRequests(10);
        }
    }

    // The order matters: the initialisers further down use the kernel and the database, which are
    // also destroyed after everything that refers to them.
    GsKernelFixture kernel;
    ZxDbDatabase db;
    ZxDbBlockTableRecord* space = openedSpace();
    GsModel* model =
        static_cast<GsModel*>(kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable));
    GsView* view = static_cast<GsView*>(kernel->createView());
    GsPtr<GsNode> node;

private:
    // Opens the record just to get at its address and closes it at once, so that it doesn't count
    // as open while the scene is drawn.
    ZxDbBlockTableRecord* openedSpace() {
        ZxDbBlockTableRecord* opened = nullptr;
        EXPECT_EQ(zxdbOpenObject(opened, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
        opened->close();
        return opened;
    }
};

class ModelFixture : public testing::TestWithParam<bool>, protected ModelScene {
protected:
    // The parameter turns threading on: false is inline, true is threaded.
    ModelFixture() : ModelScene(GetParam()) {}
};
