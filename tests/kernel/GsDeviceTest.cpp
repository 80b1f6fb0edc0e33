/*
 * Checks what a device does for the window it draws to, from the views it holds and its size to
 * line weights, colours, palettes, snapshots and clipping. Those tests share a fixture that starts
 * a kernel, makes a device for a 320 by 200 window and adds one view that fills it. The tests at
 * the end start kernels of their own, because they are about which virtual device gets chosen and
 * how a command switches it.
 */
#include "view/GsDevice.h"

#include "common/GsChangeCounter.h"
#include "common/GsGlobals.h"
#include "frame/GsVirtualDevice.h"
#include "imaging/Image.h"
#include "kernel/GsKernelFixture.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "view/GsRenderer.h"
#include "view/GsView.h"
#include "view/switchVirtualDevice.h"
#include "windows/Window.h"

#include <gtest/gtest.h>

namespace {

class Device : public testing::Test {
protected:
    explicit Device(int bitsPerPixel = 32) : window(320, 200, bitsPerPixel) {}
    void SetUp() override {
        device = static_cast<GsDevice*>(kernel->createDevice(&window, GsDevice::kScreen));
        ASSERT_NE(device, nullptr);
        view = static_cast<GsView*>(kernel->createView());
        view->setViewportFromPoints({0, 0}, {1, 1});
        device->add(view);
    }
    // Runs before the members are destroyed, so view and device go while the kernel and the window
    // still exist.
    void TearDown() override {
        kernel->deleteView(view);
        kernel->deleteDevice(device);
    }

    GsKernelFixture kernel;
    windows::Window window;
    GsDevice* device = nullptr;
    GsView* view = nullptr;
};

TEST_F(Device, KeepsItsViewsInOrder) {
    EXPECT_EQ(device->views().size(), 2u);
    EXPECT_NE(device->defaultView(), nullptr);
    EXPECT_NE(device->defaultView(), view);
    device->erase(view);
    EXPECT_EQ(device->defaultView(), nullptr);
    EXPECT_EQ(view->device(), nullptr);
    device->add(view);
    device->eraseAll();
    EXPECT_EQ(device->views().size(), 1u) << "that which paints the empty window";
    device->update(nullptr, false);
    EXPECT_TRUE(device->isValid());
    EXPECT_FALSE(device->add(nullptr));
    EXPECT_FALSE(device->erase(nullptr));
}

TEST_F(Device, KeepsItsSizeWhileItsWindowHasNone) {
    device->onSize(640, 400);
    // Rectangles include their last pixel, so a width of 640 ends at 639.
    EXPECT_EQ(view->renderer()->rectangle().right, 639);
    const uint64_t before = GsChangeCounter::current();
    device->onSize(640, 400);
    EXPECT_EQ(GsChangeCounter::current(), before);
    device->onSize(0, 0);
    view->setViewport({0, 0, -1, -1});
    EXPECT_TRUE(view->isValid()) << "nothing can be shown, so nothing is due";
    EXPECT_EQ(device->width(), 640);
    device->onSize(100, 100);
    EXPECT_EQ(device->width(), 100);
}

TEST_F(Device, MapsLineWeightsByItsSettings) {
    EXPECT_EQ(device->lineWeightTable()[23], 1.0f);
    device->setLineWeightDisplay(true);
    EXPECT_EQ(device->lineWeightTable()[0], 1.0f);
    EXPECT_EQ(device->lineWeightTable()[8], 3.0f);
    EXPECT_EQ(device->lineWeightTable()[23], 15.0f);
    device->setPixelLineWeights(false);
    // Without pixel weights the table follows the scale: index 23 gives 21.1, which is 2.11 times
    // 10, and index 0 gives 0 instead of the one pixel it had before.
    device->setLineWeightScale(10);
    EXPECT_EQ(device->lineWeightTable()[0], 0.0f);
    EXPECT_FLOAT_EQ(device->lineWeightTable()[23], 21.1f);
}

TEST_F(Device, TakesTheHostsColours) {
    device->setBackgroundColor(0xFF112233);
    EXPECT_EQ(device->getBackgroundColor(), 0xFF112233u);
    // The two getters differ in byte order: the first gives back the host's value, the second has
    // the lowest and third bytes swapped, so 112233 becomes 332211.
    EXPECT_EQ(device->backgroundColor(), 0xFF332211u);
    KV_Renderer_Data& renderer = *view->renderer()->device().rendererData();
    const uint8_t entries[2][4] = {{1, 2, 3, 0}, {4, 5, 6, 0}};
    const uint32_t colors[300] = {0xFF010203, 0xFF0A0B0C};
    device->setLogicalPalette(colors, 300);
    EXPECT_EQ(device->logicalColor(1), 0xFF0A0B0Cu);
    EXPECT_EQ(renderer.get_option(L"Palette").palette().entry(1).red, 0x0A);
    device->setPhysicalPalette(entries, -5); // a count that makes no sense changes no memory
    device->setPhysicalPalette(nullptr, 2);
    device->setLogicalPalette(nullptr, 256);
}

class PaletteDevice : public Device {
protected:
    PaletteDevice() : Device(8) {}
};

TEST_F(PaletteDevice, SharesItsEntriesBetweenACubeAndGreys) {
    // Red sits in the lowest byte here, and the background takes entry 0, hence the 255 below.
    device->setBackgroundColor(0xFF0000FF);
    const KV_Palette palette = view->renderer()->device().rendererData()->get_option(L"Palette").palette();
    EXPECT_EQ(palette.entry(0).red, 255);
    EXPECT_EQ(palette.entry(225).red, 255); // the end of the cube is white
    EXPECT_EQ(palette.entry(226).red, 0);
    // The greys run from entry 226 to 245 in 19 steps of 255 / 19, about 13.4, so the second one
    // is 13 and the last is 255.
    EXPECT_EQ(palette.entry(227).green, 13);
    EXPECT_EQ(palette.entry(245).blue, 255);
    EXPECT_EQ(palette.entry(250).alpha, 255);
}

TEST_F(Device, SnapshotsHaveTheSizeAskedFor) {
    const auto whole = device->getSnapShot({0, 0}, ZxGsDCRect(), 0, 0);
    ASSERT_NE(whole, nullptr);
    EXPECT_EQ(whole->width(), 320);
    EXPECT_EQ(whole->height(), 200);
    // Here the far edges are not included: 60 - 10 gives 50 and 50 - 20 gives 30.
    const auto part = device->getSnapShot({0, 0}, {10, 20, 60, 50}, 0, 0);
    EXPECT_EQ(part->width(), 50);
    EXPECT_EQ(part->height(), 30);
}

TEST_F(Device, RenderersClipToTheDevice) {
    GsDeviceRenderer& renderer = view->renderer()->device();
    const ZxGsDCRect area{0, 0, 319, 199};
    KV_Renderer_Data& data = *renderer.rendererData();
    // The right edge 500 is cut to the area's 319, which leaves 319 - 10 + 1 = 310 columns. The
    // same call again gives false because nothing changes.
    EXPECT_TRUE(renderer.setClippedRect({10, 10, 500, 50}, area));
    EXPECT_FALSE(renderer.setClippedRect({10, 10, 500, 50}, area));
    EXPECT_EQ(data.get_option(L"Window Size").first(), 310);
    // Out of sight: the window size that all views share stays.
    EXPECT_TRUE(renderer.setClippedRect({400, 0, 500, 50}, area));
    EXPECT_GT(renderer.rectangle().left, renderer.rectangle().right);
    EXPECT_EQ(data.get_option(L"Window Size").first(), 310);
    GsDeviceRenderer offscreen(area, area, GsDevice::kOffscreen);
    // An offscreen renderer takes the new rectangle over as well, yet answers false.
    EXPECT_FALSE(offscreen.setClippedRect({0, 0, 5, 5}, area));
    EXPECT_EQ(offscreen.rectangle().right, 5);
}

TEST(VirtualDevice, FollowsTheHostsSettingsAndFallsBack) {
    Spanlet::Config& config = *Spanlet::global()->config();
    const Spanlet::Config before = config;
    using VYR::Devices::Sys;
    const auto* gl = VYR::Objects::Intern(L"VirtualDeviceGL");
    struct Case {
        uint32_t preferred;
        bool refuseGl;
        const wchar_t* name;
        bool hardwareAfterwards;
    };
    // The first case gets the GL device it prefers. The second prefers it too but is refused, so
    // it falls back to swDx11 and hardware acceleration ends up off. The third gets swDx11 without
    // any refusal.
    for (const Case& test :
         {Case{4, false, L"GL", true}, Case{4, true, L"swDx11", false}, Case{10, false, L"swDx11", false}}) {
        // The configuration is global and a round can change it, so each case starts again from
        // the saved copy.
        config = before;
        config.hardwareInfo.preferredDeviceKind = test.preferred;
        GsKernelFixture kernel;
        Sys::Refuse(gl, 1, test.refuseGl);
        windows::Window window;
        ZxGsDevice* device = kernel->createDevice(&window, 0);
        // Lifted before the assertion, which leaves the test when it fails; the refusal would
        // otherwise stay in force for later tests.
        Sys::Refuse(gl, 1, false);
        ASSERT_NE(device, nullptr);
        EXPECT_EQ(virtualDeviceDisplayName(*GsGlobals::get().virtualDevice, 1), test.name);
        EXPECT_EQ(virtualDeviceDisplayName(*GsGlobals::get().virtualDevice, 4), std::wstring(test.name) + L" (x4)");
        EXPECT_EQ(bool(config.hardwareAcceleration), test.hardwareAfterwards);
        EXPECT_EQ(Sys::Files().ShaderPaths().Count(), 1);
        kernel->deleteDevice(device);
    }
    config = before;
}

TEST(VirtualDevice, SwitchesOnCommand) {
    GsKernelFixture kernel;
    EXPECT_EQ(switchVirtualDevice(L"GL"), L"Unchanged"); // there is none
    windows::Window window;
    ZxGsDevice* device = kernel->createDevice(&window, 0);
    EXPECT_EQ(switchVirtualDevice(L"gl"), L"Unchanged");
    EXPECT_EQ(switchVirtualDevice(L"nonsense"), L"Unchanged");
    EXPECT_EQ(switchVirtualDevice(L"sw"), L"swDx11");
    // The same answer serves a name that is unknown and a device that already runs, here swDx11
    // from the call before.
    EXPECT_EQ(switchVirtualDevice(L"SW"), L"Unchanged");
    EXPECT_FALSE(GsGlobals::get().openGl);
    EXPECT_EQ(switchVirtualDevice(L"GL"), L"GL");
    EXPECT_TRUE(GsGlobals::get().openGl);
    kernel->deleteDevice(device);
}

} // namespace
