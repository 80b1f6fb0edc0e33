// What is drawn in place of lines and points that lie so near to each other in a view that nobody could tell them
// apart: the texts of a whole city are dots. Member of their mesh, for the draw thread; picks go on testing the mesh
// itself.
#pragma once

#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

#include <optional>
#include <vector>

namespace VYR::Devices {

class SimpleMesh;

class CoarserMeshes {
public:
    CoarserMeshes();
    ~CoarserMeshes();
    CoarserMeshes(const CoarserMeshes&); // a copy makes its own
    CoarserMeshes& operator=(const CoarserMeshes&) = delete;

    // The mesh itself when it is seen large enough. It depends on each item alone what becomes of it, not on those that
    // share its mesh.
    SimpleMesh& For(SimpleMesh& mesh, const ADrawContext& context);

private:
    struct Level {
        double cell; // in the mesh
        AutoPtr<SimpleMesh> mesh;
    };
    std::vector<Level> mLevels; // the last one drawn first
    std::optional<float> mFinest;
};

} // namespace VYR::Devices
