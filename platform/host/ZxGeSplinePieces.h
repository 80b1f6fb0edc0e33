#pragma once

#include "host/ZxArray.h"
#include "host/ZxGeKnotVector.h"
#include "host/ZxGeMatrix3d.h"

#include <vector>

/// What the plane and the space spline share: the curve cut at its knots into Bezier pieces. Immutable but for
/// transforming.
class ZxGeSplinePieces {
public:
    /// Open: one knot more than control points and degree together. Periodic: one knot more than control points, over
    /// one period. Other counts make a curve without interval that only keeps its control points.
    ZxGeSplinePieces(int degree, const ZxGeKnotVector& knots, const ZxArray<ZxGePoint3d>& controlPoints,
                     const ZxArray<double>& weights, bool periodic);

    double startParam() const { return m_pieces.empty() ? 0 : m_pieces.front().from; }
    double endParam() const { return m_pieces.empty() ? 0 : m_pieces.back().to; }
    ZxGePoint3d evaluate(double param) const;
    /// Ends of the range and the places between where the curve turns back in `direction`.
    std::vector<double> monotonePieces(const ZxGeVector3d& direction, double from, double to) const;
    void bounds(double from, double to, ZxGePoint3d& min, ZxGePoint3d& max) const;
    void sample(double from, double to, double deviation, ZxArray<ZxGePoint3d>& points, ZxArray<double>& params) const;
    void transformBy(const ZxGeMatrix3d& matrix);

private:
    struct Weighted {
        double x = 0, y = 0, z = 0, w = 1;
    };
    struct Piece {
        double from = 0, to = 0;
        std::vector<Weighted> points;
    };
    const Piece& pieceAt(double param) const;

    std::vector<Piece> m_pieces;
    std::vector<Weighted> m_controlPoints;
};
