#pragma once

#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGsDevice.h"
#include "host/ZxGsView.h"
#include "kernel/GsKernelFixture.h"
#include "support/ScriptedEntity.h"
#include "windows/Window.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

inline void showModelSpace(ZxDbDatabase& db, ZxGsView* in, ZxGsModel* as) {
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    in->add(space, as);
    space->close();
}

/// A drawing in a window, used as a host would: every change goes through the database, every answer is a pixel. The
/// view looks down on a field of kSize units, one a pixel, whose lower left corner is the origin. The parameter
/// switches threading.
class DrawingFixture : public testing::TestWithParam<bool> {
protected:
    using Entity = ScriptedEntity<>;
    using Style = ZxGiVisualStyle;
    static constexpr int kSize = 100;
    static constexpr uint32_t kBackground = 0x000000, kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF;

    DrawingFixture() {
        device->setBackgroundColor(0xFF000000);
        std::array<uint32_t, 256> palette;
        for (size_t i = 0; i < palette.size(); ++i)
            palette[i] = 0xFF000000 | ZxCmEntityColor::palette[i];
        device->setLogicalPalette(palette.data(), int32_t(palette.size()));
        kernel->setModelForKey(&db, model, 0);
        view->setViewport({0, 0, kSize - 1, kSize - 1});
        device->add(view);
        showModelSpace(db, view, model);
        lookAt({0, 0, 0});
    }
    ~DrawingFixture() override {
        device->erase(view);
        kernel->deleteView(view);
        kernel->deleteModel(model);
        kernel->deleteDevice(device);
    }

    void lookAt(const ZxGePoint3d& corner) {
        const ZxGePoint3d middle(corner.x + kSize / 2, corner.y + kSize / 2, corner.z);
        view->setView(middle + ZxGeVector3d(0, 0, 100), middle, ZxGeVector3d(0, 1, 0), kSize, kSize,
                      ZxGsView::kParallel);
    }
    void draw() { device->update(nullptr, false); }
    /// 0xRRGGBB at a place counted from the lower left corner.
    uint32_t pixel(int x, int y) const {
        int width = 0, height = 0;
        const std::vector<uint32_t> frame = window.frame(width, height);
        if (x < 0 || y < 0 || x >= width || y >= height)
            return 0xBAD;
        return frame[size_t(height - 1 - y) * width + x] & 0xFFFFFF;
    }
    std::vector<uint32_t> frame() const {
        int width = 0, height = 0;
        return window.frame(width, height);
    }

    template <typename... Steps>
    Entity* add(ZxDbObjectId layer, Steps... steps) {
        auto entity = std::make_unique<Entity>();
        entity->world = {steps...};
        return db.addEntity(std::move(entity), layer);
    }
    /// Changes an entity as a host does.
    static void change(Entity* entity, const std::function<void(Entity&)>& what) {
        what(*entity);
        entity->changed();
    }

    static auto trueColor(uint32_t rgb) {
        return [rgb](ZxGiSubEntityTraits& traits, auto&) { traits.setTrueColor(ZxCmEntityColor(0xC2000000 | rgb)); };
    }
    /// A filled rectangle.
    static auto rectangle(double x0, double y0, double x1, double y1, double z = 0) {
        return [=](ZxGiSubEntityTraits& traits, auto& geometry) {
            const ZxGePoint3d corners[] = {{x0, y0, z}, {x1, y0, z}, {x1, y1, z}, {x0, y1, z}};
            traits.setFillType(kFillAlways);
            geometry.polygon(4, corners);
        };
    }
    /// A face of a shell, which faces hide and lights shade.
    static auto face(double x0, double y0, double x1, double y1, double z = 0) {
        return script::shell({{x0, y0, z}, {x1, y0, z}, {x1, y1, z}, {x0, y1, z}}, {4, 0, 1, 2, 3});
    }

    GsKernelFixture kernel{GetParam()};
    windows::Window window{kSize, kSize};
    ZxDbDatabase db;
    ZxGsDevice* device = kernel->createDevice(&window, 0);
    ZxGsModel* model = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    ZxGsView* view = kernel->createView();
};
