#pragma once

#include <cstdint>

/// Background and shadow plane of a draw view. The main thread writes, the draw thread reads what sync took over.
class GsDrawSceneStyle {
public:
    /// Draw thread, before each frame.
    void sync() {}
    void setShadowPlaneHeight(double) {}
    /// Of the last change that the draw thread has seen.
    uint64_t stamp() const { return 0; }
};
