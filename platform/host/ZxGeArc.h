#pragma once

#include "host/ZxArray.h"

#include <vector>

/// What circular and elliptical arcs of plane and space share.
namespace ZxGeArc {
/// The sweep is one whole turn: the last point is the first one.
bool isWholeTurn(double from, double to);
/// A deviation that is at most the given one and the same for all that are nearly as large: curves that are cut again
/// after a small zoom get the same points.
double steadyDeviation(double deviation);
/// Parameters from end to end with no chord further from the arc than the deviation; `radius` is the larger one.
void sampleParams(double from, double to, double radius, double deviation, ZxArray<double>& params);
/// Both ends and the places between where alongMajor cos t + alongMinor sin t turns back.
std::vector<double> monotonePieces(double alongMajor, double alongMinor, double from, double to);

template <class Point, class Evaluate>
void sample(double from, double to, double radius, double deviation, ZxArray<Point>& points, ZxArray<double>& params,
            Evaluate&& evaluate) {
    sampleParams(from, to, radius, deviation, params);
    points.clear();
    points.reserve(params.length());
    for (double param : params)
        points.append(evaluate(param));
    if (isWholeTurn(from, to))
        points.last() = points[0];
}
} // namespace ZxGeArc
