#pragma once

#include "host/ZxDbObjectId.h"

#include <cmath>
#include <cstddef>
#include <vector>

/// The dashes of a linetype along a figure of several segments: they run on from one to the next. On the stack of
/// whoever draws the figure.
class RunningDashes {
public:
    RunningDashes() = default;
    /// Empty when the linetype has no dashes, or such that nobody could tell them apart. The length is that of the
    /// whole figure.
    RunningDashes(ZxDbObjectId linetype, double scale, double length);
    bool isEmpty() const { return m_dashes.empty(); }
    double period() const;

    /// Calls with the begin and end of each dash on the next segment; those of a dot are the same.
    template <typename Draw>
    void lay(double length, Draw&& draw) {
        for (double at = 0; at < length;) {
            const double rest = length - at;
            const bool goesOn = m_left > rest + m_tolerance, endsThere = m_left > rest - m_tolerance;
            const double end = endsThere ? length : at + m_left;
            if (m_dashes[m_next] >= 0 || m_left == HUGE_VAL)
                draw(at, end);
            if (goesOn) {
                m_left -= rest;
                return;
            }
            at = end;
            m_next = (m_next + 1) % m_dashes.size();
            m_left = --m_beforeLast == 0 ? HUGE_VAL : std::abs(m_dashes[m_next]);
        }
    }

private:
    std::vector<double> m_dashes; ///< gaps are negative
    size_t m_next = 0;
    double m_left = 0;       ///< of the next one; without limit when that runs to the end
    size_t m_beforeLast = 0; ///< so many come before that one; 0: there is none
    double m_tolerance = 0;  ///< no corner has a sliver of a dash
};
