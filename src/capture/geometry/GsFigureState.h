#pragma once

#include <cstdint>
#include <memory>

struct GsBandArcs;

/// What a collector is drawing at the moment, so that the lines and faces that it consists of look like one figure.
struct GsFigureState {
    /// What the pieces drawn now belong to.
    enum CurvePieceKind : uint32_t { kOrdinary = 0, kCurve = 1, kGlyph = 2, kBand = 3 };
    CurvePieceKind curvePieceKind = kOrdinary;
    bool polylineInProgress = false; ///< a lightweight polyline, with thickness or without
    bool hasThickness = false;
    bool composite = false;                     ///< the pieces drawn now are one figure
    bool plinegen = false;                      ///< whose dashes run on across its corners
    bool isExtrusion = false;                   ///< the shell drawn now is the walls of a line with thickness
    bool isFilledArea = false;                  ///< the shell drawn now is the inside of a polygon
    std::shared_ptr<const GsBandArcs> bandArcs; ///< of the bands drawn now

    /// Whether meshes are the inside of a wide polyline that the drawing shows filled.
    bool widePlineFillMode() const;
};
