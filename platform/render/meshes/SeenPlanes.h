// The planes of flat things in one view. Whatever lies in a plane takes the depth of its pixels from the same three
// numbers, to the bit: there the order of drawing decides, in pictures as in picks. Draw thread.
#pragma once

#include "render/geometry/Matrix4.h"
#include "render/geometry/SBox.h"

#include <map>
#include <memory>
#include <vector>

namespace VYR::Devices {

class FlatAreas;
class SimpleMesh;
struct FlatPlace;

// In the type word of lines where bodies meet: the edges of these, which may lie there, too, are behind them.
inline constexpr std::uint32_t kBeforeEdges = 0x8000;

class SeenPlanes {
public:
    explicit SeenPlanes(const ADrawContext& context);
    // Whether the context still shows that view.
    bool IsFor(const ADrawContext& context) const;

    // The number of the plane in which all of the mesh lies, as the matrix places it; -1: in none. What is nearly flat,
    // as measured areas are, lies in that of a flat area that would hide it otherwise, although it lies on the area or
    // just before it.
    int Find(const SimpleMesh& mesh, const Matrix4<double>& world, bool isHeavy = false);
    // That of something flat. Files round corners, each for itself, which turns all planes a little that aren't level:
    // what lies on a larger area but for that lies in its plane, unless it is parallel to it or wholly before it. A
    // straight line lies in the plane of the area on which it lies, whichever is drawn first; on those of several
    // planes it lies before the one that is seen best. A heavy one in a plan lies before the steepest, which rises
    // beside it.
    int Find(const FlatPlace& place, const Matrix4<double>& world, bool isHeavy = false);
    // Of a world that is about to be drawn.
    void AddAreas(const std::shared_ptr<FlatAreas>& areas);
    bool HaveAreas() const { return !mAreas.empty(); }
    // Whether a body may reach into that box, or come so near.
    bool MayBeBodyAt(const SBox3& box, double near) const;
    // How edges come before what they lie on. They lie just before the faces of their body: farther, and they would
    // show through what is thin. The area on which it stands doesn't give way as faces do, but none of the body is
    // behind that: there the nearer one of both depths counts.
    struct Ground {
        double lift;  // a multiple of Lift()
        float4 depth; // of the area; `w` is 2, or 0 for none
    };
    static constexpr double kBeforeFlat = 2; // before the flat things on bodies
    Ground GroundOf(const SimpleMesh& edges, const Matrix4<double>& world);
    // Seen from above, where depths are heights, heavy lines on a slope may lie on level ground, too. Depth of such a
    // line: `w` is greater than 1 by as much as it lies before the ground then, and nothing of its width lies deeper
    // than its middle.
    bool IsPlan() const;
    float4 WithRim(float4 depth) const;
    // Whether an area lies in the plane beside that thing: then the order of both decides which one is seen.
    bool HaveAreasIn(int plane, const FlatPlace& thing, const Matrix4<double>& world) const;
    // Whether one does in a box that comes after that place in the order.
    bool HaveAreasIn(int plane, const SBox3& box, double after) const;
    // Whether straight lines of a mesh may lie on areas, in planes of their own.
    bool HaveAreas(const SimpleMesh& mesh, const Matrix4<double>& world) const;
    // All is drawn anew.
    void ForgetAreas() { mAreas.clear(), mAllAreas.clear(); }
    // That of a normal of length 1 and a place; what lies there has that size, and its points that precision.
    int Find(const double3& normal, const double3& place, double size, double rounded);
    // How the depth changes from one pixel to the next and to the one below, and that of the window's first corner.
    // All flat things lie a little before bodies, so that plans show on them. `w` is -1 where the view has no slope,
    // else 1.
    const float4& Depth(int plane) const { return mPlanes[static_cast<std::size_t>(plane)].depth; }
    // Of its points, as the product with the normal.
    double Distance(int plane) const { return mPlanes[static_cast<std::size_t>(plane)].distance; }
    const double3& Normal(int plane) const { return mPlanes[static_cast<std::size_t>(plane)].normal; }
    // That of a place of the view, from -1 to 1 each way.
    double DepthAt(int plane, double x, double y) const;
    // That before which it lies, or itself.
    int Behind(int plane) const {
        const int behind = mPlanes[static_cast<std::size_t>(plane)].behind;
        return behind < 0 ? plane : behind;
    }
    // False for -1, and for what is seen from its edge.
    bool HasDepth(int plane) const { return plane >= 0 && mPlanes[static_cast<std::size_t>(plane)].hasDepth; }
    // How much nearer something comes in clip space that is drawn as far before its own place as flat things are.
    double Lift() const { return mLift; }

private:
    struct Plane {
        double3 normal;
        double distance;
        float4 depth;
        bool hasDepth = false;
        int behind = -1, before = -1; // the numbers of others
    };
    // Planes with one normal, by their distance from the origin.
    struct Direction {
        int Find(const double3& place, double same) const; // -1: none

        double3 normal;
        std::map<double, int> planes;
    };
    // What a matrix makes of a normal, whatever place it gives.
    struct Turned {
        Turned() = default;
        Turned(const double3& own, const Matrix4<double>& world);
        bool IsFor(const double3& own, const Matrix4<double>& world) const;

        double3 own, rows[3], normal;
        double scale = 0;
    };
    // Back from clip space, where things lie that much before their place.
    Matrix4<double> Back(double lift) const;
    Plane Seen(const double3& normal, double distance, const Matrix4<double>& back) const;
    int Before(int plane);
    // How far behind the plane a point is drawn, in multiples of the lift: 1 where it lies in the plane.
    double Behind(const double3& point, int plane) const;
    // That of something placed in the world, or of the area on which it lies.
    int FindOn(const FlatPlace& thing);
    // Of the areas on which something nearly flat lies.
    int FindBefore(const SimpleMesh& mesh, const Matrix4<double>& world);
    static std::vector<double3> Placed(std::vector<double3> points, const Matrix4<double>& world);
    // How far before its place something flat is drawn there, towards the eye.
    double3 LiftAt(const double3& point) const;
    // With the room in which flat things may be drawn.
    SBox3 Around(const std::vector<double3>& points) const;
    // Of the areas on which a straight line lies.
    int FindBelow(const FlatPlace& line, bool isHeavy);

    Matrix4<double> mToClip;
    SBox2 mView;
    double mLift = 0;
    double mSame = 0; // planes with less between them are one: the depth buffer doesn't tell them apart
    Matrix4<double> mBack;
    std::multimap<double, Direction> mDirections;
    std::vector<Plane> mPlanes;
    std::vector<std::shared_ptr<FlatAreas>> mAreas, mAllAreas; // those with slopes, and all
    // Found last.
    Turned mTurned;
    const Direction* mLatest = nullptr;
    double3 mLatestNormal;
};

} // namespace VYR::Devices
