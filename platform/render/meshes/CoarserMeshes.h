// What is drawn in place of a mesh that is seen so small that nobody could tell them apart: the texts of a whole city
// are dots. Member of the mesh, for the draw thread; picks go on testing the mesh itself.
#pragma once

#include "render/Forward.h"
#include "render/geometry/Matrix4.h"
#include "render/geometry/SBox.h"
#include "render/objects/AutoPtr.h"

#include <optional>
#include <vector>

namespace VYR::Devices {

class SimpleMesh;

// In the type word of a mesh that is made anew for every view, or of dashes.
inline constexpr std::uint32_t kNeverCoarser = 0x2000;

// Of a pixel of the view, in the space from which that matrix leads, where things have that depth (the matrix' last
// number). 0: nowhere.
double PixelSizeAt(double depth, const Matrix4<double>& toClip, const SBox2& view);

class CoarserMeshes {
public:
    CoarserMeshes();
    ~CoarserMeshes();
    CoarserMeshes(const CoarserMeshes&); // a copy makes its own
    CoarserMeshes& operator=(const CoarserMeshes&) = delete;

    // The mesh itself when it is seen large enough. It depends on each item alone what becomes of it, not on those that
    // share its mesh.
    SimpleMesh& For(SimpleMesh& mesh, const ADrawContext& context);
    SimpleMesh& For(SimpleMesh& mesh, const Matrix4<double>& toClip, const SBox2& view);

    // Of an item.
    struct Extent {
        float distance; // from point to point, on average
        float3 least;   // of its points, by x, then y, then z
    };

private:
    // Of a pixel, in the mesh; 0 where it isn't the same for all items.
    double PixelSize(SimpleMesh& mesh, const Matrix4<double>& toClip, const SBox2& view);
    struct Level {
        double cell; // in the mesh
        AutoPtr<SimpleMesh> mesh;
    };
    std::vector<Level> mLevels;   // the last one drawn first
    std::vector<Extent> mExtents; // of each item; empty until they are known
    float mFinest = 0;            // distance
    std::optional<SBox3> mBox;
};

} // namespace VYR::Devices
