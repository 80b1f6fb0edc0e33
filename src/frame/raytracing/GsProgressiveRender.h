#pragma once

#include "frame/RenderSettingData.h"
#include "frame/raytracing/GsTsLumexQueue.h"

#include <array>
#include <cstdint>

class GsDrawView;

/// Ray-traces a part of a view step by step until its settings are met or its reader has seen enough. Each step goes
/// into a queue. Owned by the draw view; draw thread.
class GsProgressiveRender {
public:
    RenderSettingData settings;

    /// Region: left, top, right, bottom in pixels of the view, y down, all included. The queue is finished in any case.
    /// `several`: the reader works while the render goes on.
    void run(GsDrawView& view, const std::array<int32_t, 4>& region, GsTsLumexQueue& queue, bool several);

private:
    class Run;
};
