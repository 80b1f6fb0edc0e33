// Frames and picks of a large drawing: 100,000 small faces in a square, of which the window shows all or a corner.
#include "drawthread/DrawFixture.h"

#include "Measure.h"
#include "frame/GsSelectionRendererData.h"
#include "frame/GsTsSelectionDeque.h"
#include "host/ZxQorSelectionRequest.h"

#include <benchmark/benchmark.h>

namespace {

// Times redraws and picks on one square field of faces that the benchmarks share. The constructor
// queues each face for the main and the selection world, commits them in one packet, and draws
// once, so the first frame is outside the clocks. show() sets the camera and leaves it there for
// whoever comes next; a benchmark that needs a certain view calls it first.
class Drawing : public DrawFixture {
public:
    // Rows, not faces: 316 * 316 are 99,856 faces. A share of 0.1 leaves 31 rows, thus 961 faces,
    // about a hundredth.
    static inline const int kRows = amount(316);

    Drawing() {
        const GsPtr<GsChangePacketQueue> queue(new GsChangePacketQueue);
        for (int i = 0; i < kRows * kRows; ++i) {
            nodes.push_back(rectangle({i % kRows * 10.0, i / kRows * 10.0, 0}, 5, 5, kRed));
            queue->pushAddNode(GsWorldType::Main, 0, nodes.back().Get());
            queue->pushAddNode(GsWorldType::Selection, 0, nodes.back().Get());
        }
        thread().commitChangePacket(view, queue);
        show(kRows * 10, 0);
        redraw();
    }
    void show(double field, double x) {
        GsDrawCameraGeometry geometry;
        // The middle of a square that is `field` wide, moved along by x. The eye is straight
        // above.
        geometry.target = {field / 2 + x, field / 2, 0};
        geometry.eye = {field / 2 + x, field / 2, 10};
        geometry.perspective = false;
        thread().setCamera(view, geometry, {field, field, kSize, kSize, false});
        view->cameraStamp = GsChangeCounter::next();
    }
    std::vector<Node> nodes;

    static Drawing& get() {
        static auto& drawing = *new Drawing; // its threads would be gone at the process's end
        return drawing;
    }
};

void unchanged(benchmark::State& state) {
    Drawing& drawing = Drawing::get();
    for (auto _ : state)
        drawing.redraw();
}
BENCHMARK(unchanged)->Unit(benchmark::kMicrosecond);

/// All of the drawing, or 10 faces by 10.
void moved(benchmark::State& state) {
    Drawing& drawing = Drawing::get();
    double x = 0;
    for (auto _ : state) {
        // x grows with each round, so no two frames in a row have the same camera.
        drawing.show(state.range(0), x += 0.01);
        drawing.redraw();
    }
}
BENCHMARK(moved)->Arg(Drawing::kRows * 10)->Arg(100)->Unit(benchmark::kMicrosecond);

/// One face goes and comes back while a corner is shown.
void changed(benchmark::State& state) {
    Drawing& drawing = Drawing::get();
    drawing.show(100, 0);
    // Face 5 is at x = 50 in the first row, within the 100 units that are shown.
    const auto& node = drawing.nodes[state.range(0)];
    // A round is two frames, one without the face and one with it, and leaves the drawing whole.
    for (auto _ : state) {
        drawing.remove(node);
        drawing.redraw();
        drawing.add(node);
        drawing.redraw();
    }
}
BENCHMARK(changed)->Arg(5)->Unit(benchmark::kMicrosecond);

void pick(benchmark::State& state) {
    Drawing& drawing = Drawing::get();
    drawing.show(Drawing::kRows * 10, 0);
    for (auto _ : state) {
        ZxQorSelectionRequest request;
        request.singleHit = 1;
        GsSelectionRendererData data;
        data.regionKind = GsSelectionRendererData::kRectangleTouching;
        // A spot 0.02 wide just beside (30, 20), the place of the face in column 3 of row 2.
        data.rect = {30.1, 30.12, 20.1, 20.12};
        // A deque for each round, so none finds the results of the round before.
        GsTsSelectionDeque results;
        drawing.thread().select(drawing.view, request, data, results);
        results.pop(std::nullopt);
    }
}
BENCHMARK(pick)->Unit(benchmark::kMicrosecond);

} // namespace

BENCHMARK_MAIN();
