/// Follows the rendering of an image or an interactive ray tracing; must outlive it. Image renders call it from a
/// thread of their own, interactive ones on the main thread.
#pragma once
#include "host/ZxGiEnums.h"

class ZxGsRenderProgressMonitor {
public:
    struct Statistics {
        float elapsedSeconds;
        int32_t zero, value, first, second;
    };

    virtual ~ZxGsRenderProgressMonitor() = default;
    /// True asks to stop. Image: phase 3 to 5, percent, level, pass, elapsed, second value. Interactive: 3, fraction,
    /// elapsed seconds, level, percent within the level, 0.
    virtual bool progress(int32_t phase, float done, int32_t a, int32_t b, float c, int32_t d) { return false; }
    /// Always the whole image.
    virtual void pixelsReady(int32_t left, int32_t top, int32_t width, int32_t height, const void* pixels) {}
    /// Of an image; kFinished always comes last.
    enum ImageStatus : int32_t { kStarted = 0, kFinished = 2, kStopped = 3, kFailed = 4, kNoMemory = 5 };
    /// Interactive: 0 running, 1 paused, 3 complete (a moment before the window shows it) or stopped, 7 failed, 5 and 6
    /// out of memory.
    virtual void status(int32_t) {}
    virtual void statistics(const Statistics&) {}
    virtual void slot5() {}
    virtual bool shouldContinue() { return true; }
    virtual bool isAsynchronous() const { return false; }
    virtual GS::ImageOrientation pixelOrientation() const { return GS::kAsIs; }
};
