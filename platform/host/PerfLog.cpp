#include "host/PerfLog.h"

#include <cstdarg>
#include <cstdio>
#include <mutex>
#include <utility>

namespace {

struct Log {
    std::mutex mutex;
    std::vector<std::string> lines;
};

Log& log() {
    static auto* const theLog = new Log;
    return *theLog;
}

} // namespace

void PerfLog_WriteWqsMainThreadParameteredEvent(const char* format, ...) {
    char line[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    PerfLog_WriteText(line);
}

void PerfLog_WriteText(const char* text) {
    std::lock_guard lock(log().mutex);
    log().lines.emplace_back(text);
}

std::vector<std::string> PerfLog_TakeLines() {
    std::lock_guard lock(log().mutex);
    return std::exchange(log().lines, {});
}
