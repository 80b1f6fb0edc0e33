/*
 * Sets up a small scene for tests of the ray tracer, with the means to follow a render and compare
 * its pictures. RayTraced switches the tracer on, adds a floor and a box and looks at them in
 * perspective. A test hands a Monitor to a render, waits with becomes() for what other threads do,
 * and turns images into words to count the pixels that differ.
 */
#pragma once

#include "DrawingFixture.h"

#include "host/ZxDbLumexRenderSettings.h"
#include "host/ZxGsRenderProgressMonitor.h"
#include "imaging/Image.h"
#include "imaging/PictureFile.h"
#include "raytracer/LumexToolkit.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <thread>

/// The tracer can be started from the first view on.
struct RayTracer {
    RayTracer() { VYR::Lumex::LumexToolkit::Enable(true); }
    ~RayTracer() { VYR::Lumex::LumexToolkit::Enable(false); }
};

// The bits of the index choose the corner: 5 is b.x, a.y, b.z. The faces turn outwards only if a
// is the lower corner in all three directions.
inline auto box(ZxGePoint3d a, ZxGePoint3d b) {
    std::vector<ZxGePoint3d> corners;
    for (int i = 0; i < 8; ++i)
        corners.push_back({i & 1 ? b.x : a.x, i & 2 ? b.y : a.y, i & 4 ? b.z : a.z});
    return script::shell(corners,
                         {4, 0, 2, 3, 1, 4, 4, 5, 7, 6, 4, 0, 1, 5, 4, 4, 1, 3, 7, 5, 4, 3, 2, 6, 7, 4, 2, 0, 4, 6});
}

/// Notes what it is told and may stop the render.
struct Monitor final : ZxGsRenderProgressMonitor {
    explicit Monitor(bool asynchronous = false) : asynchronous(asynchronous) {}
    bool progress(int32_t, float value, int32_t, int32_t, float, int32_t) override {
        done = value;
        // Returning true asks for the end. The default limit is out of reach, and a test may lower
        // it while the render runs.
        return ++steps >= stopAfter;
    }
    void status(int32_t value) override {
        // Statuses may come from another thread while heard() searches the list.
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

/// Waits for something that other threads do; the host's own queue is served meanwhile.
template <typename Condition>
bool becomes(Condition condition) {
    // Gives up after 10000 tries with a pause of at least a millisecond each, so about ten seconds
    // or more. The condition is asked once more at the end, so it must bear being called again
    // after it was met.
    for (int i = 0; i < 10000 && !condition(); ++i) {
        GetQorInternalServicesInstance()->runMainThreadRequests(1);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return condition();
}

// The tracer is the first base, so it is on before DrawingFixture is built and goes off only after
// that is gone.
class RayTraced : private RayTracer, public DrawingFixture {
protected:
    RayTraced() {
        view->setVisualStyle(ZxGiVisualStyle(8));
        // A table on a floor, seen from above at an angle.
        add({}, trueColor(0xC0C0C0), face(0, 0, 100, 100, 0));
        add({}, trueColor(0xE04020), box({30, 30, 10}, {70, 70, 30}));
        const ZxGePoint3d target(50, 50, 10);
        view->setView(target + ZxGeVector3d(60, -120, 110), target, ZxGeVector3d(0, 0, 1), 110, 110,
                      ZxGsView::kPerspective);
    }

    /// For a look at what went wrong: GS_PICTURES names a folder.
    static void keep(const char* name, std::vector<uint32_t> words) {
        const char* folder = std::getenv("GS_PICTURES");
        if (!folder)
            return;
        const Imvo::Image picture(words.data(), words.size() * 4, kSize * 4, {kSize, kSize},
                                  std::make_shared<Imvo::RgbModel>(1, 2));
        PictureFile::write(std::string(folder) + "/" + name + ".png", PictureFile::Format::png, picture, false);
    }
    static std::vector<uint32_t> words(const Imvo::Image& image) {
        // Counts on four bytes for each pixel and rows without gaps.
        std::vector<uint32_t> result(size_t(image.width()) * size_t(image.height()));
        std::memcpy(result.data(), image.pixelData(), result.size() * 4);
        return result;
    }
    /// Pixels whose brightness differs by more than that.
    static int different(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b, int tolerance) {
        int count = 0;
        for (size_t i = 0; i < a.size(); ++i)
            for (int shift : {0, 8, 16})
                if (std::abs(int(a[i] >> shift & 255) - int(b[i] >> shift & 255)) > tolerance) {
                    ++count;
                    break;
                }
        return count;
    }

    ZxDbLumexRenderSettings settings;
};
