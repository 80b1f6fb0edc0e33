/*
 * Holds the table of performance rows and the arithmetic that turns raw ticks into times and
 * shares. A row carries only its kind and name; its values sit in the array for that kind, at the
 * place given by how many rows of the same kind come before it. valueOf() works that place out
 * while compiling, and text() uses it to pick the few rows of its report. accumulatePerfTimer()
 * closes one measurement on a timer whose start has been set, and percent() relates the sum to the
 * first timer of the table.
 */
#include "common/GsPerfCounters.h"

#include <algorithm>
#include <chrono>
#include <cwchar>

namespace {
using Row = GsCounterRow;

// The order within a kind is the numbering of its array, so a row put in between moves the later
// rows of that kind by one place. "Total" has to stay the first timer, because percent() and
// text() read timers[0] as the whole.
constexpr std::array<Row, GsPerfCounters::kRowCount> kRows{{
    {Row::kTimer, "Total"},
    {Row::kHeading, "Memory"},
    {Row::kBytes, "GsMemory/GsMalloc bytes"},
    {Row::kObjects, "Views"},
    {Row::kObjects, "Models"},
    {Row::kObjects, "Drawables"},
    {Row::kObjects, "Attributes"},
    {Row::kObjects, "Geometrys"},
    {Row::kObjects, "Containers"},
    {Row::kObjects, "Tristrips"},
    {Row::kObjects, "RenderBuffers"},
    {Row::kObjects, "SolidPrimitives"},
    {Row::kObjects, "Linestrips"},
    {Row::kObjects, "Polylines"},
    {Row::kObjects, "RaysAndXLines"},
    {Row::kObjects, "Circles"},
    {Row::kObjects, "CircularArcs"},
    {Row::kObjects, "Ellipses"},
    {Row::kObjects, "EllipticalArcs"},
    {Row::kObjects, "Splines"},
    {Row::kObjects, "Polypoints"},
    {Row::kObjects, "Points"},
    {Row::kObjects, "SHXTexts"},
    {Row::kObjects, "TTFTexts"},
    {Row::kObjects, "RasterImages"},
    {Row::kObjects, "OwnerDraws"},
    {Row::kObjects, "Symbols"},
    {Row::kObjects, "Fills"},
    {Row::kObjects, "GDIs"},
    {Row::kObjects, "PointClouds"},
    {Row::kObjects, "LinetypeNodes"},
    {Row::kObjects, "StdGenericNodes"},
    {Row::kObjects, "NodeInstances"},
    {Row::kObjects, "Instances"},
    {Row::kObjects, "LODRenderNodes"},
    {Row::kObjects, "DrawDevices"},
    {Row::kObjects, "SceneDevices"},
    {Row::kObjects, "RegenPackets"},
    {Row::kObjects, "Tasks"},
    {Row::kHeading, "ChangePacket"},
    {Row::kCounter, "MainAdds"},
    {Row::kCounter, "MainRemoves"},
    {Row::kCounter, "MainDelayedRemoves"},
    {Row::kCounter, "MainChanges"},
    {Row::kCounter, "MainDrawOrderChanges"},
    {Row::kCounter, "MainCommits"},
    {Row::kCounter, "Adds"},
    {Row::kCounter, "Removes"},
    {Row::kCounter, "Changes"},
    {Row::kCounter, "DrawOrderChanges"},
    {Row::kCounter, "Commits"},
    {Row::kCounter, "SelectionChanges"},
    {Row::kHeading, "ZxGi"},
    {Row::kCounter, "setAttributes()"},
    {Row::kCounter, "worldDraw()"},
    {Row::kCounter, "viewportDraw()"},
    {Row::kTimer, "mainThreadQueue"},
    {Row::kTimer, "expandProxy()"},
    {Row::kTimer, "drawRegenQueued()"},
    {Row::kTimer, "mesh()"},
    {Row::kTimer, "shell()"},
    {Row::kTimer, "polyline()"},
    {Row::kTimer, "polypoint()"},
    {Row::kTimer, "polygon()"},
    {Row::kTimer, "text()"},
    {Row::kTimer, "image()"},
    {Row::kTimer, "polyPolygon()"},
    {Row::kHeading, "Geometry Consolidation"},
    {Row::kTimer, "optimizeGeometry()"},
    {Row::kCounter, "drawable count (unopt)"},
    {Row::kCounter, "drawable count (opt)"},
    {Row::kHeading, "Selection"},
    {Row::kTimer, "vyrSelect()"},
    {Row::kTimer, "vyrSelect() callback"},
    {Row::kHeading, "GsView"},
    {Row::kTimer, "internalUpdate()"},
    {Row::kTimer, "internalUpdateWorker()"},
    {Row::kTimer, "traverse()"},
    {Row::kTimer, "render()"},
    {Row::kTimer, "renderList()"},
    {Row::kTimer, "drawSceneImp()"},
    {Row::kTimer, "drawPathImp()"},
    {Row::kHeading, "GsRenderer"},
    {Row::kTimer, "beginPicture()"},
    {Row::kTimer, "endPicture()"},
    {Row::kTimer, "establish()"},
    {Row::kTimer, "drawScene()"},
    {Row::kTimer, "setVisualStyle()"},
    {Row::kCounter, "setVsColors Hit"},
    {Row::kCounter, "setVsColors Miss"},
    {Row::kHeading, "GsGeometry"},
    {Row::kHeading, "Draw"},
    {Row::kTimer, "applyEffects - linestrip"},
    {Row::kTimer, "applyEffects - polyline"},
    {Row::kTimer, "applyEffects - jitter/extended"},
    {Row::kHeading, "Long-lead"},
    {Row::kTimer, "Frame"},
    {Row::kTimer, "Traverse"},
    {Row::kTimer, "buildInstance"},
    {Row::kTimer, "buildInstanceInner"},
    {Row::kTimer, "syncChild"},
    {Row::kTimer, "acquireCachedEffInst"},
    {Row::kObjects, "GsThreadRequest count"},
    {Row::kTimer, "GsDrawDevice update"},
    {Row::kTimer, "GsDrawView render"},
    {Row::kTimer, "PaneSetRender"},
    {Row::kTimer, "StyleGraph"},
    {Row::kTimer, "CopyRaster"},
    {Row::kCounter, "Draw call"},
    {Row::kCounter, "Draw call by original render node"},
    {Row::kCounter, "Draw call by unoriginal render node"},
    {Row::kCounter, "Draw Instanced call"},
    {Row::kCounter, "NewVertexBuffer in draw thread"},
    {Row::kCounter, "NewIndexBuffer in draw thread"},
    {Row::kCounter, "NewVertexBuffer in main thread"},
    {Row::kCounter, "NewIndexBuffer in main thread"},
    {Row::kHeading, "VYR Style fragment"},
    {Row::kTimer, "ToStylizationDataTypeFragment"},
    {Row::kTimer, "ModelToScreenLineFragment"},
    {Row::kTimer, "ScreenToModelLineFragment"},
    {Row::kTimer, "SymbolizationFragment"},
    {Row::kTimer, "LinePatternFragment"},
    {Row::kTimer, "LineWeightFragment"},
    {Row::kHeading, "State Changes"},
    {Row::kCounter, "Color State Changes"},
    {Row::kCounter, "Lighting Mode State Changes"},
    {Row::kCounter, "Transform State Changes"},
    {Row::kCounter, "Transform State Matches"},
    {Row::kCounter, "Line Weight State Changes"},
    {Row::kHeading, "Scratch timers"},
    {Row::kTimer, "Scratch Timer 1"},
    {Row::kTimer, "Scratch Timer 2"},
    {Row::kTimer, "Scratch Timer 3"},
    {Row::kTimer, "Scratch Timer 4"},
}};

constexpr size_t count(Row::Kind kind) {
    return size_t(std::ranges::count_if(kRows, [=](const Row& row) { return row.kind == kind; }));
}
// A timer row added without making room in the array, or the reverse, stops the build here; the
// next two lines do the same for counters and objects.
static_assert(count(Row::kTimer) == std::tuple_size_v<decltype(GsPerfCounters::timers)>);
static_assert(count(Row::kCounter) == std::tuple_size_v<decltype(GsPerfCounters::counters)>);
static_assert(count(Row::kObjects) == std::tuple_size_v<decltype(GsPerfCounters::objects)>);
static_assert(count(Row::kBytes) == 1);

/// The place of a row's values; a name that no row has doesn't compile.
consteval size_t valueOf(std::string_view name) {
    // One running count for each kind. "StdGenericNodes" is entry 31 of the table, counted from 0,
    // but only 28 object rows come before it, so the answer is 28.
    std::array<size_t, Row::kKinds> before{};
    for (const Row& row : kRows) {
        if (row.name == name)
            return before[row.kind];
        ++before[row.kind];
    }
    // A throw reached during constant evaluation is a compile error, so no index past the end can
    // come out.
    throw "no such row";
}

void restart(GsPerfTimer& timer) {
    // Clearing the start too drops a measurement under way: its end then finds 0 and adds nothing.
    timer.start = 0;
    timer.ticks = 0;
    timer.calls = 0;
}
} // namespace

const std::array<GsCounterRow, GsPerfCounters::kRowCount> GsPerfCounters::rows = kRows;

int64_t perfTicks() {
    using namespace std::chrono;
    // Counted on the steady clock, which setting the system time doesn't move. milliseconds() is
    // right only as long as kPerfFrequency is the number of these ticks in a second.
    return duration_cast<nanoseconds>(steady_clock::now().time_since_epoch()).count();
}

void accumulatePerfTimer(GsPerfTimer& timer) {
    // The exchange takes the start and clears it in one step, so of two threads that end the same
    // timer only one adds the time. Zero stands for not started; with timing off, the start isn't
    // touched.
    const int64_t start = performanceCounters.timing ? timer.start.exchange(0) : 0;
    if (start == 0)
        return;
    timer.ticks += perfTicks() - start;
    ++timer.calls;
}

double GsPerfCounters::percent(const GsPerfTimer& timer) const {
    const double total = double(timers[0].ticks);
    // A total of 0, as after reset(), answers 0 for any timer instead of dividing by it. 250 ticks
    // of a total of 1000 give 25, and nothing caps the result at 100.
    return total != 0 ? double(timer.ticks) * 100 / total : 0.0;
}

double GsPerfCounters::milliseconds(const GsPerfTimer& timer) { return double(timer.ticks) * 1000 / kPerfFrequency; }

// Object counts and the timing switch are left as they are. The values are cleared one after
// another, so what another thread adds meanwhile may survive or be lost.
void GsPerfCounters::reset() {
    std::ranges::for_each(timers, restart);
    restart(drawThread);
    restart(regenThread);
    for (std::atomic<int64_t>& counter : counters)
        counter = 0;
    averageBatch = 0;
}

std::wstring GsPerfCounters::text() const {
    std::wstring text = L"GS Counters\n";
    wchar_t row[96];
    const auto timer = [&](const wchar_t* label, const GsPerfTimer& timer) {
        // The widths are minimums: a label longer than 18 characters would push its row out of the
        // column, and the whole row has to fit in the buffer.
        std::swprintf(row, std::size(row), L"\n%18ls: %10.2lf ms %5.1lf%% [%u]", label, milliseconds(timer),
                      percent(timer), timer.calls.load());
        text += row;
    };
    const auto count = [&](const wchar_t* label, const GsObjectCount& objects) {
        std::swprintf(row, std::size(row), L"\n%18ls: %10d ", label, objects.values[0].load());
        text += row;
    };
    timer(L"total", timers[0]);
    text += L"\n";
    // The two thread timers are members of their own, outside the timers array, so they need no
    // valueOf().
    timer(L"drawThread", drawThread);
    timer(L"regenThread", regenThread);
    timer(L"mainThreadQueue", timers[valueOf("mainThreadQueue")]);
    text += L"\n";
    timer(L"internalUpdateW..", timers[valueOf("internalUpdateWorker()")]);
    timer(L"vyrSelect", timers[valueOf("vyrSelect()")]);
    timer(L"buildInstance", timers[valueOf("buildInstance")]);
    timer(L"drawRegenQueued", timers[valueOf("drawRegenQueued()")]);
    text += L"\n";
    count(L"GsStdGenericNodes", objects[valueOf("StdGenericNodes")]);
    count(L"GsNodeInstances", objects[valueOf("NodeInstances")]);
    count(L"GsInstances", objects[valueOf("Instances")]);
    return text + L"\n";
}
