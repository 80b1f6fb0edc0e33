#pragma once

#include "host/ZxGePoint3d.h"

#include <vector>

struct ZxGeMatrix3d;

/// Fits a box to the points along their principal axes. The matrix maps the unit cube onto the box; it is written only
/// when there is one, which points at one place don't have. Any thread.
bool fitOrientedBox(const std::vector<ZxGePoint3d>& points, ZxGeMatrix3d& box);
