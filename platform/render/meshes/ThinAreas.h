// Of what is flat only the pixels show whose middles it covers: tracks, kerbs and walls that are thinner than a pixel
// would be dotted in a whole plan, or vanish. Such areas grow to a pixel's width where they are drawn, as bands do.
// Picks go on testing the mesh itself. Draw thread.
#pragma once

#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Devices {

class SimpleMesh;

// In the type word of areas that grow.
inline constexpr std::uint32_t kGrowingAreas = 0x4000;

// The way that areas look which may need growing: flat ones, and those that aren't far from it, as what is painted on a
// hilly road. 0 for other meshes.
double3 NormalOfAreas(const SimpleMesh& mesh);
// Of the areas in such a mesh of triangles, each of which is an item or the whole: so large a pixel needn't be for the
// first of them to need growing.
float LeastWidthOf(SimpleMesh& mesh);
// The same areas with what they need to grow. Null when they can't be read.
AutoPtr<SimpleMesh> GrowingAreas(SimpleMesh& mesh);

} // namespace VYR::Devices
