// Turns lines with stroke and style into triangles: dashes and line widths come from here. One for the process.
#pragma once

#include <cmath>
#include <memory>

#include "render/geometry/Matrix4.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Graphics {

class StyleEngine : public ARefCounted {
    VYR_INTERFACE(StyleEngine, ARefCounted, L"StyleEngine")
    StyleEngine();
    ~StyleEngine() override;
    /// World units a pixel, and the way from the world to the eye; set once per view and frame.
    void SetView(double pixelSize, const Matrix4<double>& toEye);
    double PixelSize() const { return mPixelSize; }
    /// A pixel or a little more: most steps of a zoom leave it as it is.
    double DotSize() const { return std::exp2(std::ceil(std::log2(mPixelSize) * 4) / 4); }
    /// Changes when dots must be made anew: their length depends on where lines run on the screen.
    std::uint64_t DotStamp() const { return mDotStamp; }
    /// Item ready to draw, or null.
    AutoPtr<Devices::IRenderItem> Stylise(LineBufferWrapper*, SharedMatrix* world);
    ARefCounted* Renderer() const { return const_cast<StyleEngine*>(this); }

    /// An effect that draws lines in that colour (0xAARRGGBB); equal colours share one. 0: in the colour given from
    /// outside, or in those of their vertices if the pattern does so. The pattern gives device and smoothing, too; null
    /// when it has no effect.
    AutoPtr<EffectInstance> ColoredEffect(EffectInstance* pattern, std::uint32_t color);

private:
    struct Colored;
    std::unique_ptr<Colored> mColored;
    double mPixelSize = 1;
    std::uint64_t mDotStamp = 0;
};

} // namespace VYR::Graphics
