#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <string>

/// Time that one kind of work took, counted while timing is on. Its thread starts it; any thread reads.
struct GsPerfTimer {
    std::atomic<int64_t> start{0}; ///< 0 while it doesn't run
    std::atomic<int64_t> ticks{0};
    std::atomic<uint32_t> calls{0};
};
/// Stops a running timer and adds what it measured.
void accumulatePerfTimer(GsPerfTimer& timer);

/// What the system counts about itself. One for the process; whoever does the work counts it here.
struct GsPerformanceCounters {
    enum Timer {
        kTotal,
        kDrawThread,
        kRegenThread,
        kMainThreadQueue,
        kInternalUpdate,
        kSelect,
        kBuildInstance,
        kDrawRegenQueued,
        kTimers
    };
    enum Objects { kGenericNodes, kNodeInstances, kInstances, kObjects };

    std::atomic<bool> timing{false};
    std::array<GsPerfTimer, kTimers> timers;
    std::array<std::atomic<int32_t>, kObjects> objects{};
    std::atomic<double> averageBatch{0};
    std::atomic<int32_t> peakBatch{0};

    /// For the overlay of a view.
    std::wstring text() const;
};
inline GsPerformanceCounters performanceCounters;

/// The clock of the timers, and its ticks a second.
int64_t perfTicks();
inline constexpr double kPerfFrequency = 1e9;
