// The stopwatch and the memory gauge of the benchmarks.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <fstream>

/// How many of those that a benchmark has: fewer where BENCH_SHARE asks for a share of the work, to see that it runs.
inline int amount(int whole) {
    const char* share = std::getenv("BENCH_SHARE");
    return share ? std::max(1, int(whole * std::atof(share))) : whole;
}

template <typename Work>
double milliseconds(const Work& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

struct Spent {
    double wall = 0, work = 0; ///< milliseconds; of work on all cores together, which other programs hardly change
};

template <typename Work>
Spent spent(const Work& work) {
    const auto cores = [] {
        timespec now;
        clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
        return double(now.tv_sec) * 1e3 + double(now.tv_nsec) * 1e-6;
    };
    const double before = cores(), wall = milliseconds(work);
    return {wall, cores() - before};
}
template <typename Work>
Spent leastSpent(int runs, const Work& work) {
    Spent least{1e30, 1e30};
    while (runs-- > 0) {
        const Spent one = spent(work);
        least = {std::min(least.wall, one.wall), std::min(least.work, one.work)};
    }
    return least;
}

/// The machine is noisy: the best of some runs counts.
template <typename Work>
double best(int runs, const Work& work) {
    double least = 1e30;
    while (runs-- > 0)
        least = std::min(least, milliseconds(work));
    return least;
}

/// Beside what the graphics driver may hold elsewhere.
inline double residentBytes() {
    std::ifstream file("/proc/self/statm");
    double total = 0, resident = 0;
    file >> total >> resident;
    return resident * 4096;
}
