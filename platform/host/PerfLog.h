/// Performance log of the host's platform layer: the latest lines are kept. Any thread.
#pragma once
#include <string>
#include <vector>

[[gnu::format(printf, 1, 2)]] void PerfLog_WriteWqsMainThreadParameteredEvent(const char* format, ...);
void PerfLog_WriteText(const char* text);
/// For tests: hands out and clears the record.
std::vector<std::string> PerfLog_TakeLines();
