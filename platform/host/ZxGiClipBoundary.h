/// Clips what is drawn until it is popped. Fewer than three points are the corners of a rectangle.
#pragma once
#include "host/ZxArray.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGePoint2d.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"

struct ZxGiClipBoundary {
    ZxGeVector3d normal{0, 0, 1};
    ZxGePoint3d point;
    ZxArray<ZxGePoint2d> points;
    /// Points reach the world by inverseBlockTransform * toClipSpace.inverse(). Left alone, both say that the points
    /// are in the coordinates in which the entity draws, on the plane z = 0.
    ZxGeMatrix3d toClipSpace, inverseBlockTransform;
    bool clipFront = false, clipBack = false;
    double frontDistance = 0, backDistance = 0;
    bool drawBoundary = false;
};
