#pragma once

#include "fills/GsFillEdgeLoops.h"
#include "host/ErrorStatus.h"
#include "host/ZxGePoint2d.h"
#include "host/ZxHatchPatLine.h"

#include <span>
#include <vector>

/// A visible piece of a hatch line; a dot ends where it begins.
struct HatchDash {
    ZxGePoint2d from, to;
};

/// Between the lines of the family that has the fewest; infinite for a pattern that draws nothing or is damaged.
double widestHatchSpacing(std::span<const ZxHatchPatLine> pattern);

/// The dashes of a pattern inside the loops, without their cut-outs, family by family whatever the number of threads.
/// A family that can't be drawn answers eInvalidInput and more dashes than wanted eLimitReached; the list is then
/// empty. Any thread.
Quor::ErrorStatus tessellateHatch(std::span<const ZxHatchPatLine> pattern, const GsFillEdgeLoops& loops, size_t most,
                                  std::vector<HatchDash>& dashes);
