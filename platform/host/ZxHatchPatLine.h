#pragma once

#include "host/ZxArray.h"

/// One line family of a hatch pattern: direction, a point on line 0, the step to the next line, and dash lengths
/// (negative: gap, 0: dot, none: continuous).
struct ZxHatchPatLine {
    double angle = 0, baseX = 0, baseY = 0, offsetX = 0, offsetY = 0;
    ZxArray<double> dashes;
};
