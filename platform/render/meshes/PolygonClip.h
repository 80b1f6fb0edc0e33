// Cuts meshes by a flat polygon, seen at right angles to its plane. Draw thread.
#pragma once

#include <array>
#include <vector>

#include "render/geometry/AModel.h"
#include "render/geometry/Matrix4.h"
#include "render/geometry/SBox.h"
#include "render/meshes/SimpleMesh.h"
#include "render/objects/AutoPtr.h"

class KV_Contour_Set_Data;

namespace VYR::Graphics {

class PolygonClip : public ARefCounted {
public:
    /// Keeps what lies inside the polygon, or outside with `invert`. Where it crosses itself, an area within two of its
    /// loops lies outside.
    PolygonClip(const std::vector<double3>& polygon, bool invert);
    /// The same one for all that a boundary cuts.
    static AutoPtr<PolygonClip> Of(ClipPolyline<double>* boundary, bool invert);
    /// The mesh itself when nothing is cut off; null when nothing is left. The matrix leads from mesh to world. Of
    /// heavy lines all is left that may be seen within the boundary: their mesh then has it as a PenBorder. So it is
    /// with lines that will get that pen.
    AutoPtr<IRenderGeom> Cut(IRenderGeom*, const Matrix4<double>& world, AVirtualDevice*,
                             const LineStroke* pen = nullptr);

    static constexpr std::size_t kMostBorders = 3; ///< of a mesh; more would cut heavy lines as thin ones
    /// Of a convex area that is seen somewhere.
    struct Corner {
        double3 Seen;
        /// In the planes of several boundaries: x and y there and 1, all by the same number, which makes them linear
        /// where they are seen.
        std::array<double3, kMostBorders> Places;
    };
    /// What is kept of it, as convex parts. This boundary's places have that number.
    std::vector<std::vector<Corner>> Parts(std::vector<Corner> area, std::size_t number) const;

    /// In the plane.
    bool Keeps(const double2& place) const { return mSides.empty() || Inside(place); }
    bool KeepsBox(const SBox3& box, double margin) const { return mSides.empty() || Compare(box, margin) > 0; }
    /// The parts of a thin line in the plane that are kept, from 0 to 1.
    std::vector<double> KeptOfThin(const double3& from, const double3& to) const;

    const Matrix4<double>& FromPlane() const { return mFromPlane; }
    /// In the plane, two points each.
    const std::vector<double2>& Sides() const { return mSides; }
    bool IsInverted() const { return mInvert; }

private:
    /// A convex part of the kept area: what lies to the left of all its sides. It may reach any distance.
    struct Cell {
        std::vector<double2> Sides; ///< two points each
        double2 Low, High;
        double Reach = 0;                ///< how high this cell and all before it reach
        std::vector<bool> IsBorder = {}; ///< of each side: others lie between two cells

        bool Holds(const std::array<double2, 3>& corners, double blur) const;
    };
    struct Cutter;

    bool Inside(const double2&) const;
    bool IsInsideOrNear(const double2&, double blur) const;
    std::vector<double> Crossings(const double2& from, const double2& to) const;
    std::vector<double> Kept(const double2& from, const double2& to, double blur) const;
    std::vector<double> KeptOfHeavy(const double2& from, const double2& to) const;
    AutoPtr<SimpleMesh> Bordered(SimpleMesh& mesh, const Matrix4<double>& world, AVirtualDevice*, const LineStroke&);
    void AddBorder(const SimpleMesh& mesh, const Matrix4<double>& world, SimpleMesh& left);
    int Compare(const SBox3& box, double blur) const;
    double BlurOf(const float box[6], const Matrix4<double>& toPlane) const;
    void AddTriangles(const KV_Contour_Set_Data& area);

    Matrix4<double> mToPlane;    ///< from the world to the polygon's plane and the distance from it
    Matrix4<double> mFromPlane;  ///< and back
    std::vector<double2> mSides; ///< of the polygon, two points each
    double mBlur = 0;            ///< how far rounding moves places in the world
    double mReach = 0;           ///< so far beyond the border heavy lines are kept
    std::vector<Cell> mCells;    ///< from the lowest up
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
