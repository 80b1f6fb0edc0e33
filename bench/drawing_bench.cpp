// A whole drawing through the host's interfaces beside a plain OpenGL program that fills and draws one buffer of the
// same vertices: first frame, moved camera, unchanged frame and pick, for 10,000 and 100,000 polylines of 100 segments
// and 100,000 single lines. Two numbers on the command line stand for entities and their points.
#include "HostWindow.h"
#include "Measure.h"
#include "PlainPicture.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "host/ZxQorSelectionRequest.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <random>

namespace {

// Draws the same random polylines twice, by runPlain() with bare OpenGL and by runSystem() through
// a HostWindow, and prints the times side by side. main() makes the points once for each size and
// hands them to both, so the two differ in the way of drawing alone. Both show one unit as one
// pixel and move the camera by a pixel a frame. runSystem() also times what the host spends on its
// entities, an unchanged frame and a pick, for which the plain program has no counterpart.
constexpr int kWidth = HostWindow::kWidth, kHeight = HostWindow::kHeight;

/// Short curves all over the window, in units of pixels.
std::vector<ZxGePoint3d> makePoints(int polylines, int pointCount) {
    // A fixed seed: each run of the program draws the same curves.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> x(20, kWidth - 20), y(20, kHeight - 20), turn(-0.4, 0.4), angle(0, 6.28);
    std::vector<ZxGePoint3d> points;
    points.reserve(size_t(polylines) * pointCount);
    // 101 points make a curve of 50 pixels, two points a line of 10.
    const double step = pointCount > 2 ? 0.5 : 10;
    for (int i = 0; i < polylines; ++i) {
        ZxGePoint3d p(x(random), y(random), 0);
        double direction = angle(random);
        for (int k = 0; k < pointCount; ++k) {
            points.push_back(p);
            direction += turn(random);
            p.x += std::cos(direction) * step;
            p.y += std::sin(direction) * step;
        }
    }
    return points;
}

struct Result {
    Spent first, moved;
    Spent host; ///< of the first frame: making the entities, opening and closing each once
    double still = 0, pick = 0, bytes = 0;
};

/// What a program of a page does: one buffer, one draw, the picture read for the window.
Result runPlain(const std::vector<ZxGePoint3d>& points, int pointCount) {
    PlainPicture picture(kWidth, kHeight);
    Result result{};
    if (!picture.isThere())
        return result;
    // Caught by reference in `draw`: it is 0 until the indices are filled in below.
    GLsizei count = 0;
    const auto draw = [&](int shift) {
        // Pixels to clip space: x = 640 goes to 0, and a shift of 1 moves the picture by one
        // pixel.
        picture.place(2.0f / kWidth, 2.0f / kHeight, -1 + 2.0f * float(shift) / kWidth, -1);
        picture.draw([&] { glDrawElements(GL_LINES, count, GL_UNSIGNED_INT, nullptr); });
    };
    result.first = spent([&] {
        std::vector<float> vertices;
        std::vector<uint32_t> indices;
        vertices.reserve(points.size() * 3);
        indices.reserve(points.size() * 2);
        for (size_t i = 0; i < points.size(); ++i) {
            vertices.insert(vertices.end(), {float(points[i].x), float(points[i].y), 0.0f});
            // Pairs of neighbours, but none from the last point of a polyline to the first of the
            // next: 101 points give 100 segments.
            if (int(i % size_t(pointCount)) != pointCount - 1)
                indices.insert(indices.end(), {uint32_t(i), uint32_t(i + 1)});
        }
        picture.setVertices(vertices);
        picture.setIndices(indices);
        count = GLsizei(indices.size());
        draw(0);
    });
    int shift = 0;
    result.moved = leastSpent(7, [&] { draw(++shift); });
    return result;
}

Result runSystem(const std::vector<ZxGePoint3d>& points, int pointCount) {
    HostWindow host;
    Result result{};
    const auto lookAt = [&](double shift) {
        const ZxGePoint3d middle(kWidth / 2 + shift, kHeight / 2, 0);
        host.lookAt(middle, kWidth, kHeight);
    };
    lookAt(0);

    // Takes the database, as a second one is filled the same way below. The entities keep pointers
    // into `points`, which therefore has to outlive the drawing.
    const auto addEntities = [&](ZxDbDatabase& db) {
        for (size_t i = 0; i < points.size(); i += size_t(pointCount))
            db.addEntity([polyline = &points[i], pointCount](ZxGiWorldDraw& draw) {
                draw.geometry().polylineWithNormal(uint32_t(pointCount), polyline, nullptr, -1);
                return true;
            });
    };
    double hostBytes = 0;
    const double before = residentBytes();
    result.first = spent([&] {
        addEntities(host.db);
        // Read between adding the entities and showing them, so that the host's own share can be
        // taken off below.
        hostBytes = residentBytes() - before;
        host.addModelSpace();
        host.draw();
    });
    result.bytes = residentBytes() - before - hostBytes;
    int shift = 0;
    result.moved = leastSpent(7, [&] {
        // Another camera in each run, one pixel further, so no run repeats the frame before.
        lookAt(++shift);
        host.draw();
    });
    // Back to where pixels and units agree again, which the pick below counts on. This frame is
    // not timed.
    lookAt(0);
    host.draw();
    result.still = best(7, [&] {
        // Asks for a frame by way of the sprite model, while nothing in the main drawing has
        // changed.
        host.device->invalidateAll(ZxGsModel::kSprite);
        host.draw();
    });

    int hits = 0;
    ZxQorSelectionRequest request;
    request.context = &hits;
    // The lambda catches nothing; the counter reaches it through `context`.
    request.hit = [](void* context, ZxQorSelectionData*, GsSelectionHit*) {
        ++*static_cast<int*>(context);
        return false;
    };
    request.mode = 1;
    const ZxGePoint3d& middle = points[size_t(pointCount) / 2];
    // A point on the first polyline. Window rows count from the top and the drawing's y from the
    // bottom: y = 900 is row 60.
    const int32_t x = int32_t(middle.x), y = kHeight - int32_t(middle.y);
    request.rect[0] = x - 2, request.rect[1] = y - 2, request.rect[2] = x + 2, request.rect[3] = y + 2;
    result.pick = best(20, [&] { GetQorInternalServicesInstance()->select(host.view, request); });
    // The count is over all 20 runs.
    if (hits == 0)
        std::printf("the pick found nothing\n");

    // Never shown: it is there to time the making, opening and closing of entities without any
    // drawing.
    ZxDbDatabase alone;
    result.host = spent([&] {
        addEntities(alone);
        ZxDbBlockTableRecord* space = nullptr;
        zxdbOpenObject(space, alone.modelSpace(), ZxDbOpenMode::kForRead);
        for (const ZxDbObjectId id : space->entityIds()) {
            ZxDbObject* entity = nullptr;
            if (zxdbOpenObject(entity, id, ZxDbOpenMode::kForRead) == Quor::ErrorStatus::eOk)
                entity->close();
        }
        space->close();
    });
    return result;
}

} // namespace

int main(int argc, char** argv) {
    DBRMInit();
    std::printf("%-10s %-24s %10s %10s %8s %14s\n", "polylines", "", "system ms", "plain ms", "ratio", "ratio of work");
    std::vector<std::pair<int, int>> sizes = {{amount(10000), 101}, {amount(100000), 101}, {amount(100000), 2}};
    // One number alone stands for entities of 101 points.
    if (argc > 1)
        sizes = {{std::atoi(argv[1]), argc > 2 ? std::atoi(argv[2]) : 101}};
    for (const auto& [polylines, pointCount] : sizes) {
        const std::vector<ZxGePoint3d> points = makePoints(polylines, pointCount);
        const Result plain = runPlain(points, pointCount);
        const Result system = runSystem(points, pointCount);
        // Milliseconds for all into microseconds for one: 500 ms for 100,000 polylines are 5
        // microseconds each.
        std::printf("%d points each, %.0f bytes and %.1f microseconds an entity until the first frame\n", pointCount,
                    system.bytes / polylines, system.first.work * 1000 / polylines);
        const auto row = [&, polylines = polylines](const char* name, const Spent& ours, const Spent& theirs) {
            std::printf("%-10d %-24s %10.2f %10.2f %8.2f %14.2f\n", polylines, name, ours.wall, theirs.wall,
                        ours.wall / theirs.wall, ours.work / theirs.work);
        };
        row("first frame", system.first, plain.first);
        // A part of the system's first frame, measured by itself and set against the whole of the
        // plain one.
        row("  the host's own part", system.host, plain.first);
        row("frame, moved camera", system.moved, plain.moved);
        std::printf("%-10d %-24s %10.2f\n", polylines, "frame, nothing changed", system.still);
        std::printf("%-10d %-24s %10.3f\n", polylines, "point pick", system.pick);
    }
}
