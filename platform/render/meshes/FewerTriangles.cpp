#include "render/meshes/FewerTriangles.h"

#include <meshoptimizer.h>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace VYR::Devices {

using Indices = std::vector<std::uint32_t>;

Indices FewerTriangles(const Indices& triangles, std::span<const float3> places, std::span<const float4> normals,
                       float deviation) {
    const std::size_t count = places.size();
    Indices one(count), corners(triangles.size());
    meshopt_generateVertexRemap(one.data(), nullptr, count, places.data(), count, sizeof(float3));
    Indices first(count + 1), wedges(count); // of each place
    for (const std::uint32_t place : one)
        ++first[place + 1];
    std::partial_sum(first.begin(), first.end(), first.begin());
    std::vector<float3> different(count);
    Indices next = first;
    for (std::uint32_t vertex = 0; vertex < count; ++vertex) {
        wedges[next[one[vertex]]++] = vertex;
        different[one[vertex]] = places[vertex];
    }
    std::ranges::transform(triangles, corners.begin(), [&](std::uint32_t vertex) { return one[vertex]; });
    Indices left(triangles.size());
    const float scale = meshopt_simplifyScale(&different[0].x, count, sizeof(float3));
    left.resize(meshopt_simplify(left.data(), corners.data(), corners.size(), &different[0].x, count, sizeof(float3), 0,
                                 deviation / scale, 0, nullptr));
    for (std::size_t i = 0; i < left.size(); i += 3) {
        const float3 &a = different[left[i]], &b = different[left[i + 1]], &c = different[left[i + 2]];
        const float3 way = Cross(b - a, c - a);
        for (std::size_t corner = i; corner < i + 3; ++corner) {
            const auto facing = [&](std::uint32_t vertex) {
                const float4& normal = normals[vertex];
                return std::abs(Dot(way, float3(normal.x, normal.y, normal.z)));
            };
            const std::uint32_t place = left[corner];
            left[corner] = *std::max_element(
                wedges.begin() + first[place], wedges.begin() + first[place + 1],
                [&](std::uint32_t v, std::uint32_t w) { return !normals.empty() && facing(v) < facing(w); });
        }
    }
    return left;
}

} // namespace VYR::Devices
