#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <string>

/// Frame rates of one view: of the last frame and as averages over the last 5 and 15. Draw thread.
class GsFrameStatistics {
public:
    using Clock = std::chrono::steady_clock;
    void add(Clock::duration frameTime);
    /// One line for the overlay; 0 stands for what isn't known yet. From level 2 on with what the memory holds.
    std::wstring text(uint32_t level) const;

private:
    std::wstring batches(uint32_t level) const;

    std::array<double, 16> m_rates{}; ///< a ring
    double m_sum5 = 0, m_sum15 = 0;
    uint32_t m_frames = 0;
    std::array<int32_t, 4> m_ticks{}; ///< free for measuring parts of a frame
};
