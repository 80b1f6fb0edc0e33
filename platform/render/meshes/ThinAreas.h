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

// Of the areas in a flat mesh of triangles, each of which is an item or the whole: so large a pixel needn't be for the
// first of them to need growing.
float LeastWidthOf(SimpleMesh& mesh);
// The same areas with what they need to grow. Null when they can't be read.
AutoPtr<SimpleMesh> GrowingAreas(SimpleMesh& mesh);

} // namespace VYR::Devices
