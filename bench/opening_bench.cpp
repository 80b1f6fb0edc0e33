// Opening a drawing of 2,000 shells with 5,000 faces each while the host's user-interface thread stays free for the
// user: how long until the picture is whole, how much of that the main thread worked, how many cores worked.
//
//     opening_bench [shells] [faces]
#include "HostWindow.h"
#include "Measure.h"
#include "host/Spanlet.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <thread>
#include <vector>

namespace {

constexpr int kWidth = HostWindow::kWidth, kHeight = HostWindow::kHeight;

double seconds(clockid_t clock) {
    timespec now;
    clock_gettime(clock, &now);
    return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
}

/// A hilly square of unit size.
struct Hills {
    explicit Hills(int faces) {
        const int side = std::max(1, int(std::sqrt(faces)));
        for (int y = 0; y <= side; ++y)
            for (int x = 0; x <= side; ++x)
                points.emplace_back(double(x) / side, double(y) / side, 0.1 * std::sin(x * 0.7) * std::cos(y * 0.5));
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                const int corner = y * (side + 1) + x;
                list.insert(list.end(), {4, corner, corner + 1, corner + side + 2, corner + side + 1});
            }
    }
    std::vector<ZxGePoint3d> points;
    std::vector<int32_t> list;
};

void open(int shells, const Hills& hills, const char* road) {
    HostWindow host;
    const int columns = int(std::ceil(std::sqrt(shells * double(kWidth) / kHeight)));
    const double width = columns, height = width * kHeight / kWidth;
    host.lookAt({width / 2, height / 2, 0}, width, height);
    for (int i = 0; i < shells; ++i) {
        std::vector<ZxGePoint3d> points = hills.points;
        for (ZxGePoint3d& point : points)
            point = point + ZxGeVector3d(i % columns, i / columns, 0);
        host.db.addEntity([points = std::move(points), &hills](ZxGiWorldDraw& draw) {
            draw.geometry().shell(uint32_t(points.size()), points.data(), uint32_t(hills.list.size()),
                                  hills.list.data(), nullptr, nullptr, nullptr, nullptr, true);
            return true;
        });
    }
    host.addModelSpace();

    // What a host does all day: it serves the main thread and paints when the window asks for it. The picture is whole
    // once no thread works any more. The threads' own clocks tell their work, whatever else runs on the machine.
    struct Moment {
        double time = seconds(CLOCK_MONOTONIC), work = seconds(CLOCK_PROCESS_CPUTIME_ID);
    };
    const Moment start;
    Moment end = start, last = start;
    double busy = 0, longest = 0;
    const auto take = [&](auto&& step) {
        const double from = seconds(CLOCK_THREAD_CPUTIME_ID);
        step();
        const double took = seconds(CLOCK_THREAD_CPUTIME_ID) - from;
        busy += took;
        longest = std::max(longest, took);
    };
    int painted = host.window.invalidations(), frames = 1;
    take([&] { host.device->updateAsynchronously(nullptr); });
    while (last.time - end.time < 1) {
        take([] { GetQorInternalServicesInstance()->runMainThreadRequests(5); });
        if (host.window.invalidations() != painted) {
            painted = host.window.invalidations();
            take([&] { host.device->updateAsynchronously(nullptr); });
            ++frames;
        } else {
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
        const Moment now;
        if (now.time - last.time < 0.01)
            continue;
        if (now.work - last.work > 0.3 * (now.time - last.time))
            end = now;
        last = now;
    }
    const double total = end.time - start.time;
    std::printf(
        "%-8s whole after %6.2f s, %d frames; main thread worked %3.0f ms, free for %3.0f %%, at most %3.0f ms at a "
        "time; %.1f s of work, %.1f cores; %.1f GB\n",
        road, total, frames, busy * 1e3, 100 * (1 - busy / total), longest * 1e3, end.work - start.work,
        (end.work - start.work) / total, residentBytes() * 1e-9);
}

} // namespace

int main(int count, char** arguments) {
    const int shells = count > 1 ? std::atoi(arguments[1]) : amount(2000),
              faces = count > 2 ? std::atoi(arguments[2]) : 5000;
    const Hills hills(faces);
    Spanlet::global()->setThreaded(true);
    DBRMInit();
    open(shells, hills, "view");
    Spanlet::global()->config()->gsPath = true;
    open(shells, hills, "jobs");
}
