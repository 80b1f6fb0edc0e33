// Edges of a triangle mesh with the faces on both sides, found once a mesh and kept with it. Draw thread.
#pragma once

#include <vector>

#include "render/geometry/Matrix4.h"
#include "render/geometry/Vec.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Graphics {

class MeshEdges : public ARefCounted {
public:
    static constexpr std::uint32_t kNone = ~0u;
    struct Edge {
        std::uint32_t A, B;                          ///< places
        std::uint32_t First = kNone, Second = kNone; ///< faces
    };
    struct Face {
        std::uint32_t Number; ///< of the triangle in its mesh
        std::uint32_t Corners[3];
        float3 Normal;
        std::uint32_t Like; ///< itself; for a face without area a neighbour that has one, whose side and normal count
    };
    /// What to take out; angles in degrees.
    struct Wanted {
        bool Features = true, Borders = true, Contours = false;
        float CreaseAngle = -1;
    };

    /// Those of the mesh, or null when it has no faces to read.
    static MeshEdges* Of(IRenderGeom*);
    /// Ends of the wanted edges, two points each, and the triangle that each edge belongs to. Contours are those for
    /// the view that the matrix (mesh to clip) gives.
    std::vector<double3> Extract(const Wanted&, const Matrix4<double>& toClip,
                                 std::vector<std::uint32_t>& triangles) const;

private:
    void JoinFlatFaces();

    std::vector<float3> mPlaces;
    std::vector<Face> mFaces;
    std::vector<Edge> mEdges;
};

/// Kept with lines that are edges of a mesh: the triangle of each, so that picks name the face.
class EdgeTriangles : public ARefCounted {
public:
    static EdgeTriangles* Of(const SimpleMesh& lines);
    static void Attach(SimpleMesh& lines, std::vector<std::uint32_t> triangles);
    /// Pieces of lines keep them.
    static void Share(const SimpleMesh& lines, SimpleMesh& pieces);
    std::uint32_t At(std::uint32_t line) const {
        return line < mTriangles.size() ? mTriangles[line] : MeshEdges::kNone;
    }

private:
    std::vector<std::uint32_t> mTriangles;
};

} // namespace VYR::Graphics
