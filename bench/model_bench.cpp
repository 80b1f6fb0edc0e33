// What an entity costs from its first draw over a change to its end, in drawings of growing size.

#include "capture/GsTraitsStack.h"
#include "drawables/GsViewModelEntry.h"
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "kernel/GsExports.h"
#include "model/GsModel.h"
#include "model/GsNodeRegistry.h"
#include "view/GsView.h"

#include <benchmark/benchmark.h>

#include <memory>

namespace {

struct Drawing {
    Drawing() {
        DBRMInit();
        kernel.reset(AcquireGraphicsKernel());
        model =
            static_cast<GsModel*>(kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable));
        view = static_cast<GsView*>(kernel->createView());
        kernel->setModelForKey(&db, model, 0);
        zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead);
        view->add(space, model);
    }
    ~Drawing() {
        space->close();
        kernel->deleteView(view);
        kernel->deleteModel(model);
    }
    void draw() {
        GsViewWalk& walk = view->walk();
        GsViewEntry& entry = *view->entries(ZxGsModel::kMain).front();
        if (walk.renditions.empty())
            walk.renditions.emplace_back();
        walk.model = model;
        walk.adapters = model->findViewEntry(*view);
        GsNode* node = findNodeForDrawable(space);
        view->traits().beginInstanceStack(entry.root->root(), node, 0);
        node->draw(*view);
        view->traits().beginInstanceStack(nullptr, nullptr, 0);
        walk.adapters = nullptr;
        walk.model = nullptr;
    }

    std::unique_ptr<ZxQorIntGraphicsKernel> kernel;
    ZxDbDatabase db;
    ZxDbBlockTableRecord* space = nullptr;
    GsModel* model = nullptr;
    GsView* view = nullptr;
};

void entityLife(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        auto drawing = std::make_unique<Drawing>();
        std::vector<ZxDbEntity*> entities;
        for (int64_t i = 0; i < state.range(0); ++i)
            entities.push_back(drawing->db.addEntity([](ZxGiWorldDraw&) { return true; }));
        state.ResumeTiming();
        drawing->draw();
        for (ZxDbEntity* entity : entities)
            entity->changed();
        drawing->draw();
        for (ZxDbEntity* entity : entities)
            drawing->db.erase(entity->objectId());
        drawing->draw();
        state.PauseTiming();
        drawing = nullptr;
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(entityLife)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond)->Iterations(1);

} // namespace

BENCHMARK_MAIN();
