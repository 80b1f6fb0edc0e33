/*
 * Sets up a window of 64 by 64 pixels with a single view, so that tests can place coloured
 * rectangles in its worlds and read pixels back. Worlds are filled through rectangle(), then
 * draw() composes a picture that at() reads, or window() draws into an image of its own and
 * returns it. The virtual device is shared by the frames of a process, while the draw device and
 * the view belong to one Frame. RunCounter hooks into the script interpreter to tell how much work
 * a draw took.
 */
#pragma once

#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "frame/GsImageBuffers.h"
#include "frame/GsVirtualDevice.h"
#include "frame/agents/ImposterSwapAgent.h"
#include "frame/panes/GsPaneSet.h"
#include "imaging/Image.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/effects/StockEffects.h"
#include "render/fragments/AFragment.h"
#include "render/fragments/FragmentManager.h"
#include "render/fragments/IScriptDebugHook.h"
#include "render/fragments/ScriptFragment.h"
#include "render/fragments/VYRGlobals.h"
#include "render/meshes/MeshMaker.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/GeometryNode.h"
#include "render/scene/PersistentObjectManager.h"

#include <gtest/gtest.h>

#include <cstring>

using namespace VYR::Graphics;

constexpr uint32_t kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF, kBlack = 0;

/// A small window with one view that looks down on its worlds, one unit a pixel.
class Frame {
public:
    static constexpr int kSize = 64;

    // Delegating makes the virtual device before the members device and view are constructed.
    Frame() : Frame(makeDevice()) {}
    ~Frame() {
        // view is destroyed before device, so device must let go of its pointer first.
        device.clearViewList();
        view.releaseDeviceResources();
    }

    // The world holds the node too, so callers may drop the result; they keep it to change or
    // remove the rectangle later. Colour bytes are scaled to 0 to 1, so kGreen becomes (0, 1, 0).
    AutoPtr<GeometryNodeDouble> rectangle(uint32_t worldType, double x0, double y0, double x1, double y1, double z,
                                          uint32_t rgb, float opacity = 1) {
        MeshMaker maker;
        for (const double3& p : {double3(x0, y0, z), double3(x1, y0, z), double3(x1, y1, z), double3(x0, y0, z),
                                 double3(x1, y1, z), double3(x0, y1, z)})
            maker.Points.push_back(p);
        // The mesh is made relative to this origin, and the node must be given the same one or the
        // rectangle would be shifted.
        const double3 origin = maker.ChooseOrigin();
        AutoPtr<GeometryNodeDouble> node = new GeometryNodeDouble;
        node->RenderGeometry(maker.Make(virtualDevice, kTriangleList, origin).Get(), origin);
        const AutoPtr<EffectInstance> made =
            virtualDevice->Caches()->Effects()->Find(Intern(L"Stock_Solid"))->CreateInstance();
        auto& solid = dynamic_cast<SolidEffectInstance&>(*made.Get());
        solid.Color({float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255});
        solid.Opacity(opacity);
        node->EffectInst(made.Get());
        view.objectManager(worldType)->renderManager()->AddNode(node.Get());
        return node;
    }

    void draw() {
        pixels.clear();
        device.redraw();
    }

    /// 0xRRGGBB of the composed picture; y counts from below.
    uint32_t at(int x, int y) {
        // The picture is read once after each draw() and then served from pixels, which window()
        // leaves alone. It must be at least kSize by kSize. Without a picture the answer is
        // 0xBADBAD, a colour the tests don't use, and nothing is kept.
        if (pixels.empty()) {
            ATarget* picture = view.panes()->colorTarget();
            int pitch = 0;
            const auto* rows = picture ? static_cast<const uint8_t*>(picture->MapRead(pitch)) : nullptr;
            if (!rows)
                return 0xBADBAD;
            pixels.resize(kSize * kSize);
            for (int row = 0; row < kSize; ++row)
                std::memcpy(&pixels[row * kSize], rows + ptrdiff_t(kSize - 1 - row) * pitch, kSize * 4);
            picture->Unmap();
        }
        return pixels[y * kSize + x] & 0xFFFFFF;
    }

    /// Draws and answers the whole window, top row first, 0xAARRGGBB.
    std::vector<uint32_t> window() {
        std::vector<uint32_t> shot(kSize * kSize);
        const std::unique_ptr<Imvo::Image> image = allocateImageBuffer(kSize, kSize, false);
        device.redraw({image.get(), {0, 0, kSize - 1, kSize - 1}, 1, 0});
        // One copy for the whole image, which relies on rows that follow each other without
        // padding.
        std::memcpy(shot.data(), image->pixelData(), shot.size() * 4);
        return shot;
    }

    AVirtualDevice* const virtualDevice;
    GsDrawDevice device{nullptr, 1};
    GsDrawView view{nullptr};

private:
    explicit Frame(AVirtualDevice* made) : virtualDevice(made) {
        device.setSize(kSize, kSize);
        device.addView(&view);
        // Columns count from 0 and rows from 1, both ends included, so this covers the whole
        // window.
        view.setViewport({0, 1, kSize - 1, kSize});
        GsDrawCameraGeometry geometry;
        geometry.eye = {kSize / 2.0, kSize / 2.0, 100};
        geometry.target = {kSize / 2.0, kSize / 2.0, 0};
        // With a parallel view of 64 by 64 units, a pixel is one unit whatever the depth. The eye
        // is at z = 100, so greater z is nearer.
        geometry.perspective = false;
        view.setCamera(geometry, {kSize, kSize, kSize, kSize, false});
        view.reset(true);
    }

    /// One for all tests: the class factory's prototypes may hold what belongs to it.
    static AVirtualDevice* makeDevice() {
        static const AutoPtr<AVirtualDevice> made = [] {
            VYR::Tessaro::VYRGlobals::Instance()->InitToolkit();
            createImposterSwapAgent();
            EXPECT_TRUE(
                Sys::Files().LoadFragmentLibrary((Sys::Files().Folder() + L"VYRFragmentsLibrary.vyrf").c_str()));
            AutoPtr<AVirtualDevice> device = Sys::CreateVirtualDevice(ACreationParameters(nullptr));
            device->Caches()->AddDefaults();
            return device;
        }();
        // Outside the static initialiser, so the device is stored anew for each Frame.
        storeVirtualDevice(made);
        return made.Get();
    }

    std::vector<uint32_t> pixels;
};

/// Counts what runs while it lives.
class RunCounter : public IScriptDebugHook {
public:
    // The destructor sets the hook to null rather than to an earlier one, so the lifetimes of two
    // counters must not overlap.
    RunCounter() { mDebugHook = this; }
    ~RunCounter() override { mDebugHook = nullptr; }
    void BeginFragment(AFragment*, ScriptInterpreter*, OutParameter*) override { ++fragments; }
    void BeginProcedure(AFragment*, ScriptInterpreter*) override { ++fragments; }
    void RunCommand(AFragment* fragment, ScriptInterpreter*, int32_t index, bool runs) override {
        // The cast is reached just for commands that run; it throws if the fragment isn't a
        // script.
        worlds += runs && dynamic_cast<ScriptFragment&>(*fragment).CommandWord(index) == L"Render";
    }
    void EndFragment(AFragment*, ScriptInterpreter*) override {}

    int fragments = 0;
    int worlds = 0; ///< passes over a world
};
