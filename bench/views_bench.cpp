// Further views of a drawing that a window shows already: a plan of outlines, numbers and inserts of marks. What a
// second window costs that shows all or a part, and a picture of a part (a clone of the view on a device of its own).
//
//     views_bench [things] [things seen in a part]
#include "HostWindow.h"
#include "Measure.h"
#include "host/Spanlet.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "imaging/Image.h"

#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <string>

namespace {

using Point = ZxGePoint3d;

constexpr int kWidth = HostWindow::kWidth, kHeight = HostWindow::kHeight;

double hostSeconds() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
}

/// Lots of one unit, each with its outline, its number and the marks at its corners.
class Plan {
public:
    explicit Plan(int things)
        : m_columns(std::max(1, int(std::sqrt(things / 3.0 * kWidth / kHeight)))), m_count(things) {}
    double width() const { return m_columns; }
    double height() const { return std::ceil(m_count / 3.0 / m_columns); }

    void addTo(ZxDbDatabase& db) const {
        std::array<ZxDbObjectId, 10> layers;
        for (size_t i = 0; i < layers.size(); ++i)
            layers[i] = db.addLayer((L"Layer " + std::to_wstring(i)).c_str(), ZxCmEntityColor(0xC3000001 + uint32_t(i)))
                            ->objectId();
        ZxDbBlockTableRecord* mark = db.addBlock(L"Mark");
        for (const double size : {0.04, 0.02})
            db.addEntity(
                [size](ZxGiWorldDraw& draw) {
                    draw.geometry().circle({0, 0, 0}, size, {0, 0, 1});
                    return true;
                },
                {}, mark->objectId());
        ZxGiTextStyle style;
        style.setFont(L"DejaVu Sans", false, false, 0, kPitchDefault, kFamilySwiss);
        style.setTextSize(0.2);
        for (int i = 0; i < m_count; ++i) {
            const Point low(i / 3 % m_columns, i / 3 / m_columns, 0);
            const ZxDbObjectId layer = layers[size_t(i * 7 / 3) % layers.size()];
            if (i % 3 == 0)
                db.addEntity(
                    [low](ZxGiWorldDraw& draw) {
                        const Point corners[] = {
                            low, {low.x + 0.9, low.y, 0}, {low.x + 0.8, low.y + 0.9, 0}, {low.x, low.y + 0.8, 0}, low};
                        draw.geometry().polylineWithNormal(5, corners, nullptr, -1);
                        return true;
                    },
                    layer);
            else if (i % 3 == 1)
                db.addEntity(
                    [low, style, name = std::to_wstring(i / 3)](ZxGiWorldDraw& draw) {
                        draw.geometry().text({low.x + 0.1, low.y + 0.3, 0}, {0, 0, 1}, {1, 0, 0}, name.c_str(), -1,
                                             false, style);
                        return true;
                    },
                    layer);
            else {
                auto insert = std::make_unique<ZxDbDrawn<ZxDbBlockReference>>();
                insert->onWorldDraw = [low, mark](ZxGiWorldDraw& draw) {
                    draw.geometry().pushModelTransform(ZxGeMatrix3d::translation({low.x, low.y, 0}));
                    draw.geometry().draw(mark);
                    draw.geometry().popModelTransform();
                    return true;
                };
                db.addEntity(std::move(insert), layer);
            }
        }
    }

private:
    int m_columns, m_count;
};

void serve(HostWindow& host, ZxGsDevice& device, const windows::Window& window) {
    int seen = window.invalidations();
    for (int i = 0; Spanlet::global()->config()->threading && i < 10000; ++i) {
        GetQorInternalServicesInstance()->runMainThreadRequests(2);
        host.draw();
        if (window.invalidations() != seen) {
            seen = window.invalidations();
            device.update(nullptr, false);
        } else if (device.isValid()) {
            break;
        }
    }
}

void print(const char* what, double held, const Spent& all) {
    std::printf("  %-34s holds the host %6.0f ms; %6.0f ms of work on all cores\n", what, held * 1e3, all.work);
}

void lookAt(ZxGsView& view, const Point& middle, double width) {
    view.setView(middle + ZxGeVector3d(0, 0, 10), middle, {0, 1, 0}, width, width * kHeight / kWidth,
                 ZxGsView::kParallel);
}

void run(const Plan& plan, double part, bool isThreaded) {
    Spanlet::global()->setThreaded(isThreaded);
    std::printf("%s\n", isThreaded ? "with threads" : "in place");
    HostWindow host;
    plan.addTo(host.db);
    const Point middle(plan.width() / 2, plan.height() / 2, 0);
    const double whole = std::max(plan.width(), plan.height() * kWidth / kHeight);
    lookAt(*host.view, middle, whole);
    const auto measure = [&](const char* what, auto&& work, auto&& wait) {
        double held = 0;
        const Spent all = spent([&] {
            const double from = hostSeconds();
            work();
            held = hostSeconds() - from;
            wait();
        });
        print(what, held, all);
    };
    measure(
        "first window", [&] { host.addModelSpace(), host.draw(); }, [&] { serve(host, *host.device, host.window); });

    ZxDbBlockTableRecord* space = nullptr;
    zxdbOpenObject(space, host.db.modelSpace(), ZxDbOpenMode::kForRead);
    for (const bool seesAll : {true, false}) {
        windows::Window window(kWidth, kHeight);
        ZxGsDevice* device = host.kernel->createDevice(&window, 0);
        ZxGsView* view = host.kernel->createView();
        view->setViewport({0, 0, kWidth - 1, kHeight - 1});
        device->add(view);
        device->update(nullptr, false);
        lookAt(*view, middle, seesAll ? whole : part);
        const auto wait = [&] { serve(host, *device, window); };
        measure(
            seesAll ? "second window on everything" : "second window on a part",
            [&] { view->add(space, host.model), device->update(nullptr, false); }, wait);
        const auto look = [&](const char* what, const Point& at, double width) {
            measure(
                what, [&] { lookAt(*view, at, width), device->update(nullptr, false); }, wait);
        };
        look("  moved a little", middle + ZxGeVector3d(part / 10, 0, 0), seesAll ? whole : part);
        look("  then elsewhere", {middle.x / 2, middle.y / 2, 0}, part);
        look("  then all", middle, whole);
        measure(
            "  closed", [&] { device->erase(view), host.kernel->deleteView(view), host.kernel->deleteDevice(device); },
            [] {});
    }
    space->close();

    lookAt(*host.view, middle, part);
    measure(
        "first window on a part", [&] { host.draw(); }, [&] { serve(host, *host.device, host.window); });
    measure(
        "picture of a part",
        [&] {
            ZxGsDevice* device = host.kernel->createDevice(nullptr, 1);
            ZxGsView* view = host.view->clone(true, 1);
            device->onSize(kWidth, kHeight);
            view->setViewport({0, 0, kWidth - 1, kHeight - 1});
            device->add(view);
            device->getSnapShot({0, 0}, ZxGsDCRect(), 0, 0);
            device->erase(view);
            host.kernel->deleteView(view);
            host.kernel->deleteDevice(device);
        },
        [] {});
}

} // namespace

int main(int count, char** arguments) {
    const int things = count > 1 ? std::atoi(arguments[1]) : amount(50000);
    const double seen = count > 2 ? std::atof(arguments[2]) : 100;
    DBRMInit();
    for (const bool isThreaded : {false, true})
        run(Plan(things), std::sqrt(seen / 3 * kWidth / kHeight), isThreaded);
}
