#pragma once

#include "host/ZxGePoint3d.h"

#include <vector>

class GsDrawable;

/// Appends the vertices of a triangle strip.
void appendTristripPoints(const GsDrawable& strip, std::vector<ZxGePoint3d>& points);
