// Makes meshes from double-precision points for the nodes and styles of the scene layer. Any thread.
#pragma once

#include <vector>

#include "render/geometry/Vec.h"
#include "render/meshes/SimpleMesh.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Graphics {

/// Points, and for faces their normals and indices, that become one mesh of floats relative to an origin.
struct MeshMaker {
    std::vector<double3> Points;
    std::vector<float3> Normals;
    std::vector<float2> TexturePairs;
    std::vector<std::uint32_t> Indices;

    /// A point near all others that is exact in single precision.
    double3 ChooseOrigin() const;
    /// Gives each triangle corners of its own and the normal of its plane.
    void Facet();
    /// Within closed faces; less than 0 when they are clockwise as seen from outside.
    double Volume(const double3& origin) const;
    /// Null without points or when a buffer can't be had. The device may be null.
    AutoPtr<SimpleMesh> Make(AVirtualDevice* device, std::uint32_t primitiveType, const double3& origin) const;
};

/// Vertex format of these EVertexFormat bits; the device may be null.
AutoPtr<AVertexFormat> FormatOf(AVirtualDevice* device, std::uint32_t bits);

} // namespace VYR::Graphics
