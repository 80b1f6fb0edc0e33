// The mesh that all round solids of a kind share. Each stretches it and puts it into its place.
#pragma once

#include "render/geometry/ASolid.h"
#include "render/meshes/SimpleMesh.h"

namespace VYR::Graphics {

/// Picks and edges see all of its corners, but it is drawn with no more than show.
class SolidMesh final : public SimpleMesh {
public:
    /// For picks and edges of a solid that is seen so many pixels large: 48 or twice, four times ... as many.
    static std::uint32_t CornersFor(const ASolid<double>& solid, double pixels);
    /// Null for solids that aren't round, or are flat. Those whose triangles are to be seen are faceted.
    static AutoPtr<SolidMesh> For(AVirtualDevice* device, const ASolid<double>& solid, std::uint32_t corners,
                                  bool isFaceted);

    void Draw(ADrawContext& context) override;
    void RequireVertexFormat(AVertexFormat* format, bool on) override;

private:
    SolidMesh(const SimpleMesh& mesh, const ASolid<double>& unit, std::uint32_t corners);
    static AutoPtr<SolidMesh> Make(AVirtualDevice* device, const ASolid<double>& unit, std::uint32_t corners,
                                   bool isFaceted);

    const double mDiameter;
    const bool mIsRoundAlong; ///< its third axis
    const double mMostPixels; ///< of the diameter, until its corners show
    AutoPtr<SolidMesh> mFewer;
};

/// The mesh of a solid by itself.
AutoPtr<SimpleMesh> MakeSolidMesh(AVirtualDevice* device, const ASolid<double>& solid, std::uint32_t corners,
                                  bool isFaceted, double3& origin);

} // namespace VYR::Graphics
