// The stopwatch and the memory gauge of the benchmarks.
#pragma once

#include <algorithm>
#include <chrono>
#include <fstream>

template <typename Work>
double milliseconds(const Work& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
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
