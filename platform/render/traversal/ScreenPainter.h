// Draws flat triangles in pixels of the viewport, y up from its lower left corner, into the bound target. Draw thread.
#pragma once

#include <memory>
#include <vector>

#include "render/geometry/Vec.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Graphics {

class ScreenPainter {
public:
    /// Keeps the context's matrices and the device's states and puts them back at its end. Without blending the
    /// picture replaces what is there. Colours of pictures that were drawn over nothing are as faint already as they
    /// are to look.
    ScreenPainter(ADrawContext&, bool blend, bool overNothing = false);
    ~ScreenPainter();
    ScreenPainter(const ScreenPainter&) = delete;
    ScreenPainter& operator=(const ScreenPainter&) = delete;

    float Width() const { return mWidth; }
    float Height() const { return mHeight; }
    /// Three corners a triangle, each with its colour.
    void Colored(const std::vector<float2>& places, const std::vector<float4>& colors);
    /// Three corners a triangle, each with its place in the picture (0..1, y down).
    void Textured(const std::vector<float2>& places, const std::vector<float2>& pairs, ASimpleTexture*, bool linear,
                  float opacity, bool alpha);
    /// The picture over a rectangle given by its lower left and upper right corner.
    void Picture(const float2& low, const float2& high, ASimpleTexture*, const float4& part, bool linear, float opacity,
                 bool alpha);

private:
    void Draw(std::uint32_t format, const std::vector<float>& words, EffectInstance*);

    struct Kept;
    ADrawContext& mContext;
    std::unique_ptr<Kept> mKept;
    float mWidth = 0, mHeight = 0;
    const bool mOverNothing;
};

} // namespace VYR::Graphics
