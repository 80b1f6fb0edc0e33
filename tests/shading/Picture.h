/*
 * Renders a small drawing into a window through the kernel and lets a test read single pixels
 * back. Entities, lights, backgrounds and viewports go into db with callbacks that run later, when
 * draw() updates the device. draw() copies the finished frame, and at() and green() read that
 * copy, so changes made after a draw() show up in them after the next one.
 */
#pragma once

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbViewport.h"
#include "host/ZxGiDrawableTraits.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiViewportTraits.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "host/ZxGsDevice.h"
#include "kernel/GsKernelFixture.h"
#include "model/regeneration/GsMainThread.h"
#include "view/GsView.h"
#include "windows/Window.h"

#include <gtest/gtest.h>

/// A drawing in a window: shaded, seen from above, one unit a pixel, with the origin in the middle.
class Picture {
public:
    // Window side in pixels and also the field size given to setView(); at() counts on the two
    // being equal.
    static constexpr int kSize = 100;

    explicit Picture(bool threaded = false) : m_kernel(threaded) {
        device = m_kernel->createDevice(&m_window, 0);
        model = m_kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
        m_kernel->setModelForKey(&db, model, 0);
        view = static_cast<GsView*>(m_kernel->createView());
        view->setViewport({0, 0, kSize - 1, kSize - 1});
        device->add(view);
        ZxDbObject* space = nullptr;
        if (zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead) == Quor::ErrorStatus::eOk) {
            view->add(space, model);
            space->close();
        }
        view->setView({0, 0, 100}, {0, 0, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
        view->setVisualStyle(ZxGiVisualStyle(8));
    }
    // The view leaves the device before it is deleted, and the device goes last. m_kernel is still
    // alive here because members are destroyed after this body.
    ~Picture() {
        device->erase(view);
        m_kernel->deleteView(view);
        m_kernel->deleteModel(model);
        m_kernel->deleteDevice(device);
    }

    /// An upright quadrangle or any other flat face, white.
    void face(std::vector<ZxGePoint3d> corners) {
        // The corners are captured by value because this callback runs after face() has returned.
        db.addEntity([corners](ZxGiWorldDraw& draw) {
            draw.subEntityTraits().setTrueColor(ZxCmEntityColor(0xC2808080));
            // A face list is the corner count followed by the indices: four corners give {4, 0, 1,
            // 2, 3}.
            std::vector<int32_t> indices{int32_t(corners.size())};
            for (int32_t i = 0; i < int32_t(corners.size()); ++i)
                indices.push_back(i);
            draw.geometry().shell(uint32_t(corners.size()), corners.data(), uint32_t(indices.size()), indices.data(),
                                  nullptr, nullptr, nullptr, nullptr, false);
            return true;
        });
    }
    void floor() { face({{-50, -50, 0}, {50, -50, 0}, {50, 50, 0}, {-50, 50, 0}}); }

    template <typename Traits>
    ZxDbDrawn<ZxDbLight>* light(uint32_t type, std::function<void(Traits&)> describe, ZxDbObjectId layer = {},
                                ZxDbObjectId block = {}) {
        auto made = std::make_unique<ZxDbDrawn<ZxDbLight>>();
        made->type = type;
        // The raw pointer stays the same when made is moved into the database. The callback meets
        // two kinds of traits: with Traits it describes the light, with others it registers the
        // entity's id as a light.
        made->onSetAttributes = [entity = made.get(), describe](ZxGiDrawableTraits& traits) {
            if (auto* light = dynamic_cast<Traits*>(&traits)) {
                describe(*light);
            } else {
                traits.setupForEntity(entity);
                traits.addLight(entity->objectId());
            }
            return uint32_t(kEntity);
        };
        return db.addEntity(std::move(made), layer, block);
    }

    template <typename Traits>
    ZxDbObject* background(uint32_t type, std::function<void(Traits&)> describe) {
        auto made = std::make_unique<ZxDbDrawn<ZxDbObject>>();
        made->type = type;
        made->onSetAttributes = [describe](ZxGiDrawableTraits& traits) {
            // The reference cast throws std::bad_cast when given other traits, where light() takes
            // a second branch.
            describe(dynamic_cast<Traits&>(traits));
            return uint32_t(0);
        };
        return db.add(std::move(made), ZxDbObjectId());
    }

    /// What the view shows from now on: the settings of a viewport of the drawing.
    ZxDbObject* viewport(std::function<void(ZxGiViewportTraits&)> describe) {
        auto made = std::make_unique<ZxDbDrawn<ZxDbViewport>>();
        made->onSetAttributes = [describe](ZxGiDrawableTraits& traits) {
            describe(dynamic_cast<ZxGiViewportTraits&>(traits));
            return uint32_t(0);
        };
        ZxDbObject* object = db.add(std::move(made), ZxDbObjectId());
        view->viewport().clientInfo.viewportObjectId = object->objectId();
        return object;
    }

    void draw() {
        // One pass may leave the view invalid, so updates repeat until it is valid. Main thread
        // requests are run meanwhile, since jobs in flight may wait for them.
        do {
            device->update(nullptr, false);
            while (view->jobsInFlight() > 0)
                GsMainThread::runRequests(10);
        } while (!view->isValid());
        device->update(nullptr, false);
        GsGlobals::get().drawThread.load()->waitForQueueEmpty();
        int width = 0, height = 0;
        m_frame = m_window.frame(width, height);
        ASSERT_EQ(m_frame.size(), size_t(kSize * kSize));
    }
    /// 0xRRGGBB at a place of the drawing.
    uint32_t at(int x, int y) const { return m_frame[size_t((kSize / 2 - y) * kSize + kSize / 2 + x)] & 0xFFFFFF; }
    int green(int x, int y) const { return int(at(x, y) >> 8 & 255); }

private:
    GsKernelFixture m_kernel;
    windows::Window m_window{kSize, kSize};
    // Rows from the top down, empty until draw() has run. at() reads row 50 - y and column 50 + x,
    // so (0, 0) is index 5050; x may run from -50 to 49 and y from -49 to 50.
    std::vector<uint32_t> m_frame;

public:
    ZxDbDatabase db;
    ZxGsModel* model = nullptr;
    ZxGsDevice* device = nullptr;
    GsView* view = nullptr;
};
