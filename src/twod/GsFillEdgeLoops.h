#pragma once

#include "common/GsRefCounted.h"

/// The boundary loops of the fill that is open. One thread at a time.
class GsFillEdgeLoops : public GsRefCounted {
public:
    /// Whether what is drawn now belongs to the boundary.
    bool isCapturing() const noexcept { return m_capturing; }
    void setCapturing(bool on) noexcept { m_capturing = on; }

private:
    bool m_capturing = false;
};
