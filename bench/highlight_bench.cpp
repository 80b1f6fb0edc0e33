// Highlighting 10,000 of 100,000 polylines in one go: what each costs the host, the frame that shows them, and frames
// afterwards.
#include "HostWindow.h"
#include "Measure.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxQorIntModel.h"

#include <cstdio>
#include <vector>

namespace {

// Takes a drawing of short polylines and times highlight calls on every tenth of them, apart from
// the frames that show the result. The highlights have a model of their own, whose root drawable
// is added to the same view as the model space. measure() runs the whole course once in place and
// once with threads, building and taking down its window each time.
const int kHighlighted = amount(10000), kEntities = 10 * kHighlighted;

void measure(bool threaded) {
    // Set before the window and its kernel are made.
    Spanlet::global()->setThreaded(threaded);
    HostWindow host;
    ZxGsView* view = host.view;
    auto* highlights = static_cast<ZxQorIntModel*>(
        host.kernel->createModel(ZxGsModel::kHighlight, &host.db, &zxdbOpenDrawable, &zxdbCloseDrawable));
    std::vector<ZxArray<ZxGsDrawableLink>> paths;
    for (int i = 0; i < kEntities; ++i) {
        // 400 to a row, 3.2 apart, fill the width of 1280; 100,000 make 250 rows, 950 of the 960
        // units high.
        const double x = i % 400 * 3.2, y = i / 400 * 3.8;
        auto* entity = host.db.addEntity([x, y](ZxGiWorldDraw& draw) {
            const ZxGePoint3d points[] = {{x, y, 0}, {x + 2, y, 0}, {x + 2, y + 2, 0}};
            draw.geometry().polylineWithNormal(3, points, nullptr, -1);
            return true;
        });
        // A path leads from the model space to the entity: two links.
        if (i % (kEntities / kHighlighted) == 0) {
            paths.emplace_back().append({host.db.modelSpace(), nullptr, nullptr});
            paths.back().append({entity->objectId(), entity, nullptr});
        }
    }
    host.addModelSpace();
    ZxGiDrawable* root = highlights->createHighlightDrawable(nullptr, 0, 0, view);
    view->add(root, highlights);
    const auto draw = [&] { host.draw(); };
    // The first frame of the drawing is kept out of the times below.
    draw();

    constexpr auto kHalo = GS::HighlightStyle(6);
    // The calls alone; the frame that shows their effect is timed by itself next.
    const double asked = milliseconds([&] {
        for (const auto& path : paths)
            highlights->highlightPath(path, 0, kHalo, view, false, false);
    });
    const double shown = milliseconds(draw);
    const double one = milliseconds([&] {
        highlights->unhighlightPath(paths.front(), 0, view);
        draw();
    });
    const double gone = milliseconds([&] {
        highlights->unhighlightAll(view);
        draw();
    });
    // After all are gone, so the frame shows a single highlight.
    const double single = milliseconds([&] {
        highlights->highlightPath(paths.front(), 0, kHalo, view, false, false);
        draw();
    });
    std::printf("%-10s %8.2f us an entity for the host, %7.2f ms to show all, %7.2f ms to take one away, "
                "%7.2f ms to take all away, %6.2f ms to show one\n",
                threaded ? "threaded" : "in place", asked * 1000 / kHighlighted, shown, one, gone, single);

    // From the inside out: the root leaves the view, then it goes, then its model, and the window
    // last.
    view->erase(root);
    highlights->destroyHighlightDrawable(root);
    host.kernel->deleteModel(highlights);
}

} // namespace

int main() {
    DBRMInit();
    for (const bool threaded : {false, true})
        measure(threaded);
}
