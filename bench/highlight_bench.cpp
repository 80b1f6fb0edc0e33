// Highlighting 10,000 of 100,000 polylines in one go: what each costs the host, the frame that shows them, and frames
// afterwards.
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "host/ZxGsDevice.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxGsView.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "host/ZxQorIntModel.h"
#include "kernel/GsExports.h"
#include "windows/Window.h"

#include <chrono>
#include <cstdio>
#include <functional>
#include <vector>

namespace {

constexpr int kWidth = 1280, kHeight = 960, kEntities = 100000, kHighlighted = 10000;

double milliseconds(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

void measure(bool threaded) {
    Spanlet::global()->setThreaded(threaded);
    ZxQorIntGraphicsKernel* kernel = AcquireGraphicsKernel();
    windows::Window window(kWidth, kHeight);
    {
        ZxDbDatabase db;
        ZxGsDevice* device = kernel->createDevice(&window, 0);
        device->setBackgroundColor(0xFF000000);
        ZxGsModel* model = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
        auto* highlights = static_cast<ZxQorIntModel*>(
            kernel->createModel(ZxGsModel::kHighlight, &db, &zxdbOpenDrawable, &zxdbCloseDrawable));
        kernel->setModelForKey(&db, model, 0);
        ZxGsView* view = kernel->createView();
        view->setViewport({0, 0, kWidth - 1, kHeight - 1});
        device->add(view);
        view->setView({kWidth / 2, kHeight / 2, 10}, {kWidth / 2, kHeight / 2, 0}, {0, 1, 0}, kWidth, kHeight,
                      ZxGsView::kParallel);
        std::vector<ZxArray<ZxGsDrawableLink>> paths;
        for (int i = 0; i < kEntities; ++i) {
            const double x = i % 400 * 3.2, y = i / 400 * 3.8;
            auto* entity = db.addEntity([x, y](ZxGiWorldDraw& draw) {
                const ZxGePoint3d points[] = {{x, y, 0}, {x + 2, y, 0}, {x + 2, y + 2, 0}};
                draw.geometry().polylineWithNormal(3, points, nullptr, -1);
                return true;
            });
            if (i % (kEntities / kHighlighted) == 0) {
                paths.emplace_back().append({db.modelSpace(), nullptr, nullptr});
                paths.back().append({entity->objectId(), entity, nullptr});
            }
        }
        ZxDbBlockTableRecord* space = nullptr;
        zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead);
        view->add(space, model);
        space->close();
        ZxGiDrawable* root = highlights->createHighlightDrawable(nullptr, 0, 0, view);
        view->add(root, highlights);
        const auto draw = [&] { device->update(nullptr, false); };
        draw();

        constexpr auto kHalo = GS::HighlightStyle(6);
        const double asked = milliseconds([&] {
            for (const auto& path : paths)
                highlights->highlightPath(path, 0, kHalo, view, false, false);
        });
        const double shown = milliseconds(draw);
        const double one = milliseconds([&] {
            highlights->unhighlightPath(paths.front(), 0, view);
            draw();
        });
        const double gone = milliseconds([&] {
            highlights->unhighlightAll(view);
            draw();
        });
        const double single = milliseconds([&] {
            highlights->highlightPath(paths.front(), 0, kHalo, view, false, false);
            draw();
        });
        std::printf("%-10s %8.2f us an entity for the host, %7.2f ms to show all, %7.2f ms to take one away, "
                    "%7.2f ms to take all away, %6.2f ms to show one\n",
                    threaded ? "threaded" : "in place", asked * 1000 / kHighlighted, shown, one, gone, single);

        view->erase(root);
        highlights->destroyHighlightDrawable(root);
        device->erase(view);
        kernel->deleteView(view);
        kernel->deleteModel(highlights);
        kernel->deleteModel(model);
        kernel->deleteDevice(device);
    }
    delete kernel;
}

} // namespace

int main() {
    DBRMInit();
    for (const bool threaded : {false, true})
        measure(threaded);
}
