#pragma once

#include "drawing/DrawingFixture.h"

#include <utility>

/// A second window on a drawing, which it shows as the fixture's does. What a test closes first is null from then on.
struct OtherWindow {
    /// With a model of its own, unless it shares that of the first window.
    OtherWindow(const GsKernelFixture& kernel, ZxDbDatabase& db, ZxGsModel* shared = nullptr) : kernel(*kernel.get()) {
        if (!shared)
            shared = model = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
        device->setBackgroundColor(0xFF000000);
        view->setViewport({0, 0, kSize - 1, kSize - 1});
        view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
        device->add(view);
        showModelSpace(db, view, shared);
    }
    ~OtherWindow() {
        closeView();
        closeDevice();
        closeModel();
    }
    OtherWindow(const OtherWindow&) = delete;

    void draw() { device->update(nullptr, false); }
    std::vector<uint32_t> frame() const {
        int width = 0, height = 0;
        return window.frame(width, height);
    }
    void closeView() {
        if (view)
            kernel.deleteView(std::exchange(view, nullptr));
    }
    void closeDevice() {
        if (device)
            kernel.deleteDevice(std::exchange(device, nullptr));
    }
    /// Its own.
    void closeModel() {
        if (model)
            kernel.deleteModel(std::exchange(model, nullptr));
    }

    static constexpr int kSize = 100;
    ZxQorIntGraphicsKernel& kernel;
    windows::Window window{kSize, kSize};
    ZxGsDevice* device = kernel.createDevice(&window, 0);
    ZxGsView* view = kernel.createView();
    ZxGsModel* model = nullptr;
};
