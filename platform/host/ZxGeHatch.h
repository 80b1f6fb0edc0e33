#pragma once

#include "host/ZxArray.h"
#include "host/ZxGePoint2d.h"

#include <vector>

class ZxGeCurve2d;

/// What a boundary curve does at a hatch line. Start and end codes tell the side to which the curve leaves.
enum ZxGeHatchCode : int {
    kCrossToLeft = 4,
    kCrossToRight = 8,
    kStartOnLineLeft = 16,
    kStartOnLineRight = 32,
    kEndOnLineLeft = 64,
    kEndOnLineRight = 128,
    kOverlapBegin = 256,
    kOverlapEnd = 512,
};

/// Intersects a family of parallel lines with boundary curves. One object a family; several may work on the same
/// curves at once.
class ZxGeHatch {
public:
    ZxGeHatch(const ZxGePoint2d& origin, const ZxGeVector2d& direction, double spacing);
    /// Borrows the curves until the next call. Null entries keep their index.
    void set(const ZxGePoint2d& origin, const ZxGeVector2d& direction, double spacing,
             const ZxArray<ZxGeCurve2d*>& curves);
    /// The lines that meet the curves' boxes; false when there is none.
    bool getIndexRange(int& first, int& last);
    /// Goes to the next line and replaces the three lists: points along the direction, their codes and curves.
    void getNextLine(int& index, ZxArray<ZxGePoint2d>& points, ZxArray<int>& codes, ZxArray<int>& curves);

private:
    struct Node {
        double param, height;
    };
    struct Hit {
        double along;
        int curve, number; ///< of those of the line, in the order found
        int code;
        ZxGePoint2d point;
    };
    struct Boundary {
        const ZxGeCurve2d* curve;
        int index;
        double low, high;
        std::vector<Node> nodes;
    };

    ZxGePoint2d m_origin;
    ZxGeVector2d m_direction;
    double m_spacing;
    double m_tolerance = 0;
    std::vector<Boundary> m_boundaries;
    // Of the lines in their order, each meets nearly the same boundaries as the last.
    std::vector<int> m_byLow; ///< boundaries in the order in which lines meet them
    size_t m_met = 0;         ///< how many of those the last line has met or passed
    double m_lastLine = 0;
    std::vector<int> m_present; ///< boundaries that the last line has met and not passed
    std::vector<Hit> m_hits;    ///< where the last line meets them
};
