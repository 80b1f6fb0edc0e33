#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

/// Time that one kind of work took, counted while timing is on. Its thread starts it; any thread reads.
struct GsPerfTimer {
    std::atomic<int64_t> start{0}; ///< 0 while it doesn't run
    std::atomic<int64_t> ticks{0};
    std::atomic<uint32_t> calls{0};
};
/// Stops a running timer and adds what it measured.
void accumulatePerfTimer(GsPerfTimer& timer);

/// Objects of one kind; the first value is how many there are.
struct GsObjectCount {
    std::array<std::atomic<int32_t>, 3> values{};
};

/// A row of the counters' reports; its values stand in the store, in the order of the rows of their kind.
struct GsCounterRow {
    enum Kind { kHeading, kTimer, kCounter, kObjects, kBytes, kKinds };
    Kind kind;
    const char* name;
};

/// What the system counts about itself, for the diagnostics. One for the process; whoever does the work counts it here,
/// without a lock.
struct GsPerfCounters {
    static constexpr int kRowCount = 134;
    static const std::array<GsCounterRow, kRowCount> rows;

    std::atomic<bool> timing{false};
    std::array<GsPerfTimer, 51> timers;
    std::array<std::atomic<int64_t>, 32> counters{};
    std::array<GsObjectCount, 37> objects;
    std::atomic<int64_t> bytes{0};
    std::atomic<double> averageBatch{0};
    std::atomic<int32_t> peakBatch{0};
    /// Time that the threads spend on requests; in no row.
    GsPerfTimer drawThread, regenThread;

    /// The first row's.
    GsPerfTimer& total() { return timers[0]; }
    double percent(const GsPerfTimer& timer) const;
    static double milliseconds(const GsPerfTimer& timer);
    /// Timers, counters and the average batch start anew; how many objects there are stays.
    void reset();
    /// For the overlay of a view.
    std::wstring text() const;
};
inline GsPerfCounters performanceCounters;

/// The clock of the timers, and its ticks a second.
int64_t perfTicks();
inline constexpr double kPerfFrequency = 1e9;
