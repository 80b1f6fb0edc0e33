// Chooses a level of detail by the size on screen.
#pragma once

#include "render/objects/ARefCounted.h"

namespace VYR::Graphics {

/// Steps for texts: others take them for the far and the middle level. Nobody can tell letters of the first.
inline constexpr int kTinyLevel = 2, kSmallLevel = 8, kMediumLevel = 9, kLargeLevel = 10;

class PixelBasedLODStrategy : public ARefCounted {
    VYR_INTERFACE(PixelBasedLODStrategy, ARefCounted, L"PixelBasedLODStrategy")
    PixelBasedLODStrategy();

    /// Nodes smaller than this are left out; 0 = none.
    void InvisibleThreshold(double pixels) { mInvisible = pixels; }
    double InvisibleThreshold() const { return mInvisible; }
    /// Grows with the size.
    int LevelFor(double pixels) const;

private:
    double mInvisible = 0;
};

} // namespace VYR::Graphics
