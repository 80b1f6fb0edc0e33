/*
 * Follows frames from the request to the picture in the window: what is committed, resized,
 * reordered, faded, copied or fails on the way. The Frame tests run twice, with the draw thread's
 * work done inline and on a thread of its own, and must come out the same. Most send requests,
 * redraw and then compare single pixels. Settings and counters in globals outlive a test, so tests
 * that change them put them back. The last tests look at the device and view directly and at what
 * a kernel leaves behind.
 */
#include "DrawFixture.h"

#include "frame/GsFadeSettings.h"
#include "frame/GsImageBuffers.h"
#include "host/ZxGsDCRect.h"
#include "imaging/Image.h"
#include "render/device/ACreationParameters.h"

#include <chrono>
#include <gtest/gtest.h>
#include <thread>

namespace {

class Frame : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(InlineAndThreaded, Frame, testing::Bool());

TEST_P(Frame, ShowsWhatWasCommitted) {
    DrawFixture draw(GetParam());
    const auto red = draw.rectangle({8, 8, 0}, 16, 8, DrawFixture::kRed);
    draw.add(red);
    draw.redraw();
    // Not mirrored, not upside down.
    EXPECT_EQ(draw.pixel(10, 10), DrawFixture::kRed);
    EXPECT_EQ(draw.pixel(22, 14), DrawFixture::kRed);
    // An upside down picture would have the rectangle in rows 48 to 55 and show red here; a
    // mirrored one would have it in columns 40 to 55 and show red at the next pixel.
    EXPECT_EQ(draw.pixel(10, 50), DrawFixture::kBlack);
    EXPECT_EQ(draw.pixel(50, 10), DrawFixture::kBlack);

    draw.remove(red);
    draw.redraw();
    EXPECT_EQ(draw.pixel(10, 10), DrawFixture::kBlack);
}

TEST_P(Frame, FollowsTheSizeOfTheWindow) {
    DrawFixture draw(GetParam());
    draw.add(draw.rectangle({0, 0, 0}, 64, 64, DrawFixture::kGreen));
    const int failed = GsGlobals::get().failedFrames;
    // A window of no size is not a failed frame. The last size is the first one again, and the
    // picture has to fill all of it.
    for (int size : {1, 0, 32, 64}) {
        draw.thread().setDeviceSize(draw.device, size, size);
        draw.redraw();
    }
    EXPECT_EQ(draw.pixel(30, 30), DrawFixture::kGreen);
    EXPECT_EQ(draw.pixel(63, 63), DrawFixture::kGreen);
    EXPECT_EQ(GsGlobals::get().failedFrames, failed);
}

TEST_P(Frame, DrawsViewsInTheirOrderWithoutHiddenAndErasedOnes) {
    DrawFixture draw(GetParam());
    GsDrawView* second = draw.addView();
    draw.add(draw.rectangle({0, 0, 0}, 64, 64, DrawFixture::kRed));
    draw.add(draw.rectangle({0, 0, 0}, 64, 64, DrawFixture::kGreen), GsWorldType::Main, second);
    const auto shown = [&] {
        draw.redraw();
        return draw.pixel(32, 32);
    };
    // The view added last is drawn last and covers the other.
    EXPECT_EQ(shown(), DrawFixture::kGreen);
    draw.thread().show(second, false);
    EXPECT_EQ(shown(), DrawFixture::kRed);
    draw.thread().show(second, true);
    // Puts the second view before the first one, so it is drawn first and gets covered.
    draw.thread().setDrawOrder(draw.device, second, draw.view, 1);
    EXPECT_EQ(shown(), DrawFixture::kRed);
    draw.thread().eraseDrawView(draw.view);
    // Otherwise the fixture's destructor would erase the view a second time.
    std::erase(draw.views, draw.view);
    EXPECT_EQ(shown(), DrawFixture::kGreen);
}

TEST_P(Frame, ManyAskedForAreDrawnOnce) {
    DrawFixture draw(GetParam());
    draw.add(draw.rectangle({0, 0, 0}, 64, 64, DrawFixture::kRed));
    for (int i = 0; i < 20; ++i)
        draw.thread().redraw(draw.device, true);
    // Redraws asked for with true may still be queued here. Afterwards none may be left pending,
    // however many were asked for.
    draw.thread().waitForQueueEmpty();
    EXPECT_EQ(draw.device->redrawPending, 0);
    EXPECT_EQ(draw.pixel(32, 32), DrawFixture::kRed);
}

TEST_P(Frame, ProgressIsShownNowAndThen) {
    DrawFixture draw(GetParam());
    const auto red = draw.rectangle({0, 0, 0}, 64, 64, DrawFixture::kRed);
    const auto shown = [&] {
        draw.thread().showProgress(draw.device);
        draw.thread().waitForQueueEmpty();
        return draw.pixel(32, 32);
    };
    // Not while the last picture is fresh. A busy machine may take its time from one line to the next.
    bool isLeftOut = false;
    // Black means that the progress was left out: red was added after the redraw, and any new
    // frame would show it. If a try is too slow and red appears, the next one takes it away and
    // starts over.
    for (int i = 0; i < 50 && !isLeftOut; ++i) {
        draw.remove(red);
        draw.redraw();
        draw.add(red);
        isLeftOut = shown() == DrawFixture::kBlack;
    }
    EXPECT_TRUE(isLeftOut);
    // Asks again every 50 ms, for about 10 seconds at most, until the last picture is old enough
    // and red comes through.
    for (int i = 0; i < 200 && shown() == DrawFixture::kBlack; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_EQ(draw.pixel(32, 32), DrawFixture::kRed);
}

TEST_P(Frame, FailuresAreToldOnceTheyAreHopeless) {
    DrawFixture draw(GetParam());
    auto& config = *Spanlet::global()->config();
    config.hardwareAcceleration = true;
    GsGlobals::get().virtualDevice.load()->mFrameFailure.Fail();
    // Twelve failed frames change nothing yet; the thirteenth, below, turns the hardware
    // acceleration off.
    for (int i = 0; i < 12; ++i)
        draw.redraw();
    EXPECT_TRUE(config.hardwareAcceleration);
    draw.redraw();
    EXPECT_FALSE(config.hardwareAcceleration);
    GsGlobals::get().virtualDevice.load()->mFrameFailure.Clear();
    config.hardwareAcceleration = true;
    // One good frame sets the count of failures back to 0.
    draw.redraw();
    EXPECT_EQ(GsGlobals::get().failedFrames, 0);
}

TEST_P(Frame, CopiesThePictureIntoAnImage) {
    DrawFixture draw(GetParam());
    draw.add(draw.rectangle({0, 0, 0}, 64, 32, DrawFixture::kRed));
    const auto image = allocateImageBuffer(64, 64, true);
    draw.thread().getSnapShot(draw.device, *image, {0, 0, 63, 63}, 1, 0);
    // Reads the pixel in column 32, 4 bytes each, from a row of the image. Rows may be longer than
    // their pixels, hence bytesPerRow().
    const auto row = [&](int y) {
        uint32_t word;
        std::memcpy(&word, image->pixelData() + size_t(y) * size_t(image->bytesPerRow()) + 4 * 32, 4);
        return word & 0xFFFFFF;
    };
    // The red lower half is in the last rows, so the image starts with the top row of the picture.
    EXPECT_EQ(row(60), DrawFixture::kRed);
    EXPECT_EQ(row(4), DrawFixture::kBlack);
}

TEST_P(Frame, FadesFromTheOldPictureToTheNew) {
    DrawFixture draw(GetParam());
    gsFadeSettings.enabled = true;
    gsFadeSettings.duration = 0.05f;
    // Gives the fade an old, black picture to start from.
    draw.redraw();
    draw.add(draw.rectangle({0, 0, 0}, 64, 64, DrawFixture::kRed));
    draw.thread().startFade(draw.view);
    draw.redraw(); // returns when the fade is over
    draw.redraw();
    EXPECT_EQ(draw.pixel(32, 32), DrawFixture::kRed);
    // A view that goes while it is to fade in takes the fade with it.
    GsDrawView* second = draw.addView();
    draw.thread().startFade(second);
    draw.thread().eraseDrawView(second);
    std::erase(draw.views, second);
    draw.redraw();
    EXPECT_EQ(draw.pixel(32, 32), DrawFixture::kRed);
    gsFadeSettings.enabled = false;
    gsFadeSettings.duration = 0.5f;
}

TEST_P(Frame, GoesOnWithANewVirtualDevice) {
    GsKernelFixture kernel(GetParam());
    windows::Window window(64, 64);
    auto* device = static_cast<GsDevice*>(kernel->createDevice(&window, GsDevice::kScreen));
    ASSERT_NE(device, nullptr);
    device->setBackgroundColor(0xFF0000FF);
    device->update(nullptr, false);
    // Holds the old device beyond the reset. So the new one cannot get the same address, and a
    // count of 1 below means that nothing else still holds the old one.
    const VYR::Objects::AutoPtr<VYR::Devices::AVirtualDevice> old = GsGlobals::get().virtualDevice.load();
    const VYR::Devices::ACreationParameters parameters = old->CreationParameters();
    GsGlobals::get().drawThread.load()->resetVirtualDevice(&parameters, false);
    EXPECT_NE(GsGlobals::get().virtualDevice, old.Get());
    EXPECT_EQ(old->RefCount(), 1);
    GsGlobals::get().drawThread.load()->redraw(device->drawDevice(), false);
    int width = 0, height = 0;
    EXPECT_EQ(window.frame(width, height).size(), 64u * 64u);
    EXPECT_EQ(GsGlobals::get().failedFrames, 0);
    kernel->deleteDevice(device);
}

TEST(DrawDevice, KeepsViewsAndSettings) {
    DrawFixture draw;
    GsDrawDevice& device = *draw.device;
    GsDrawView *a = draw.view, *b = draw.addView(), *c = draw.addView();
    struct Case {
        GsDrawView *view, *reference;
        int order;
        std::list<GsDrawView*> expected;
    };
    // Every move starts from the outcome of the one before, at first a, b, c. Without a reference,
    // 0 moves a view one place forward and 2 moves it to the end. With one, 1 puts it just before
    // the reference, and 2 just after it.
    for (const Case& move : {Case{c, nullptr, 0, {a, c, b}}, Case{c, a, 1, {c, a, b}}, Case{c, b, 2, {a, b, c}},
                             Case{a, nullptr, 2, {b, c, a}}, Case{b, a, 7, {c, a, b}}}) {
        device.setDrawOrder(move.view, move.reference, move.order);
        EXPECT_EQ(device.views(), move.expected);
    }
    // Values are kept within 1 and 16.
    for (const auto& [given, kept] : {std::pair(0, 1), {32, 16}, {4, 4}}) {
        device.setMultisample(given);
        EXPECT_EQ(device.multisample(), kept);
    }
}

TEST(DrawView, KeepsItsRegionInTheWindow) {
    DrawFixture draw;
    draw.device->setSize(1000, 600);
    using Rectangle = GsDrawView::Rectangle;
    // The window is 1000 wide, and a region may not be wider. The first one is 1501 wide and is
    // cut to the window, the third keeps its left end 100 and is cut to 1000 columns. The second
    // is 701 wide and stays, although it begins outside.
    for (const auto& [given, kept] : {std::pair(Rectangle{-200, 0, 1300, 100}, Rectangle{0, 0, 999, 100}),
                                      {Rectangle{-200, 0, 500, 100}, Rectangle{-200, 0, 500, 100}},
                                      {Rectangle{100, 0, 1500, 100}, Rectangle{100, 0, 1099, 100}}}) {
        draw.view->setVisibleRegion(given);
        EXPECT_EQ(draw.view->visibleRegion(), kept);
    }
}

TEST(Kernel, RestartsLeaveNothingBehind) {
    // Nodes still alive from earlier tests are counted here, so only what the restarts below leave
    // would make a difference.
    const int nodes = VYR::Objects::NetObjectCountImpl<VYR::Graphics::ARenderNode>::mNetObjectCount;
    for (bool threaded : {false, true, false, true}) {
        DrawFixture draw(threaded);
        draw.add(draw.rectangle({0, 0, 0}, 64, 64, DrawFixture::kRed));
        draw.redraw();
        EXPECT_EQ(draw.pixel(32, 32), DrawFixture::kRed);
    }
    EXPECT_EQ(VYR::Objects::NetObjectCountImpl<VYR::Graphics::ARenderNode>::mNetObjectCount, nodes);
}

} // namespace
