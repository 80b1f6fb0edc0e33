#pragma once

/// Type codes of geometry entities, compared as numbers.
enum ZxGeEntityType : int {
    kOther = 0,
    kCircArc2d = 10,
    kEllipArc2d = 16,
    kLine2d = 18,
    kLineSeg2d = 22,
    kPlanarEnt = 25,
    kSplineEnt2d = 36,
    kPolyline3d = 40,
};
