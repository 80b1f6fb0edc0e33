// What recording 10,000 polylines costs beside the bare copy of their points: at most 10 times as long, and at most 3
// times as much memory.

#include "Measure.h"
#include "capture/QorWorldDraw.h"
#include "drawables/containers/GsStdContainer.h"
#include "host/ZxGiWorldGeometry.h"
#include "model/GsModel.h"
#include "view/GsView.h"

#include <benchmark/benchmark.h>
#include <chrono>
#include <malloc.h>

namespace {

// Times two ways of keeping the same points, copying each polyline into a vector and recording it
// through QorWorldDraw into a container, and reports the second as a multiple of the first. Both
// take turns in one loop over points made before it, so a slow spell of the machine tends to hit
// both. Memory is compared once, after the loop.
const int kPolylines = amount(10000);
constexpr int kPoints = 101;

// One array for all polylines: polyline k starts at k * 101. Point 102 is the second one of
// polyline 1, at (1, 1, 4).
std::vector<ZxGePoint3d> makePoints() {
    std::vector<ZxGePoint3d> points;
    for (int i = 0; i < kPolylines * kPoints; ++i)
        points.emplace_back(i % kPoints, i / kPoints, (i * 7) % 5);
    return points;
}

struct Recorder {
    GsModel model{ZxGsModel::kMain, nullptr, nullptr, nullptr};
    GsView view;
    QorWorldDraw draw{model, view};

    GsPtr<GsContainer> record(const std::vector<ZxGePoint3d>& points) {
        const GsPtr<GsContainer> container = GsStdContainer::acquire();
        GsContainer* former = draw.setTraitsDrawable(container.get(), false);
        for (int i = 0; i < kPolylines; ++i)
            draw.geometry().polylineWithNormal(kPoints, &points[size_t(i) * kPoints], nullptr, -1);
        // The recorder is used again for the next container, so the former target goes back first.
        draw.restoreTraitsDrawable(former);
        return container;
    }
};

/// The copies stay, as the recorded points do.
void copyPoints(const std::vector<ZxGePoint3d>& points) {
    std::vector<std::vector<ZxGePoint3d>> copies;
    copies.reserve(kPolylines);
    for (int i = 0; i < kPolylines; ++i)
        copies.emplace_back(&points[size_t(i) * kPoints], &points[size_t(i) * kPoints] + kPoints);
    benchmark::DoNotOptimize(copies.data());
}

// Blocks within the heap, plus the large ones that malloc maps by themselves and uordblks leaves
// out.
size_t memoryInUse() { return mallinfo2().uordblks + mallinfo2().hblkhd; }

void recordPolylines(benchmark::State& state) {
    using Clock = std::chrono::steady_clock;
    const std::vector<ZxGePoint3d> points = makePoints();
    Recorder recorder;
    Clock::duration copying{}, recording{};
    for (auto _ : state) {
        const auto start = Clock::now();
        copyPoints(points);
        const auto middle = Clock::now();
        // The pointer dies at the semicolon, before the clock is read, as the copies die inside
        // copyPoints().
        benchmark::DoNotOptimize(recorder.record(points).get());
        copying += middle - start;
        recording += Clock::now() - middle;
    }
    const size_t before = memoryInUse();
    // Has to live until the memory is read in the next line.
    const GsPtr<GsContainer> kept = recorder.record(points);
    state.counters["memory/points"] = double(memoryInUse() - before) / double(points.size() * sizeof(ZxGePoint3d));
    state.counters["time/copy"] = double(recording.count()) / double(copying.count());
}
BENCHMARK(recordPolylines)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
