// How a pattern looks from afar: as a line without gaps. Before that its symbols have fewer strokes, and then are dots.
#pragma once

#include "render/lines/LineStyle.h"

namespace VYR::Graphics {

/// Takes the whole pattern and adds coarser ones, each for a grain twice that of the one before. Answers the power of
/// two of the grain that the whole one stands for.
int AddCoarserPatterns(std::vector<LineStyle::Pattern>& patterns, double period);

} // namespace VYR::Graphics
