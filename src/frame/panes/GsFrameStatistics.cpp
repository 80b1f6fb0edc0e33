/*
 * Keeps the frame rates of one view and writes them as the overlay's text. add() puts each rate
 * into a ring of 16 and updates two running sums, so the averages need no loop. text() reads them
 * and appends memory, batches and ticks as the level rises.
 */
#include "frame/panes/GsFrameStatistics.h"

#include "common/GsPerfCounters.h"
#include "render/device/Sys.h"
#include "render/objects/ObjModel.h"

#include <algorithm>
#include <cwchar>

void GsFrameStatistics::add(Clock::duration frameTime) {
    // A frame that takes no time by the clock counts one tick.
    const double rate = 1.0 / std::chrono::duration<double>(std::max(frameTime, Clock::duration(1))).count();
    // Reads the rate from that many frames ago. The unsigned difference may wrap: at frame 0,
    // going back 5 gives slot 11, which still holds 0 and leaves the sum right.
    const auto before = [&](uint32_t frames) -> double { return m_rates[(m_frames - frames) & 15]; };
    // The old rates must be read before the new one is stored and m_frames moves on. Sixteen slots
    // suffice for the longer window, which reaches back 15.
    m_sum5 += rate - before(5);
    m_sum15 += rate - before(15);
    m_rates[m_frames++ & 15] = rate;
}

std::wstring GsFrameStatistics::text(uint32_t level) const {
    wchar_t line[160];
    // The averages show 0 until more than 10 and 20 frames have been counted. Before the first
    // frame, slot 15 is read, which is 0.
    std::swprintf(line, std::size(line), L"FPS: %7.3lf - %7.3lf - %7.3lf", m_rates[(m_frames - 1) & 15],
                  m_frames > 10 ? m_sum5 / 5 : 0.0, m_frames > 20 ? m_sum15 / 15 : 0.0);
    std::wstring text = line;
    if (level < 2)
        return text;
    using namespace VYR::Objects;
    const AMemoryQueryHandler* machine = VYR::Devices::Sys::mMemoryQueryHandler;
    const std::wstring batches = this->batches(level);
    if (!machine)
        return text + L"\nMemory statistics unavailable" + batches;
    const AMemoryMonitor& monitor = ObjModel::MemoryMonitor();
    const auto percent = [](uint64_t part, uint64_t whole) {
        // An unknown total of 0 gives 0 instead of a division by zero; 2 of 8 gives 25.
        return whole ? 100.0 * double(part) / double(whole) : 0.0;
    };
    const uint64_t system = machine->TotalSystemMemory(), device = machine->TotalDeviceMemory(0);
    // For each memory, the share in use comes first and the monitor's limit, as a share of the
    // same total, in brackets.
    std::swprintf(line, std::size(line), L"\nCPU %.2f%%(%.2g%%) | GPU %.2f%%(%.2g%%)",
                  percent(monitor.GetUsedSystemMemory(), system), percent(monitor.SystemMemoryLimit(), system),
                  percent(monitor.GetUsedDeviceMemory(), device), percent(monitor.DeviceMemoryLimit(), device));
    return text + line + batches;
}

std::wstring GsFrameStatistics::batches(uint32_t level) const {
    std::wstring text;
    wchar_t line[96];
    // The levels add up: 3 brings the batch sizes, 4 the ticks as well, and level 2 gets an empty
    // string.
    if (level >= 3) {
        std::swprintf(line, std::size(line), L"\nAverage batch size = %.0f\nPeak batch size = %d",
                      performanceCounters.averageBatch.load(), performanceCounters.peakBatch.load());
        text += line;
    }
    if (level >= 4) {
        text += L"\nTicks:";
        for (const int ticks : m_ticks)
            text += L" " + std::to_wstring(ticks);
    }
    return text;
}
