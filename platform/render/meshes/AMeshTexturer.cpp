/*
 * Computes texture coordinates from the positions of a mesh and writes them into a new vertex
 * buffer, as the last field. Initialize has to come first, and settings count when they are made
 * before Run. Run takes positions into texture space, lets the subclass project them and joins the
 * result to the old words. Projections that depend on the face get three vertices for each
 * triangle, so that neighbours can differ at a shared corner. When Run returns 0, it has left the
 * outputs alone.
 */
#include "render/meshes/AMeshTexturer.h"

#include "render/device/Caches.h"
#include "render/meshes/MeshReader.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <numbers>

namespace VYR::Devices {

namespace {

/// Where a face crosses the line on which a turn ends, it goes on into the next one. A corner on the axis lies between
/// the others.
void JoinTurn(const float3 (&corners)[3], float3 (&pairs)[3]) {
    // Near the axis the angle is down to chance, so such a corner takes no part in the comparison.
    // Turns of 0.95 and 0.05 differ by 0.9: the second becomes 1.05, and a third corner on the
    // axis gets their mean, 1.0. With all three on the axis nothing changes.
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

    // The field comes last, wherever it was before.
    const VertexField* former = format->Field(mUsage);
    // Without a former field, start is size and gone is 0, so the two copies in add take the whole
    // vertex. With size 8 and a field of two words at 3, words 0 to 2 and 5 to 7 are copied, and a
    // field at 5 moves to 3.
    const std::uint32_t start = former ? former->Offset : size, gone = former ? former->Words() : 0;
    std::vector<VertexField> fields;
    for (VertexField field : format->Fields())
        if (field.Usage != mUsage) {
            field.Offset -= field.Offset > start ? gone : 0;
            fields.push_back(field);
        }
    fields.emplace_back(Count() - 1, mUsage, size - gone, 0);
    const std::uint32_t newSize = size - gone + Count();

    std::vector<std::uint32_t> words;
    const auto add = [&](std::uint32_t vertex, float3 place) {
        if (!IsSolid())
            place.y = 1 - place.y; // rows of pictures run downwards
        const std::uint32_t* from = old + std::size_t(vertex) * size;
        words.insert(words.end(), from, from + start);
        words.insert(words.end(), from + start + gone, from + size);
        for (int i = 0; i < static_cast<int>(Count()); ++i)
            words.push_back(std::bit_cast<std::uint32_t>(place[i]));
    };
    const auto placeOf = [&](std::uint32_t vertex) { return mMatrix.TransformPoint(mesh.Position(vertex)); };
    const bool apart = ByFace() && mPrimitiveKind >= kTriangleList;
    if (apart) {
        const auto along = [&](int axis) { return float3(mMatrix.m[axis][0], mMatrix.m[axis][1], mMatrix.m[axis][2]); };
        const bool isMirrored = Dot(Cross(along(0), along(1)), along(2)) < 0;
        // The cross product points outwards when a face runs counterclockwise. A mirroring matrix
        // turns that round, and so do clockwise faces; both together cancel.
        const float outwards = isMirrored == mClockwise ? 1.0f : -1.0f;
        mesh.Triangles(mPrimitiveKind, [&](std::uint32_t, std::uint32_t a, std::uint32_t b, std::uint32_t c) {
            const float3 corners[] = {placeOf(a), placeOf(b), placeOf(c)};
            const float3 normal = Cross(corners[1] - corners[0], corners[2] - corners[0]) * outwards;
            float3 pairs[3];
            for (int i = 0; i < 3; ++i)
                pairs[i] = Project(corners[i], normal);
            if (IsRound(normal))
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
        // Each corner has its own vertex now, so the indices just count up and make a plain
        // triangle list, whatever kind came in.
        std::vector<std::uint32_t> order(count);
        for (std::uint32_t i = 0; i < count; ++i)
            order[i] = i;
        mIndicesOut = BufferCache().Acquire(count, 1, false, order.data());
    }
    return 1;
}

float3 MeshTexturePlane::Project(const float3& p, const float3&) const { return {p.x, p.y, 0}; }

float3 MeshTextureBox::Project(const float3& p, const float3& n) const {
    const float x = std::abs(n.x), y = std::abs(n.y), z = std::abs(n.z);
    if (z >= x && z >= y)
        return {p.x, p.y, 0};
    // Walls from left to right, as one sees them from outside.
    return x >= y ? float3(n.x < 0 ? -p.y : p.y, p.z, 0) : float3(n.y > 0 ? -p.x : p.x, p.z, 0);
}

namespace {
// From 0 to 1, with the seam at negative x: a point on positive x has 0.5.
float Turn(const float3& p) { return std::atan2(p.y, p.x) / (2 * std::numbers::pi_v<float>)+0.5f; }
} // namespace

// The normal isn't of length 1, so its own length is the measure. At 0.1, faces whose normal lies
// within about 26 degrees of the axis are ends, as are faces without area.
bool MeshTextureCylinder::IsRound(const float3& n) const { return std::abs(n.z) < (1 - mSetting) * Length(n); }
float3 MeshTextureCylinder::Project(const float3& p, const float3& n) const {
    return IsRound(n) ? float3(Turn(p), p.z, 0) : float3(p.x + 0.5f, p.y + 0.5f, 0);
}
float3 MeshTextureSphere::Project(const float3& p, const float3&) const {
    // Heights run from 0 at the lower pole over 0.5 at the equator to 1; the centre, which has no
    // direction, gets 0.5.
    const float radius = Length(p);
    return {Turn(p), radius > 0 ? std::asin(p.z / radius) / std::numbers::pi_v<float> + 0.5f : 0.5f, 0};
}

} // namespace VYR::Devices
