// Draws items, screen quads and full-screen passes. Draw thread.
#pragma once

#include "render/geometry/SBox.h"

namespace VYR::Devices {

class DrawManager {
public:
    // Draws the context's active item with its active effect instance, at once: unchanged states and values cost
    // nothing, small buffers share large ones.
    static void StdDraw(ADrawContext& context);
    // At the end of a pass. Nothing is ever held back here.
    static void Flush(ADrawContext&) {}

    // Textured rectangle at a pixel position of the bound target, y down. Changes the context's matrices.
    void DrawQuad(ADrawContext& context, bool, EffectInstance* effect, int x, int y, int width, int height, float depth,
                  bool, const SBox2& texture);
    // The effect over the whole bound target.
    void DrawFullScreen(ADrawContext& context, EffectInstance* effect);
    // The same, but only in a part of the target, in pixels.
    void DrawPart(ADrawContext& context, EffectInstance* effect, const SBox2& part);
};

} // namespace VYR::Devices
