// The mesh that all round solids of a kind share. Each stretches it and puts it into its place.
#pragma once

#include "render/geometry/ASolid.h"
#include "render/meshes/SimpleMesh.h"
#include "render/objects/Threads.h"

#include <map>
#include <tuple>
#include <typeindex>
#include <vector>

namespace VYR::Graphics {

/// Picks and edges see all of its corners, but it is drawn with no more than show.
class SolidMesh final : public SimpleMesh {
public:
    /// For picks and edges of a solid that is seen so many pixels large: 48 or twice, four times ... as many.
    static std::uint32_t CornersFor(const ASolid<double>& solid, double pixels);
    /// Null for solids that aren't round, or are flat. Those whose triangles are to be seen are faceted.
    static AutoPtr<SolidMesh> For(AVirtualDevice* device, const ASolid<double>& solid, std::uint32_t corners,
                                  bool isFaceted);
    /// A mesh for one solid by itself, relative to the origin that the function chooses.
    static AutoPtr<SimpleMesh> ForOne(AVirtualDevice* device, const ASolid<double>& solid, std::uint32_t corners,
                                      bool isFaceted, double3& origin);

    /// What is drawn for it there.
    SimpleMesh& SeenAt(const Matrix4<double>& world, const ADrawContext& context);
    void Draw(ADrawContext& context) override;
    void RequireVertexFormat(AVertexFormat* format, bool on) override;
    void Delete() override;

private:
    using Key = std::tuple<std::type_index, std::uint32_t, bool, double>;
    struct Seen {
        double most; ///< pixels of the diameter, until corners show
        AutoPtr<SimpleMesh> mesh;
    };
    SolidMesh(const SimpleMesh& mesh, const ASolid<double>& unit, const Key& key);
    /// Those that somebody uses.
    struct Known {
        Threads::Mutex mutex;
        std::map<Key, SolidMesh*> meshes;
    };
    static Known& AllKnown();
    static AutoPtr<SolidMesh> Use(const std::map<Key, SolidMesh*>::iterator& known);
    static AutoPtr<SolidMesh> Make(AVirtualDevice* device, const ASolid<double>& unit, std::uint32_t corners,
                                   bool isFaceted);
    void AddFewer(AVirtualDevice* device, const ASolid<double>& unit, const SolidMesh* alike);

    const Key mKey;
    const double mDiameter;
    const bool mIsRoundAlong; ///< its third axis
    std::vector<Seen> mFewer; ///< the smallest first
};

} // namespace VYR::Graphics
