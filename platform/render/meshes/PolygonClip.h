// Cuts meshes by a polygon that is seen along z. Draw thread.
#pragma once

#include <vector>

#include "render/geometry/SBox.h"
#include "render/meshes/SimpleMesh.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Graphics {

class PolygonClip : public ARefCounted {
public:
    /// Keeps what lies inside the polygon, or outside with `invert`. The bound tells how far things reach.
    PolygonClip(const std::vector<double3>& polygon, const SBox3& bound, bool invert);
    /// The mesh itself when nothing is cut off; null when nothing is left. The matrix leads from mesh to world.
    AutoPtr<IRenderGeom> Cut(IRenderGeom*, const Matrix4<double>& world, AVirtualDevice*);

private:
    bool Inside(double x, double y) const;
    int Compare(const SBox3& box) const;
    struct Cutter;

    std::vector<double2> mPolygon;
    /// The kept area as triangles, counter-clockwise.
    std::vector<double2> mTriangles;
    bool mInvert;
};

/// Kept with the faces that a polygon leaves: edges are found in the whole mesh and cut as lines.
class CutFrom : public ARefCounted {
public:
    CutFrom(IRenderGeom* whole, PolygonClip* clip, const Matrix4<double>& world)
        : Whole(whole), Clip(clip), World(world) {}
    /// Null for what nothing was cut from.
    static CutFrom* Of(IRenderGeom*);
    static const UString* Key();

    const AutoPtr<IRenderGeom> Whole;
    const AutoPtr<PolygonClip> Clip;
    const Matrix4<double> World;
};

} // namespace VYR::Graphics
