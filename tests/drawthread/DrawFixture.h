/*
 * Brings up a kernel, a window, a draw device and a first view, and takes them down again. Tests
 * make nodes with rectangle() and hand them to a view as change packets with add() and remove().
 * The outcome is read with pixel() after a redraw, since a commit alone is no new frame.
 */
#pragma once

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "kernel/GsKernelFixture.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/effects/StockEffects.h"
#include "render/meshes/MeshMaker.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/GeometryNode.h"
#include "view/GsDevice.h"
#include "windows/Window.h"
#include "worlds/GsChangePacketQueue.h"
#include "worlds/GsWorldTypes.h"

/// A window of 64 pixels with one draw view, seen from above, one unit a pixel. Everything goes through the draw
/// thread's requests; the host's side of view and device stays out of it.
class DrawFixture {
public:
    using Node = VYR::Objects::AutoPtr<VYR::Graphics::GeometryNodeDouble>;
    static constexpr int kSize = 64;
    // In the form that pixel() returns, with the top byte 0, so that even black differs from the
    // value for outside.
    static constexpr uint32_t kRed = 0xFF0000, kGreen = 0x00FF00, kBlack = 0;

    explicit DrawFixture(bool threaded = false) : kernel(threaded), window(kSize, kSize) {
        device = new GsDrawDevice(&window, 0);
        thread().setBackgroundColor(device, 0, 0, 0);
        view = addView();
    }
    // The views go first, while their device is still there.
    ~DrawFixture() {
        for (GsDrawView* each : views)
            thread().eraseDrawView(each);
        thread().deleteDevice(device);
    }

    GsDrawThread& thread() { return *GsGlobals::get().drawThread; }

    GsDrawView* addView() {
        auto* added = views.emplace_back(new GsDrawView(nullptr));
        thread().setTransparency(added, false);
        thread().addView(device, added);
        // Both ends count and rows start at 1, so this is the whole window: columns 0 to 63, rows
        // 1 to 64.
        thread().setViewport(added, {0, 1, kSize - 1, kSize});
        lookAt(added, {});
        return added;
    }

    /// Parallel, the corner of the world at the lower left of the picture.
    void lookAt(GsDrawView* which, const VYR::Objects::double3& corner) {
        GsDrawCameraGeometry geometry;
        geometry.target = {corner.x + kSize / 2, corner.y + kSize / 2, corner.z};
        // The target is the middle of the picture, so with 64 units on 64 pixels the pixel (0, 0)
        // shows the unit square at the corner. The eye is 10 above it: a larger z is nearer, and
        // things must stay below 10 to be seen.
        geometry.eye = {corner.x + kSize / 2, corner.y + kSize / 2, corner.z + 10};
        geometry.perspective = false;
        thread().setCamera(which, geometry, {kSize, kSize, kSize, kSize, false});
    }

    Node rectangle(const VYR::Objects::double3& corner, double width, double height, uint32_t rgb) {
        using namespace VYR::Graphics;
        MeshMaker maker;
        const double right = corner.x + width, top = corner.y + height;
        maker.Points = {corner, {right, corner.y, corner.z}, {right, top, corner.z},
                        corner, {right, top, corner.z},      {corner.x, top, corner.z}};
        // Mesh and node have to get the same origin, or the rectangle would not stand at its
        // corner.
        const double3 origin = maker.ChooseOrigin();
        VYR::Devices::AVirtualDevice* virtualDevice = GsGlobals::get().virtualDevice;
        const Node node = new GeometryNodeDouble;
        node->RenderGeometry(maker.Make(virtualDevice, VYR::Objects::kTriangleList, origin).Get(), origin);
        // The effect belongs to this rectangle, so tests can change its opacity or its depth
        // setting and leave other nodes as they are.
        const AutoPtr<VYR::Devices::EffectInstance> effect =
            virtualDevice->Caches()->Effects()->Find(VYR::Objects::Intern(L"Stock_Solid"))->CreateInstance();
        auto* solid = dynamic_cast<VYR::Devices::SolidEffectInstance*>(effect.Get());
        solid->Color({float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255});
        solid->Opacity(1);
        node->EffectInst(effect.Get());
        return node;
    }

    // Without a view given, the node goes to the first one. remove() knows only that one.
    void add(const Node& node, uint32_t worldType = GsWorldType::Main, GsDrawView* to = nullptr) {
        const GsPtr<GsChangePacketQueue> queue(new GsChangePacketQueue);
        queue->pushAddNode(worldType, 0, node.Get());
        thread().commitChangePacket(to ? to : view, queue);
    }
    void remove(const Node& node, uint32_t worldType = GsWorldType::Main) {
        const GsPtr<GsChangePacketQueue> queue(new GsChangePacketQueue);
        queue->pushRemoveNode(worldType, 0, node.Get());
        thread().commitChangePacket(view, queue);
    }

    // Tests read pixels right after this, in the threaded runs too. After a redraw with true they
    // call waitForQueueEmpty() first.
    void redraw() { thread().redraw(device, false); }
    /// 0xRRGGBB of the window's frame, y from below; 0xFF000000 outside.
    uint32_t pixel(int x, int y) const {
        // The frame's rows run from the top, so y = 0 is the last one: pixel (10, 0) of 64 by 64
        // is at 63 * 64 + 10 = 4042. Neither x nor y may be negative.
        int width = 0, height = 0;
        const std::vector<uint32_t> frame = window.frame(width, height);
        return x < width && y < height ? frame[size_t((height - 1 - y) * width + x)] & 0xFFFFFF : 0xFF000000;
    }

    // Members are made in this order and destroyed in reverse, so the kernel is there before the
    // window and outlives it.
    GsKernelFixture kernel;
    windows::Window window;
    GsDrawDevice* device;
    GsDrawView* view;
    // What the destructor erases. A test that erases a view itself must take it out of here as
    // well.
    std::vector<GsDrawView*> views;
};
