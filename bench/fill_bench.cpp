// A drawing of hatched and filled rooms beside a plain OpenGL program that draws the same lines and triangles from one
// buffer: first frame, moved camera, and the memory that it takes.
#include "HostWindow.h"
#include "Measure.h"
#include "PlainPicture.h"
#include "host/ZxGeLineSeg2d.h"
#include "host/ZxGiHatchPattern.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <numbers>

namespace {

// Draws a square field of hatched rooms, in runPlain() as lines worked out beforehand and in
// runSystem() as edges filled with a hatch pattern. Both lay the rooms out in cells of 12 units
// with columns() to a row, and the pattern is chosen so that its lines lie as far apart as the
// plain ones. main() runs the system twice, first with a corner in view and then with the whole,
// and prints of the corner its memory alone.
constexpr int kWidth = HostWindow::kWidth, kHeight = HostWindow::kHeight;
constexpr double kRoom = 10, kSpacing = 0.5; // a room is hatched by lines at 45 degrees

struct Result {
    double first, moved, megabytes = 0;
};

// The least number whose square holds all rooms: 100 for 10,000, but 101 for 10,001.
int columns(int rooms) {
    int count = 1;
    while (count * count < rooms)
        ++count;
    return count;
}

Result runPlain(int rooms) {
    PlainPicture picture(kWidth, kHeight);
    Result result{};
    if (!picture.isThere())
        return result;
    const int across = columns(rooms);
    GLsizei count = 0;
    // The whole field on the two units of clip space: 100 columns are 1200 units.
    const float scale = float(2 / (across * 12.0));
    const auto draw = [&](int shift) {
        picture.place(scale, scale, -1 + 2.0f * float(shift) / kWidth, -1);
        picture.draw([&] { glDrawArrays(GL_LINES, 0, count); });
    };
    result.first = milliseconds([&] {
        std::vector<float> vertices;
        for (int i = 0; i < rooms; ++i) {
            const double x = i % across * 12, y = i / across * 12;
            // 39 lines a room, each clipped to the square. at = 5 goes from (0, 5) to (5, 10), at
            // = 15 from (5, 0) to (10, 5).
            for (double at = kSpacing; at < 2 * kRoom; at += kSpacing) {
                const double low = std::max(0.0, at - kRoom), high = std::min(at, kRoom);
                vertices.insert(vertices.end(), {float(x + low), float(y + kRoom - high), 0.0f, float(x + high),
                                                 float(y + kRoom - low), 0.0f});
            }
        }
        picture.setVertices(vertices);
        // Three floats a vertex; GL_LINES takes the vertices in pairs.
        count = GLsizei(vertices.size() / 3);
        draw(0);
    });
    int shift = 0;
    result.moved = best(7, [&] { draw(++shift); });
    return result;
}

/// The part is the share of the drawing's width that the window shows.
Result runSystem(int rooms, double part) {
    HostWindow host;
    Result result{};
    const int across = columns(rooms);
    // With 100 columns and a part of 0.1, the window shows 120 units, or 10 rooms by 10.
    const double field = across * 12.0 * part;
    const auto lookAt = [&](double shift) {
        // A shift of 1 is one pixel of the window's width, whatever part is shown.
        const ZxGePoint3d middle(field / 2 + shift * field / kWidth, field / 2, 0);
        host.lookAt(middle, field, field);
    };
    lookAt(0);

    ZxGiHatchPattern pattern;
    ZxArray<ZxGiHatchPatternDefinition> lines;
    // The step across the lines is 0.25 * sqrt(2), about 0.354. The plain lines lie 0.5 apart
    // along y, which is the same distance at 45 degrees.
    lines.append(ZxGiHatchPatternDefinition(std::numbers::pi / 4, 0, 0, -kSpacing / 2, kSpacing / 2));
    pattern.setPatternLines(lines);
    const double before = residentBytes();
    result.first = milliseconds([&] {
        for (int i = 0; i < rooms; ++i)
            host.db.addEntity([=, &pattern](ZxGiWorldDraw& draw) {
                const ZxGePoint2d low(i % across * 12, i / across * 12), high(low.x + kRoom, low.y + kRoom);
                // A closed loop, each side beginning where the last one ended. `loop` points into
                // this array, so both last just for the call of edge().
                ZxGeLineSeg2d sides[] = {
                    {low, {high.x, low.y}}, {{high.x, low.y}, high}, {high, {low.x, high.y}}, {{low.x, high.y}, low}};
                ZxArray<ZxGeCurve2d*> loop;
                for (ZxGeLineSeg2d& side : sides)
                    loop.append(&side);
                draw.subEntityTraits().setFill(&pattern);
                draw.geometry().edge(loop);
                // The pattern is meant for this one edge.
                draw.subEntityTraits().setFill(nullptr);
                return true;
            });
        host.addModelSpace();
        host.draw();
    });
    // Counts the host's entities as well, since `before` was read ahead of them.
    result.megabytes = (residentBytes() - before) / 1e6;
    int shift = 0;
    result.moved = best(7, [&] {
        lookAt(++shift);
        host.draw();
    });
    return result;
}

} // namespace

int main(int argc, char** argv) {
    DBRMInit();
    const int rooms = argc > 1 ? std::atoi(argv[1]) : 10000;
    // One after another in this order; the window of one is gone before the next begins.
    const Result corner = runSystem(rooms, 0.1), all = runSystem(rooms, 1), plain = runPlain(rooms);
    std::printf("%d hatches\n%-20s %10s %10s %8s\n", rooms, "", "system ms", "plain ms", "ratio");
    const auto row = [](const char* name, double ours, double theirs) {
        std::printf("%-20s %10.2f %10.2f %8.2f\n", name, ours, theirs, ours / theirs);
    };
    row("first frame", all.first, plain.first);
    row("moved camera", all.moved, plain.moved);
    std::printf("memory               %10.1f MB, %.1f MB when a hundredth is seen\n", all.megabytes, corner.megabytes);
}
