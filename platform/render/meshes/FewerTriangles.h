// Makes the surface of a mesh simpler. Any thread.
#pragma once

#include "render/geometry/Vec.h"

#include <cstdint>
#include <span>
#include <vector>

namespace VYR::Devices {

// Corners of triangles that stay that close to the surface of the given ones, and are some of theirs. Faces that meet
// in a place may have a corner each there: every triangle takes those that face its own way. The normals may be
// missing.
std::vector<std::uint32_t> FewerTriangles(const std::vector<std::uint32_t>& corners, std::span<const float3> places,
                                          std::span<const float4> normals, float deviation);

} // namespace VYR::Devices
