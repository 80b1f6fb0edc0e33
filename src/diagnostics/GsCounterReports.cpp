/*
 * Turns the performance counters into a printed report, stored snapshots and a CSV table. All
 * follow the order of GsPerfCounters::rows. A snapshot is a flat list of numbers without names, so
 * savePerformanceCounters() must push as many values for a row as writePerformanceCountersCsv()
 * writes lines for it: three for a timer, none for a heading, one for the other kinds.
 */
#include "diagnostics/GsCounterReports.h"

#include "common/GsGlobals.h"
#include "common/GsPerfCounters.h"
#include "drawthread/GsDrawThread.h"

#include <algorithm>
#include <array>
#include <cinttypes>
#include <ctime>
#include <limits>
#include <memory>
#include <vector>

namespace {
using Row = GsCounterRow;
using Snapshot = std::vector<double>;
std::vector<Snapshot> snapshots;

// The report prints these with %d, which takes 32 bits: 3000000000 shows as 2147483647 rather than
// as a negative number.
int32_t inRange(int64_t value) {
    using Limits = std::numeric_limits<int32_t>;
    return int32_t(std::clamp<int64_t>(value, Limits::min(), Limits::max()));
}

/// Calls the visitor with each row and the place of its value among those of its kind.
template <typename Visit>
void forEachRow(Visit visit) {
    // One running index per kind: for a timer, a counter and another timer the visitor gets the
    // places 0, 0 and 1.
    std::array<size_t, Row::kKinds> places{};
    for (const Row& row : GsPerfCounters::rows)
        visit(row, places[row.kind]++);
}
} // namespace

void dumpPerformanceCounters(std::FILE* file) {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char date[32], time[32];
    std::strftime(date, sizeof date, "%D", &local);
    std::strftime(time, sizeof time, "%T", &local);
    std::fprintf(file, "GS Counters         %s %s\n", date, time);
    std::fprintf(file, "=======================================================================\n");
    const GsPerfCounters& store = performanceCounters;
    forEachRow([&](const Row& row, size_t place) {
        switch (row.kind) {
        case Row::kTimer: {
            const GsPerfTimer& timer = store.timers[place];
            std::fprintf(file, "  %-32s %5.1lf%% %12.3lf %8u\n", row.name, store.percent(timer),
                         store.milliseconds(timer), timer.calls.load());
            break;
        }
        case Row::kCounter:
            std::fprintf(file, "  %-32s %19d\n", row.name, inRange(store.counters[place]));
            break;
        case Row::kObjects: {
            const auto& values = store.objects[place].values;
            std::fprintf(file, "  %-32s %5d  %12d %8d\n", row.name, values[0].load(), values[1].load(),
                         values[2].load());
            break;
        }
        case Row::kBytes:
            std::fprintf(file, "  %-32s %" PRId64 "\n", row.name, store.bytes.load());
            break;
        default:
            std::fprintf(file, "%s\n", row.name);
        }
    });
    // Without a draw thread the report ends with the counters.
    if (GsDrawThread* thread = GsGlobals::get().drawThread)
        thread->dumpVYR(file);
}

void savePerformanceCounters() {
    const GsPerfCounters& store = performanceCounters;
    Snapshot& values = snapshots.emplace_back();
    forEachRow([&](const Row& row, size_t place) {
        if (row.kind == Row::kTimer) {
            const GsPerfTimer& timer = store.timers[place];
            values.insert(values.end(), {store.percent(timer), store.milliseconds(timer), double(timer.calls)});
        } else if (row.kind == Row::kCounter) {
            values.push_back(inRange(store.counters[place]));
        } else if (row.kind == Row::kObjects) {
            // Only the first of the three values that the dump prints goes into the table.
            values.push_back(store.objects[place].values[0]);
        } else if (row.kind == Row::kBytes) {
            values.push_back(double(store.bytes));
        }
    });
}

void writePerformanceCountersCsv() {
    // The file is closed on every way out; unique_ptr doesn't call fclose() for a null pointer.
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen("gscounters.csv", "w"), std::fclose);
    if (!file)
        return;
    // The index into every snapshot, which all lines share: if a timer comes first, its lines read
    // 0, 1 and 2, and a counter after it reads 3.
    size_t value = 0;
    const auto line = [&](const char* name, const char* label) {
        std::fprintf(file.get(), "%s%s", name, label);
        for (const Snapshot& snapshot : snapshots)
            std::fprintf(file.get(), ",%lf", snapshot[value]);
        std::fprintf(file.get(), "\n");
        ++value;
    };
    for (const Row& row : GsPerfCounters::rows) {
        if (row.kind == Row::kTimer)
            for (const char* label : {" - percent", " - ms", " - count"})
                line(row.name, label);
        else if (row.kind != Row::kHeading)
            line(row.name, "");
    }
}
