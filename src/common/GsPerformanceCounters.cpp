/*
 * Measures time with a steady clock in nanoseconds and formats the sums as overlay text. A timer's
 * start must hold a perfTicks() reading; accumulatePerfTimer() turns it into ticks and one more
 * call, which text() only reads.
 */
#include "common/GsPerformanceCounters.h"

#include <chrono>
#include <cwchar>

int64_t perfTicks() {
    using namespace std::chrono;
    return duration_cast<nanoseconds>(steady_clock::now().time_since_epoch()).count();
}

void accumulatePerfTimer(GsPerfTimer& timer) {
    // The exchange reads the start and stops the timer in one step, so a second call finds 0 and
    // adds nothing.
    const int64_t start = performanceCounters.timing ? timer.start.exchange(0) : 0;
    if (start == 0)
        return;
    timer.ticks += perfTicks() - start;
    ++timer.calls;
}

std::wstring GsPerformanceCounters::text() const {
    std::wstring text = L"GS Counters\n";
    wchar_t row[96];
    const double total = double(timers[kTotal].ticks);
    const auto timer = [&](const wchar_t* label, Timer which) {
        const double ticks = double(timers[which].ticks);
        // With 2,500,000 ticks out of a total of 10,000,000 the row shows 2.50 ms and 25.0%; a
        // total of 0 gives 0.0% instead of a division by zero.
        std::swprintf(row, std::size(row), L"\n%18ls: %10.2lf ms %5.1lf%% [%u]", label, ticks * 1000 / kPerfFrequency,
                      total > 0 ? ticks * 100 / total : 0.0, timers[which].calls.load());
        text += row;
    };
    const auto count = [&](const wchar_t* label, Objects which) {
        std::swprintf(row, std::size(row), L"\n%18ls: %10d ", label, objects[which].load());
        text += row;
    };
    timer(L"total", kTotal);
    text += L"\n";
    timer(L"drawThread", kDrawThread);
    timer(L"regenThread", kRegenThread);
    timer(L"mainThreadQueue", kMainThreadQueue);
    text += L"\n";
    timer(L"internalUpdateW..", kInternalUpdate);
    timer(L"vyrSelect", kSelect);
    timer(L"buildInstance", kBuildInstance);
    timer(L"drawRegenQueued", kDrawRegenQueued);
    text += L"\n";
    count(L"GsStdGenericNodes", kGenericNodes);
    count(L"GsNodeInstances", kNodeInstances);
    count(L"GsInstances", kInstances);
    return text + L"\n";
}
