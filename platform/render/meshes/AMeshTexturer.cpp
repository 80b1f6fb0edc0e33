#include "render/meshes/AMeshTexturer.h"

#include "render/device/Caches.h"
#include "render/meshes/MeshReader.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

namespace VYR::Devices {

namespace {

/// Where a face crosses the line on which a turn ends, it goes on into the next one. A corner on the axis lies between
/// the others.
void JoinTurn(const float3 (&corners)[3], float2 (&pairs)[3]) {
    const auto isOnAxis = [&](int i) { return std::abs(corners[i].x) + std::abs(corners[i].y) < 1e-5f; };
    float most = 0;
    for (int i = 0; i < 3; ++i)
        if (!isOnAxis(i))
            most = std::max(most, pairs[i].x);
    float sum = 0;
    int count = 0;
    for (int i = 0; i < 3; ++i)
        if (!isOnAxis(i)) {
            if (most - pairs[i].x > 0.5f)
                pairs[i].x += 1;
            sum += pairs[i].x;
            ++count;
        }
    for (int i = 0; i < 3; ++i)
        if (isOnAxis(i) && count)
            pairs[i].x = sum / float(count);
}

} // namespace

void AMeshTexturer::Initialize(AVertexBuffer* vertices, AIndexBuffer* indices, int primitiveKind) {
    mVertices = mVerticesOut = vertices;
    mIndices = mIndicesOut = indices;
    mPrimitiveKind = primitiveKind;
}

int AMeshTexturer::Run() {
    AVertexFormat* format = mVertices ? mVertices->VertexFormat() : nullptr;
    const MeshReader mesh(mVertices, mIndices);
    if (!format || !mesh || mVertices->SubBufferCount() != 1)
        return 0;
    const std::uint32_t size = format->VertexSize();
    const auto* old = static_cast<const std::uint32_t*>(mVertices->MapRead());

    std::vector<VertexField> fields = format->Fields();
    const VertexField* pair = format->Field(2);
    const std::uint32_t newSize = pair ? size : size + 2, place = pair ? pair->Offset : size;
    if (!pair)
        fields.emplace_back(1, 2, size, 0);

    std::vector<std::uint32_t> words;
    const auto add = [&](std::uint32_t vertex, const float2& uv) {
        const std::size_t start = words.size();
        words.resize(start + newSize);
        std::memcpy(&words[start], old + std::size_t(vertex) * size, std::size_t(size) * 4);
        std::memcpy(&words[start + place], &uv, 8);
    };
    const auto placeOf = [&](std::uint32_t vertex) { return mMatrix.TransformPoint(mesh.Position(vertex)); };
    const bool apart = ByFace() && mPrimitiveKind >= kTriangleList;
    if (apart) {
        mesh.Triangles(mPrimitiveKind, [&](std::uint32_t, std::uint32_t a, std::uint32_t b, std::uint32_t c) {
            const float3 corners[] = {placeOf(a), placeOf(b), placeOf(c)};
            const float3 normal = Cross(corners[1] - corners[0], corners[2] - corners[0]);
            float2 pairs[3];
            for (int i = 0; i < 3; ++i)
                pairs[i] = Project(corners[i], normal);
            if (IsRound())
                JoinTurn(corners, pairs);
            add(a, pairs[0]);
            add(b, pairs[1]);
            add(c, pairs[2]);
            return true;
        });
    } else {
        for (std::uint32_t i = 0; i < mesh.VertexCount(); ++i)
            add(i, Project(placeOf(i), {0, 0, 1}));
    }
    const auto count = static_cast<std::uint32_t>(words.size()) / newSize;
    const AutoPtr<AVertexFormat> textured = FormatCache().Acquire(fields);
    mVerticesOut = BufferCache().Acquire(textured, count, static_cast<std::uint32_t>(words.size()), words.data());
    if (apart) {
        std::vector<std::uint32_t> order(count);
        for (std::uint32_t i = 0; i < count; ++i)
            order[i] = i;
        mIndicesOut = BufferCache().Acquire(count, 1, false, order.data());
    }
    return 1;
}

float2 MeshTexturePlane::Project(const float3& p, const float3&) const { return {p.x, p.y}; }

float2 MeshTextureBox::Project(const float3& p, const float3& n) const {
    const float x = std::abs(n.x), y = std::abs(n.y), z = std::abs(n.z);
    if (z >= x && z >= y)
        return {p.x, p.y};
    return x >= y ? float2(p.y, p.z) : float2(p.x, p.z);
}

namespace {
float Turn(const float3& p) { return std::atan2(p.y, p.x) / (2 * std::numbers::pi_v<float>)+0.5f; }
} // namespace

float2 MeshTextureCylinder::Project(const float3& p, const float3&) const { return {Turn(p), p.z}; }
float2 MeshTextureSphere::Project(const float3& p, const float3&) const {
    const float radius = Length(p);
    return {Turn(p), radius > 0 ? std::asin(p.z / radius) / std::numbers::pi_v<float> + 0.5f : 0.5f};
}

} // namespace VYR::Devices
