#pragma once

#include <cstdint>

/// What the host says about the kind of output at the beginning of a pass; all 0 without its display-state object.
struct GsDisplayState {
    uint32_t plot = 0;
    uint32_t quarterTurns = 0;
    uint8_t plotPreview = 0;
    uint8_t flag4 = 0;
    uint8_t flag5 = 0;

    bool isPlotting() const { return plot != 0 || plotPreview != 0; }
};

/// The running or last draw pass of a view, as drawings may know it. GsRenderer derives from it. Main thread.
struct GsRenderPass {
    GsDisplayState displayState;
    bool isRunning = false;
    bool rendersImage = false;
    bool plotStyles = false;
};
