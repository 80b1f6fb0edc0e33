// Edges of a triangle mesh with the faces on both sides, found once a mesh and kept with it. Draw thread.
#pragma once

#include <functional>
#include <list>
#include <map>
#include <utility>
#include <vector>

#include "render/geometry/Matrix4.h"
#include "render/geometry/Vec.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Devices {
class MeshReader;
}

namespace VYR::Graphics {

class MeshEdges : public ARefCounted {
public:
    static constexpr std::uint32_t kNone = ~0u;
    struct Edge {
        std::uint32_t A, B;                          ///< places
        std::uint32_t First = kNone, Second = kNone; ///< faces, by the numbers of their triangles
        std::uint32_t Color = 0;                     ///< see EdgeLooks
        bool Hidden = false;
        bool IsTurn = false; ///< its faces are wound against each other, as those of imported bodies may be
    };
    struct Face {
        std::uint32_t Corners[3]{};
        float3 Normal;                 ///< without an area: of the plane that it goes on
        std::uint32_t Polygon = kNone; ///< that it is part of, see MeshPolygons; kNone: it stands alone
    };
    /// What to take out; angles in degrees.
    struct Wanted {
        bool Features = true, Borders = true, Contours = false;
        float CreaseAngle = -1;
        enum ContourKind { kAll, kRound, kSharp } Which = kAll; ///< contours that are sharp edges as well, or aren't
        bool IsGap = false;                                     ///< contours that keep others away, see EdgeTriangles
        bool operator==(const Wanted&) const = default;
    };

    /// Those of the mesh, or null when it has no faces to read.
    static MeshEdges* Of(IRenderGeom*);
    struct Lines {
        std::vector<double3> Ends;            ///< two points each
        std::vector<std::uint32_t> Triangles; ///< that each edge belongs to
    };
    /// Of each face: seen from its front, from behind (-1) or edge-on (0).
    using Sides = std::vector<signed char>;
    /// What a view shows, by its matrix from the mesh to clip space. Angles count as they are in the world: inserts may
    /// stretch a mesh along one axis.
    Sides SidesIn(const Matrix4<double>& toWorld, const Matrix4<double>& toClip) const;
    /// The wanted edges by their own colour; 0: without one, as contours are. Those are for views that show these
    /// sides, and have their faces on their right there.
    std::map<std::uint32_t, Lines> Extract(const Wanted&, const Sides&) const;
    /// Meshes of edges, and of contours as long as views show the same sides; null until somebody has made them.
    using Meshes = std::vector<AutoPtr<SimpleMesh>>;
    const Meshes* Known(const Wanted&, const Sides&);
    const Meshes& Keep(const Wanted&, Sides, Meshes);

private:
    struct Flat;
    void Find(const SimpleMesh&, const Devices::MeshReader&);
    /// To faces without area, that of a neighbour: one of their own polygon, else the one behind their longest side.
    void GiveNormals(const std::vector<Flat>&);
    struct Kept {
        Wanted What;
        Sides For; ///< empty for edges
        Meshes Made;
    };

    std::vector<float3> mPlaces;
    std::vector<Face> mFaces;
    std::vector<Edge> mEdges;
    std::list<Kept> mKept; ///< the last used ones, newest first
};

/// Which triangles of a mesh are one face of who drew it: no edge runs between those. Given to the mesh before it is
/// drawn, asked when somebody wants to see edges.
class MeshPolygons : public ARefCounted {
public:
    using Numbers = std::function<std::vector<std::uint32_t>()>; ///< one a triangle
    static std::vector<std::uint32_t> Of(const SimpleMesh& mesh);
    static void Attach(SimpleMesh& mesh, Numbers numbers);

private:
    Numbers mNumbers;
};

/// What single edges of a mesh look like. Given to the mesh before it is drawn.
class EdgeLooks : public ARefCounted {
public:
    struct Look {
        float3 From, To;
        std::uint32_t Color = 0; ///< 0xFFRRGGBB, or 0 for that of all edges
        bool Hidden = false;     ///< though it may still be part of an outline
    };
    static const std::vector<Look>* Of(const SimpleMesh& mesh);
    static void Attach(SimpleMesh& mesh, std::vector<Look> looks);

private:
    std::vector<Look> mLooks;
};

/// Kept with lines that are edges of a mesh: the triangle of each, so that picks name the face, and their own colour.
class EdgeTriangles : public ARefCounted {
public:
    /// Outlines run elsewhere in each view, and gaps are what is left free around a body.
    enum Kind { kEdges, kOutline, kGap };
    static EdgeTriangles* Of(const SimpleMesh& lines);
    /// Of the lines that a pen or a hand has drawn.
    static EdgeTriangles* Behind(IRenderGeom* drawn);
    static void Attach(SimpleMesh& lines, std::vector<std::uint32_t> triangles, std::uint32_t color, Kind kind);
    /// Pieces of lines keep them.
    static void Share(const SimpleMesh& lines, SimpleMesh& pieces);
    std::uint32_t At(std::uint32_t line) const {
        return line < mTriangles.size() ? mTriangles[line] : MeshEdges::kNone;
    }
    /// Of all the lines; 0: they have none.
    std::uint32_t Color() const { return mColor; }
    Kind What() const { return mKind; }

private:
    std::vector<std::uint32_t> mTriangles;
    std::uint32_t mColor = 0;
    Kind mKind = kEdges;
};

} // namespace VYR::Graphics
