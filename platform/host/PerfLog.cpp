/*
 * Formats messages or takes finished ones, and keeps the newest in one queue for the process,
 * which a mutex guards until PerfLog_TakeLines empties it.
 */
#include "host/PerfLog.h"

#include <cstdarg>
#include <cstdio>
#include <deque>
#include <mutex>

namespace {

struct Log {
    static constexpr size_t kKept = 1000; // every frame writes some
    std::mutex mutex;
    std::deque<std::string> lines;
};

Log& log() {
    static Log theLog;
    return theLog;
}

} // namespace

void PerfLog_WriteWqsMainThreadParameteredEvent(const char* format, ...) {
    char line[1024];
    va_list arguments;
    va_start(arguments, format);
    // A longer message is cut to 1023 characters, and the terminator still fits.
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    PerfLog_WriteText(line);
}

void PerfLog_WriteText(const char* text) {
    std::lock_guard lock(log().mutex);
    log().lines.emplace_back(text);
    if (log().lines.size() > Log::kKept)
        log().lines.pop_front();
}

std::vector<std::string> PerfLog_TakeLines() {
    std::lock_guard lock(log().mutex);
    std::vector<std::string> lines(log().lines.begin(), log().lines.end());
    log().lines.clear();
    return lines;
}
