// What every host has before its drawing shows: a window with one view of a database's model space.
#pragma once

#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxGsDevice.h"
#include "host/ZxGsView.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "kernel/GsExports.h"
#include "windows/Window.h"

#include <memory>

class HostWindow {
public:
    static constexpr int kWidth = 1280, kHeight = 960;

    HostWindow() {
        device->setBackgroundColor(0xFF000000);
        kernel->setModelForKey(&db, model, 0);
        view->setViewport({0, 0, kWidth - 1, kHeight - 1});
        device->add(view);
        lookAt({kWidth / 2, kHeight / 2, 0}, kWidth, kHeight);
        draw(); // the device itself is up before a clock starts
    }
    ~HostWindow() {
        device->erase(view);
        kernel->deleteView(view);
        kernel->deleteModel(model);
        kernel->deleteDevice(device);
    }
    HostWindow(const HostWindow&) = delete;
    HostWindow& operator=(const HostWindow&) = delete;

    /// From above, the field's middle in the middle of the window.
    void lookAt(const ZxGePoint3d& middle, double width, double height) {
        view->setView(middle + ZxGeVector3d(0, 0, 10), middle, ZxGeVector3d(0, 1, 0), width, height,
                      ZxGsView::kParallel);
    }
    void addModelSpace() {
        ZxDbBlockTableRecord* space = nullptr;
        zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead);
        view->add(space, model);
        space->close();
    }
    void draw() { device->update(nullptr, false); }

    windows::Window window{kWidth, kHeight};
    const std::unique_ptr<ZxQorIntGraphicsKernel> kernel{AcquireGraphicsKernel()};
    ZxDbDatabase db;
    ZxGsDevice* const device = kernel->createDevice(&window, 0);
    ZxGsModel* const model = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    ZxGsView* const view = kernel->createView();
};
