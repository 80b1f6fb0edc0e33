// Draws items, screen quads and full-screen passes. Draw thread.
#pragma once

#include "render/SBox.h"

namespace VYR::Devices {

class DrawManager {
public:
    // Draws the context's active item with its active effect instance. Consecutive items with like looks are collected
    // and reach the device together; whatever changes the device's state sends them first.
    static void StdDraw(ADrawContext& context);
    // Sends what has been collected; at the end of a pass.
    static void Flush(ADrawContext& context);

    // Textured rectangle at a pixel position of the bound target, y down. Changes the context's matrices.
    void DrawQuad(ADrawContext& context, bool, EffectInstance* effect, int x, int y, int width, int height, float depth,
                  bool, const SBox2& texture);
    // The effect over the whole bound target.
    void DrawFullScreen(ADrawContext& context, EffectInstance* effect);
};

} // namespace VYR::Devices
