#pragma once

#include "frame/RenderSettingData.h"
#include "frame/raytracing/GsTsLumexQueue.h"

#include <array>
#include <cstdint>
#include <functional>

class GsDrawView;

/// Ray-traces a part of a view step by step until its settings are met or its reader has seen enough. Each step goes
/// into a queue. Owned by the draw view; draw thread.
class GsProgressiveRender {
public:
    RenderSettingData settings;

    /// What is asked for.
    struct Picture {
        std::array<int32_t, 4> region; ///< left, top, right, bottom in pixels of the view, y down, all included
        uint32_t abandonments;         ///< the view's count when it was asked for
        bool isReadMeanwhile;          ///< by another thread, while the render goes on
        /// Hears of each step; true when it was good enough. May be empty.
        std::function<bool(const LumexRenderedResult&)> follow = {};
    };
    /// The queue is finished in any case.
    void run(GsDrawView& view, const Picture& picture, GsTsLumexQueue& queue);

private:
    class Run;
};
