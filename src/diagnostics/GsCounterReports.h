#pragma once

#include <cstdio>

// Reports of what the system counts about itself. Main thread.

/// Prints all counters, then what the render library holds.
void dumpPerformanceCounters(std::FILE* file);
/// Keeps the present values for the table; nothing forgets them.
void savePerformanceCounters();
/// Writes "gscounters.csv" into the current folder: a line for each value, a column for each time that was saved.
void writePerformanceCountersCsv();
