#pragma once

#include "common/GsRefCounted.h"

#include <cstdint>
#include <memory>
#include <vector>

class ZxGeCurve2d;
template <typename T>
class ZxArray;

/// The boundary loops of one fill: copies of the host's curves. Filled while the fill is open; a fill that was made
/// from it only reads. One thread at a time until then.
class GsFillEdgeLoops : public GsRefCounted {
public:
    struct Piece {
        std::unique_ptr<ZxGeCurve2d> curve;
        bool isReversed; ///< it runs against the way round the loop
        bool isRing;     ///< closed by itself, beside the other pieces
    };
    struct Loop {
        std::vector<Piece> pieces;
        int32_t tag; ///< 0 for an ordinary loop, else its number: nothing is filled inside
    };

    GsFillEdgeLoops();
    ~GsFillEdgeLoops() override;

    /// A loop that its curves leave open is closed by straight lines, so that every kind of fill ends at the same
    /// place.
    void addLoop(const ZxArray<ZxGeCurve2d*>& curves);
    const std::vector<Loop>& loops() const noexcept { return m_loops; }

    /// Whether the loops that follow are cut-outs.
    void setCapturing(bool on) noexcept { m_capturing = on; }

private:
    std::vector<Loop> m_loops;
    bool m_capturing = false;
};
