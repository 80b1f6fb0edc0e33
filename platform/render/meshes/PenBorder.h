// Boundaries that cut heavy lines where these are seen, as they cut areas: at any zoom, and with one mesh for all. Draw
// thread.
#pragma once

#include <span>
#include <vector>

#include "render/meshes/PolygonClip.h"

namespace VYR::Graphics {

/// Of a mesh whose lines reach beyond the boundary, lest they end where only their middle does.
struct PenBorder {
    AutoPtr<PolygonClip> Clip;
    Matrix4<double> ToPlane; ///< from the mesh

    /// A context with this attachment wants borders for all lines: who asks draws them with pens of his own.
    static const UString* ForAllKey();
};

/// Whether all keep that place of the mesh.
bool IsWithin(const std::vector<PenBorder>& borders, const double3& place);

/// What all leave of a thin line, and which of its ends (1, 2) are cut.
struct ThinPart {
    double3 From, To;
    int CutEnds;
};
std::vector<ThinPart> PartsOfThin(const std::vector<PenBorder>* orNull, const double3& from, const double3& to,
                                  int cutEnds = 0);

/// What a heavy line covers. Beside its middle it lies in the boundary's plane, as a flat band would, or upright where
/// one looks along that plane. The device's pen reckons the same.
class PenBand {
public:
    /// From the plane to where it is seen: x and y are divided by w.
    explicit PenBand(const Matrix4<double>& toSeen);
    /// In the plane, so far beside a place of the line there: x, y and 1, all divided by w.
    double3 Beside(const double3& middle, const double2& way) const;

private:
    Matrix4<double> mToSeen;
};

/// What boundaries leave of a convex area that a pen covers.
struct PenCorner {
    double3 Middle; ///< the place of the line, in the mesh, beside which it lies
    double3 Seen;
};
std::vector<std::vector<double3>> PartsWithin(const std::vector<PenBorder>& borders, const Matrix4<double>& worldToSeen,
                                              std::span<const PenCorner> area);

} // namespace VYR::Graphics
