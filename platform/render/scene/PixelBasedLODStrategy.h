// Chooses a level of detail by the size on screen.
#pragma once

#include "render/objects/ARefCounted.h"

namespace VYR::Graphics {

class PixelBasedLODStrategy : public ARefCounted {
    VYR_INTERFACE(PixelBasedLODStrategy, ARefCounted, L"PixelBasedLODStrategy")
    PixelBasedLODStrategy();

    /// Nodes smaller than this are left out; 0 = none.
    void InvisibleThreshold(double pixels) { mInvisible = pixels; }
    double InvisibleThreshold() const { return mInvisible; }
    /// 4, 8 or 12, growing with the size.
    int LevelFor(double pixels) const;

private:
    double mInvisible = 0;
};

} // namespace VYR::Graphics
