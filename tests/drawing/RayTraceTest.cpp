#include "RayTraceFixture.h"

#include "host/ZxGiFill.h"
#include "host/ZxGsRenderProgressMonitor.h"
#include "kernel/GsExports.h"

#include <atomic>
#include <mutex>
#include <thread>

namespace {

TEST_P(RayTraced, ImageShowsWhatTheWindowShows) {
    const ZxGiFill oneColor;
    ZxGeMatrix3d raised;
    raised.entry[2][3] = 1;
    add(
        {}, script::pushTransform(raised), trueColor(kBlue), [&](auto& traits, auto&) { traits.setFill(&oneColor); },
        script::boundary({{5, 5}, {95, 5}, {95, 20}, {5, 20}}), [](auto& traits, auto&) { traits.setFill(nullptr); },
        script::popTransform());
    draw();
    const std::vector<uint32_t> drawn = frame();
    settings.values.renderLevel = 5;
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    const std::vector<uint32_t> traced = words(image);
    keep("drawn", drawn);
    keep("traced", traced);
    EXPECT_LT(different(drawn, traced, 60), 250);
    draw();
    EXPECT_EQ(different(drawn, frame(), 0), 0);
}

/// Notes what it is told and may stop the render.
struct Monitor final : ZxGsRenderProgressMonitor {
    explicit Monitor(bool asynchronous = false) : asynchronous(asynchronous) {}
    bool progress(int32_t, float value, int32_t, int32_t, float, int32_t) override {
        done = value;
        return ++steps >= stopAfter;
    }
    void status(int32_t value) override {
        const std::lock_guard lock(mutex);
        statuses.push_back(value);
    }
    bool isAsynchronous() const override { return asynchronous; }
    bool heard(int32_t value) const {
        const std::lock_guard lock(mutex);
        return std::ranges::find(statuses, value) != statuses.end();
    }

    const bool asynchronous;
    std::atomic<int> steps{0}, stopAfter{INT32_MAX};
    std::atomic<float> done{0};
    mutable std::mutex mutex;
    std::vector<int32_t> statuses;
};

TEST_P(RayTraced, HostFollowsAndStopsAnImage) {
    settings.values.renderTarget = 2; // without an end of its own
    Monitor monitor(true);
    monitor.stopAfter = 3;
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    draw();
    ASSERT_TRUE(view->renderToImage(&image, &settings, &monitor, {0, 0, kSize - 1, kSize - 1}));
    constexpr int32_t kFinished = 2, kStopped = 3;
    for (int i = 0; i < 5000 && !monitor.heard(kFinished); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    EXPECT_TRUE(monitor.heard(kStopped));
    EXPECT_EQ(monitor.statuses.back(), kFinished);
    EXPECT_LT(different(frame(), words(image), 90), 900);
}

TEST_P(RayTraced, WindowRefinesWhileTheHostGoesOn) {
    draw();
    const std::vector<uint32_t> drawn = frame();
    Monitor monitor;
    EXPECT_EQ(view->beginInteractiveRender(&monitor), 0);
    const auto settle = [&] {
        draw();
        for (int i = 0; i < 3000 && !monitor.heard(3); ++i) {
            GetQorInternalServicesInstance()->runMainThreadRequests(5);
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        monitor.statuses.clear();
    };
    settle();
    keep("refined", frame());
    EXPECT_GT(monitor.steps, 1);
    EXPECT_LT(different(drawn, frame(), 60), 250);
    // An edit starts it again.
    Entity* cover = add({}, trueColor(0x20C040), face(0, 0, 100, 100, 40));
    settle();
    EXPECT_GT(pixel(50, 50) >> 8 & 255, pixel(50, 50) >> 16 & 255);
    db.erase(cover->objectId());
    settle();
    EXPECT_LT(different(drawn, frame(), 60), 250);
    view->endInteractiveRender();
    draw();
    EXPECT_EQ(different(drawn, frame(), 0), 0);
}

INSTANTIATE_TEST_SUITE_P(Threading, RayTraced, testing::Bool());

} // namespace
