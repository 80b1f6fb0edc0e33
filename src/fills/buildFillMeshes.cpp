/*
 * Turns boundaries, triangles and hatch dashes into device meshes, as floats relative to an
 * origin. For areas, vertices at the same place are merged and numbered row by row, so that level
 * sides can be split at the vertices lying on them. The outline follows the boundary, or, if there
 * are cut-outs, the sides that belong to one triangle only.
 */
#include "fills/buildFillMeshes.h"

#include "render/device/BufferBuilders.h"
#include "render/device/GeometryCodes.h"
#include "render/meshes/MeshMaker.h"

#include <algorithm>
#include <bit>

using namespace VYR::Devices;
using VYR::Objects::AutoPtr;
using VYR::Objects::double3;

namespace {

/// Three floats a vertex. Without indices the vertices are drawn in their order.
GsFillData::Mesh makeMesh(AVirtualDevice* device, uint32_t primitiveType, const std::vector<float>& positions,
                          const std::vector<uint32_t>& indices) {
    const size_t count = positions.size() / 3;
    if (count == 0)
        return nullptr;
    VertexBufferBuilder vertices(uint32_t(positions.size()), VYR::Graphics::FormatOf(device, kPosition).Get());
    vertices.AddPositions(uint32_t(count), positions.data());
    const AutoPtr<AVertexBuffer> vertexBuffer = vertices.ToVertexBuffer(device);
    if (!vertexBuffer)
        return nullptr;
    AutoPtr<AIndexBuffer> indexBuffer;
    if (!indices.empty()) {
        IndexBufferBuilder builder{uint32_t(indices.size())};
        for (uint32_t index : indices)
            builder.Add(index);
        // With at most 65,535 vertices the highest index is 65,534, which fits into 16 bits.
        indexBuffer = builder.ToIndexBuffer(device, count <= 0xFFFF);
        if (!indexBuffer)
            return nullptr;
    }
    // Least x, y, z, then greatest. It starts from the first vertex and not from zero, which may
    // lie outside the mesh.
    float box[6] = {positions[0], positions[1], positions[2], positions[0], positions[1], positions[2]};
    for (size_t i = 3; i < positions.size(); ++i) {
        box[i % 3] = std::min(box[i % 3], positions[i]);
        box[i % 3 + 3] = std::max(box[i % 3 + 3], positions[i]);
    }
    return new SimpleMesh(primitiveType, vertexBuffer.Get(), indexBuffer.Get(), box);
}

template <typename Point>
void append(std::vector<float>& positions, const Point& point, const double3& origin) {
    // Subtracts before narrowing. An x of 10,000,000.25 with an origin of 10,000,000 keeps its
    // 0.25, which a float of the full number would lose.
    positions.insert(positions.end(), {float(point.x - origin.x), float(point.y - origin.y), 0.0f});
}

/// Orders floats as numbers, as whole numbers do; both zeros are one.
uint32_t ordered(float value) {
    // Adding zero turns -0 into +0. Negative numbers have all bits flipped, so that larger
    // magnitudes come first; others get the top bit and land above them. -2, -1 and 1 become
    // 0x3FFFFFFF, 0x407FFFFF and 0xBF800000.
    const auto bits = std::bit_cast<uint32_t>(value + 0.0f);
    return bits & 0x80000000 ? ~bits : bits | 0x80000000;
}

GsFillData::Mesh buildLoopMesh(AVirtualDevice* device, const FillBoundary& boundary, const double3& origin) {
    std::vector<float> positions;
    positions.reserve(size_t(boundary.points.length()) * 3);
    for (const ZxGePoint2d& point : boundary.points)
        append(positions, point, origin);
    std::vector<uint32_t> indices;
    indices.reserve(size_t(boundary.faceList.length()) * 2);
    for (int at = 0; at < boundary.faceList.length();) {
        const int count = boundary.faceList[at++];
        for (int i = 0; i < count; ++i)
            indices.insert(indices.end(),
                           {uint32_t(boundary.faceList[at + i]), uint32_t(boundary.faceList[at + (i + 1) % count])});
        at += count;
    }
    return makeMesh(device, kLineList, positions, indices);
}

/// The sides of the triangles that no two of them share, as pairs of vertices.
std::vector<uint32_t> outerSides(const std::vector<uint32_t>& triangles) {
    std::vector<std::pair<uint32_t, uint32_t>> sides;
    sides.reserve(triangles.size());
    // The smaller number goes first, so that a side is the same pair whichever way a triangle runs
    // along it.
    for (size_t i = 0; i < triangles.size(); ++i)
        sides.push_back(std::minmax({triangles[i], triangles[i % 3 == 2 ? i - 2 : i + 1]}));
    std::ranges::sort(sides);
    std::vector<uint32_t> outer;
    for (size_t i = 0, next; i < sides.size(); i = next) {
        for (next = i + 1; next < sides.size() && sides[next] == sides[i];)
            ++next;
        // Equal pairs are now neighbours, and an odd run is an outer side. Triangles 0, 1, 2 and
        // 2, 1, 3 have 1-2 twice, so 0-1, 0-2, 1-3 and 2-3 remain.
        if ((next - i) % 2)
            outer.insert(outer.end(), {sides[i].first, sides[i].second});
    }
    return outer;
}

} // namespace

AreaMeshes buildAreaMeshes(AVirtualDevice* device, const FillBoundary& boundary,
                           const std::vector<ZxGePoint3d>& vertices, const std::vector<int32_t>& triangles,
                           const double3& origin) {
    // Vertices row by row: those at the same place become one.
    struct Place {
        // Height in the upper half, x in the lower: sorting goes row by row, and from left to
        // right within a row.
        uint64_t key;
        uint32_t vertex;
    };
    std::vector<Place> places;
    places.reserve(vertices.size());
    for (const ZxGePoint3d& v : vertices)
        places.push_back(
            {uint64_t(ordered(float(v.y - origin.y))) << 32 | ordered(float(v.x - origin.x)), uint32_t(places.size())});
    std::ranges::sort(places, {}, &Place::key);
    std::vector<uint32_t> numbers(vertices.size());
    std::vector<float> positions;
    for (size_t i = 0; i < places.size(); ++i) {
        // Only the first vertex of a run with equal keys is stored; the others get its number.
        if (i == 0 || places[i].key != places[i - 1].key)
            append(positions, vertices[places[i].vertex], origin);
        numbers[places[i].vertex] = uint32_t(positions.size() / 3 - 1);
    }

    // Triangles have a level side. Others may begin or end in the middle of it: the vertices there are those numbered
    // between its ends.
    const auto height = [&](uint32_t number) { return positions[number * 3 + 1]; };
    std::vector<uint32_t> indices;
    indices.reserve(triangles.size());
    // Four entries a triangle: the first is passed over, the next three are the corners.
    for (size_t i = 0; i + 3 < triangles.size(); i += 4) {
        uint32_t corners[3];
        for (int k = 0; k < 3; ++k)
            corners[k] = numbers[size_t(triangles[i + 1 + k])];
        // Merging has drawn two corners together, so no area is left.
        if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0])
            continue;
        int side = 0;
        // Exact comparison works here, since vertices of one row share the same float.
        while (side < 3 && height(corners[side]) != height(corners[(side + 1) % 3]))
            ++side;
        if (side == 3) {
            indices.insert(indices.end(), corners, corners + 3);
            continue;
        }
        const uint32_t from = corners[side], to = corners[(side + 1) % 3], tip = corners[(side + 2) % 3];
        // All three corners lie in one row.
        if (height(tip) == height(from))
            continue;
        // Splits the triangle into a fan around its tip. A level side from 4 to 7 with tip 2 gives
        // 4, 5, 2, then 5, 6, 2 and 6, 7, 2. Counting down when the side runs leftwards keeps the
        // triangle's sense of rotation. Without the split, outerSides would take inner sides for
        // outer ones, as neighbours would not share the same pairs.
        for (uint32_t at = from; at != to;) {
            const uint32_t next = from < to ? at + 1 : at - 1;
            indices.insert(indices.end(), {at, next, tip});
            at = next;
        }
    }
    // Nothing but collapsed triangles: neither area nor outline is made.
    if (indices.empty())
        return {};
    // Its outline holds it together where it is thinner than a pixel.
    return {makeMesh(device, kTriangleList | kNeverCoarser, positions, indices),
            boundary.cutOuts.isEmpty() ? buildLoopMesh(device, boundary, origin)
                                       : makeMesh(device, kLineList, positions, outerSides(indices))};
}

HatchMeshes buildHatchLineMesh(AVirtualDevice* device, std::span<const HatchDash> dashes, const double3& origin) {
    std::vector<float> lines, points;
    lines.reserve(dashes.size() * 6);
    for (const HatchDash& dash : dashes) {
        // A dash without length would be a line of no extent, so it is drawn as a point.
        if (dash.from.isEqualTo(dash.to)) {
            append(points, dash.from, origin);
        } else {
            append(lines, dash.from, origin);
            append(lines, dash.to, origin);
        }
    }
    // Either mesh is null when it has no vertices.
    return {makeMesh(device, kLineList, lines, {}), makeMesh(device, kPointList, points, {})};
}
