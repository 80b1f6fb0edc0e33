// Edges of a triangle mesh with the faces on both sides, found once a mesh and kept with it. Draw thread.
#pragma once

#include <vector>

#include "render/ARefCounted.h"
#include "render/AutoPtr.h"
#include "render/Matrix4.h"
#include "render/Vec.h"

namespace VYR::Graphics {

class MeshEdges : public ARefCounted {
public:
    static constexpr std::uint32_t kNone = ~0u;
    struct Edge {
        std::uint32_t A, B;                          ///< places
        std::uint32_t First = kNone, Second = kNone; ///< faces
    };
    struct Face {
        std::uint32_t Corners[3];
        float3 Normal;
    };
    /// What to take out; angles in degrees.
    struct Wanted {
        bool Features = true, Borders = true, Contours = false;
        float CreaseAngle = -1;
    };

    /// Those of the mesh, or null when it has no faces to read.
    static MeshEdges* Of(IRenderGeom*);
    /// Ends of the wanted edges, two points each. Contours are those for the view that the matrix (mesh to clip) gives.
    std::vector<double3> Extract(const Wanted&, const Matrix4<double>& toClip) const;

private:
    std::vector<float3> mPlaces;
    std::vector<Face> mFaces;
    std::vector<Edge> mEdges;
};

} // namespace VYR::Graphics
