#pragma once

#include "host/ZxGePoint3d.h"
#include "scene/GsDrawable.h"

#include <vector>

/// Appends the triangle strips, and the transforms that lie around them.
void collectTristrips(const GsDrawableList& drawables, GsDrawableList& found);
/// Appends the vertices of what was collected, each where its transforms take it.
void appendTristripPoints(const GsDrawableList& collected, std::vector<ZxGePoint3d>& points);
