// What an entity costs from its first draw over a change to its end, in drawings of growing size.

#include "Measure.h"
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "kernel/GsExports.h"
#include "model/GsModel.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsViewModelEntry.h"
#include "scene/state/GsTraitsStack.h"
#include "view/GsView.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <memory>
#include <vector>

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

/// What each step of a drawing's life costs, in nanoseconds an entity: flat over the sizes.
void entityLife(benchmark::State& state) {
    const ZxGePoint3d ends[] = {{0, 0, 0}, {1, 0, 0}};
    for (auto _ : state) {
        auto drawing = std::make_unique<Drawing>();
        std::vector<ZxDbEntity*> entities;
        auto last = std::chrono::steady_clock::now();
        const auto step = [&](const char* name) {
            const auto now = std::chrono::steady_clock::now();
            state.counters[name] = double(std::chrono::nanoseconds(now - last).count()) / double(state.range(0));
            last = now;
        };
        drawing->draw();
        for (int64_t i = 0; i < state.range(0); ++i)
            entities.push_back(drawing->db.addEntity([&](ZxGiWorldDraw& draw) {
                draw.geometry().polylineWithNormal(2, ends, nullptr, -1);
                return true;
            }));
        step("1 add");
        drawing->draw();
        step("2 first walk");
        drawing->draw();
        step("3 unchanged");
        for (ZxDbEntity* entity : entities)
            entity->changed();
        step("4 change");
        drawing->draw();
        step("5 changed walk");
        for (ZxDbEntity* entity : entities)
            drawing->db.erase(entity->objectId());
        step("6 erase");
        drawing = nullptr;
        step("7 end");
    }
}
BENCHMARK(entityLife)
    ->RangeMultiplier(10)
    ->Range(amount(1000), amount(100000))
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);

} // namespace

BENCHMARK_MAIN();
