/*
 * Sets up a whole drawing for tests: a database, a window, and a device, model and view made by
 * the kernel. Entities are added to the model space, update() brings them to the window, and
 * pixel() and pick() read the outcome in drawing units with y pointing up. Changes show after the
 * next update(). The class owns all of it and takes it down in its destructor.
 */
#pragma once

#include "host/ZxArray.h"
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxQorSelectionRequest.h"
#include "kernel/GsKernelFixture.h"
#include "model/GsModel.h"
#include "support/ScriptedEntity.h"
#include "view/GsDevice.h"
#include "view/GsSelectionData.h"
#include "view/GsView.h"
#include "windows/Window.h"

#include <gtest/gtest.h>

#include <vector>

/// A drawing in a window of 64 pixels, seen from above, one unit a pixel: host entities go in, pixels and picks come
/// out.
class ShownDrawing {
public:
    static constexpr int kSize = 64;

    ShownDrawing() {
        device->add(view);
        view->setViewport({0, 0, kSize - 1, kSize - 1});
        device->setBackgroundColor(0xFF000000);
        ZxDbObject* space = nullptr;
        // The space has to be open while the view takes it in, and is closed right after.
        EXPECT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
        kernel->setModelForKey(&db, model, 0);
        view->add(space, model);
        space->close();
        // A field of 64 by 64 units around 32, 32 fills the 64 pixels, so unit and pixel
        // coordinates agree.
        view->setView({32, 32, 10}, {32, 32, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    }
    // The view leaves the device before it is deleted, and the device goes last. Kernel, database
    // and window are members and still exist while this runs.
    ~ShownDrawing() {
        device->erase(view);
        kernel->deleteView(view);
        kernel->deleteModel(model);
        kernel->deleteDevice(device);
    }

    template <typename... Steps>
    ScriptedEntity<>& add(Steps... steps) {
        // Steps are drawn in the order given, so traits have to come before the geometry they
        // apply to. The database owns the entity; the reference is for later changes.
        auto entity = std::make_unique<ScriptedEntity<>>();
        (entity->world.push_back(steps), ...);
        return *db.addEntity(std::move(entity));
    }
    void update() { device->update(nullptr, false); }

    /// 0xRRGGBB, y from below.
    uint32_t pixel(int x, int y) const {
        int width = 0, height = 0;
        const std::vector<uint32_t> frame = window.frame(width, height);
        // Rows are stored from the top: y = 10 is row 53 of 64. Beyond the right or upper edge the
        // result is 0xFF000000, which no masked pixel can equal.
        return x < width && y < height ? frame[size_t((height - 1 - y) * width + x)] & 0xFFFFFF : 0xFF000000;
    }

    static auto color(uint32_t rgb) {
        return [=](ZxGiSubEntityTraits& traits, auto&) {
            ZxCmEntityColor color;
            color.setRGB(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb));
            traits.setTrueColor(color);
        };
    }

    struct Hit {
        int64_t marker;
        int32_t kind;
        bool operator==(const Hit&) const = default;
    };
    /// Everything that the rectangle touches, or the nearest alone.
    std::vector<Hit> pick(int left, int bottom, int right, int top, bool nearest = false) {
        std::vector<Hit> hits;
        ZxQorSelectionRequest request;
        request.context = &hits;
        request.hit = [](void* context, ZxQorSelectionData* data, GsSelectionHit*) {
            const auto& found = *static_cast<GsSelectionData*>(data);
            static_cast<std::vector<Hit>*>(context)->push_back({found.hitMarker, int32_t(found.kind)});
            return false;
        };
        request.mode = 1;
        // With bottom 5 and top 30 this gives 34 to 59.
        const int32_t rect[] = {left, kSize - top, right, kSize - bottom}; // the host counts from above
        std::copy(std::begin(rect), std::end(rect), request.rect);
        request.singleHit = nearest;
        view->select(request);
        return hits;
    }

    // Declared first because the members below are created through it, and members are destroyed
    // in reverse, so it outlives database and window.
    GsKernelFixture kernel;
    ZxDbDatabase db;
    windows::Window window{kSize, kSize};
    GsDevice* device = static_cast<GsDevice*>(kernel->createDevice(&window, 0));
    GsModel* model =
        static_cast<GsModel*>(kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable));
    GsView* view = static_cast<GsView*>(kernel->createView());
};
