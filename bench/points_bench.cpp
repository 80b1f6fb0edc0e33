// A cloud of ten million points from a host's render buffer, orbited, beside a plain OpenGL program that draws the same
// points from one buffer.
//
//     points_bench [points]
#include "HostWindow.h"
#include "Measure.h"
#include "PlainPicture.h"
#include "host/ZxGiRenderBufferDescription.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <random>

namespace {

// Measures what the host's render buffer costs beside a single plain vertex buffer, for one random
// cloud. main fills a vector of x, y, z triples, hands it to runPlain, which works on a copy, and
// then to runSystem, which reads it in place. Both time a first frame that includes handing over
// the points, then frames with a changed camera, and return the growth of resident memory in
// megabytes. main prints the two results side by side.
struct Result {
    double first, orbit, memory;
};

Result runPlain(std::vector<float> points) {
    // Starting at 2 and stepping by 3 touches z alone: 1000 becomes 0.75 and -1000 becomes 0.25.
    // This alters the by-value copy, so runSystem still gets the original heights.
    for (size_t i = 2; i < points.size(); i += 3)
        points[i] = points[i] / 4000 + 0.5f; // within the depths that are drawn
    // The parameter's copy of the points is already resident here, so the growth doesn't count it.
    const double before = residentBytes();
    PlainPicture picture(HostWindow::kWidth, HostWindow::kHeight);
    if (!picture.isThere())
        return {};
    const auto draw = [&](int step) {
        // The scale in x changes with the step, so no frame repeats the one before it.
        picture.place(0.001f + 1e-5f * float(step), 0.001f, 0, 0);
        picture.draw([&] { glDrawArrays(GL_POINTS, 0, GLsizei(points.size() / 3)); });
    };
    const double first = milliseconds([&] {
        picture.setVertices(points);
        draw(0);
    });
    int step = 0;
    const double orbit = best(5, [&] { draw(++step); });
    return {first, orbit, (residentBytes() - before) / 1e6};
}

Result runSystem(const std::vector<float>& points) {
    HostWindow host;
    const auto lookAt = [&](int step) {
        const double angle = 0.02 * step;
        // Step 0 puts the eye at (0, -3000, 1500); later steps turn it about the z axis at the
        // same height, 0.02 radians a step.
        const ZxGeVector3d back(std::sin(angle), -std::cos(angle), 0.5);
        host.view->setView(ZxGePoint3d(0, 0, 0) + back * 3000.0, {0, 0, 0}, {0, 0, 1}, 2000, 1500, ZxGsView::kParallel);
    };
    lookAt(0);
    const double before = residentBytes();
    const double first = milliseconds([&] {
        host.db.addEntity([&](ZxGiWorldDraw& draw) {
            ZxGiRenderBufferDescription cloud;
            cloud.kind = 1;
            cloud.valuesPerVertex = 3;
            // The buffer points straight into the caller's vector, which outlives host because
            // host is local to this function.
            cloud.values = points.data();
            cloud.valueCount = int32_t(points.size());
            draw.geometry().renderBuffer(cloud);
            return true;
        });
        host.addModelSpace();
        host.draw();
    });
    int step = 0;
    const double orbit = best(5, [&] {
        lookAt(++step);
        host.draw();
    });
    return {first, orbit, (residentBytes() - before) / 1e6};
}

} // namespace

int main(int count, char** arguments) {
    DBRMInit();
    const int number = count > 1 ? std::atoi(arguments[1]) : amount(10'000'000);
    // The fixed seed gives the same sequence of points on each run with the same library.
    std::mt19937 random(1);
    std::normal_distribution<float> place(0, 250);
    std::vector<float> points(size_t(number) * 3);
    for (float& value : points)
        value = place(random);
    const Result plain = runPlain(points), system = runSystem(points);
    std::printf("%d points\n%-20s %10s %10s %8s\n", number, "", "system", "plain", "ratio");
    const auto row = [](const char* name, double ours, double theirs) {
        std::printf("%-20s %10.1f %10.1f %8.2f\n", name, ours, theirs, ours / theirs);
    };
    row("first frame, ms", system.first, plain.first);
    row("orbit, ms", system.orbit, plain.orbit);
    row("memory, MB", system.memory, plain.memory);
}
