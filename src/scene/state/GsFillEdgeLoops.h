#pragma once

#include "common/GsRefCounted.h"

#include <memory>
#include <vector>

class ZxGeCurve2d;
template <typename T>
class ZxArray;

/// The boundary loops of one fill: copies of the host's curves. Filled while the fill is open; a fill that was made
/// from it only reads. One thread at a time.
class GsFillEdgeLoops : public GsRefCounted {
public:
    struct Loop {
        std::vector<std::unique_ptr<ZxGeCurve2d>> curves;
        int32_t tag; ///< 0 for an ordinary loop, else its number: nothing is filled inside
    };

    GsFillEdgeLoops();
    ~GsFillEdgeLoops() override;

    void addLoop(const ZxArray<ZxGeCurve2d*>& curves);
    const std::vector<Loop>& loops() const noexcept { return m_loops; }

    /// Whether the loops that follow are cut-outs.
    bool isCapturing() const noexcept { return m_capturing; }
    void setCapturing(bool on) noexcept { m_capturing = on; }

private:
    std::vector<Loop> m_loops;
    bool m_capturing = false;
};
