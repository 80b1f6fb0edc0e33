// Reads positions and indices of buffers on the processor. Internal to the library.
#pragma once

#include "render/device/DeviceBuffers.h"
#include "render/geometry/Vec.h"

#include <algorithm>
#include <cstring>

namespace VYR::Devices {

class MeshReader {
public:
    // Unless everything is wanted at once, what is read must be asked for first.
    MeshReader(AVertexBuffer* vertices, AIndexBuffer* indices, bool everything = true);

    // False when there is nothing to read or it can't be mapped.
    explicit operator bool() const { return mWords || mPoints; }
    // From one line or triangle up to another; what was read before is gone.
    void Read(std::uint32_t from, std::uint32_t to);
    std::uint32_t VertexCount() const { return mVertexCount; }
    std::uint32_t ElementCount() const { return mElementCount; }
    // Vertex of an element; may lie beyond the vertices.
    std::uint32_t Vertex(std::uint32_t element) const {
        if (mPrimitives)
            return mOwnIndices[element - mFirstElement];
        return mIndices ? mIndices->At(element) : element;
    }
    float3 Position(std::uint32_t vertex) const {
        float xyz[3];
        std::memcpy(xyz, Words(vertex) + mOffset, sizeof xyz);
        return {xyz[0], xyz[1], xyz[2]};
    }
    // All fields that share the position's stream.
    const std::uint32_t* Words(std::uint32_t vertex) const {
        return mWords + std::size_t(vertex - mFirstVertex) * mStride;
    }

    // Calls f(number, a, b, c) for each triangle whose vertices exist, from one number up to another, until it answers
    // false. Strips keep their winding.
    template <class F>
    void Triangles(int primitiveType, F f, std::uint32_t from = 0, std::uint32_t to = ~0u) const {
        const bool strip = primitiveType == 5;
        const std::uint32_t count = strip ? (mElementCount < 3 ? 0 : mElementCount - 2) : mElementCount / 3;
        for (std::uint32_t i = from; i < std::min(count, to); ++i) {
            const std::uint32_t first = strip ? i : i * 3;
            std::uint32_t a = Vertex(first), b = Vertex(first + 1), c = Vertex(first + 2);
            if (strip && i % 2)
                std::swap(b, c);
            if (a < mVertexCount && b < mVertexCount && c < mVertexCount && !f(i, a, b, c))
                return;
        }
    }
    // The same for segments f(number, a, b).
    template <class F>
    void Segments(int primitiveType, F f, std::uint32_t from = 0, std::uint32_t to = ~0u) const {
        const bool strip = primitiveType == 3;
        const std::uint32_t count = strip ? (mElementCount < 2 ? 0 : mElementCount - 1) : mElementCount / 2;
        for (std::uint32_t i = from; i < std::min(count, to); ++i) {
            const std::uint32_t first = strip ? i : i * 2;
            const std::uint32_t a = Vertex(first), b = Vertex(first + 1);
            if (a < mVertexCount && b < mVertexCount && !f(i, a, b))
                return;
        }
    }

private:
    const std::uint32_t* mWords = nullptr;
    std::uint32_t mStride = 0, mOffset = 0, mVertexCount = 0, mElementCount = 0;
    const AIndexBuffer* mIndices;
    // Of buffers that hold nothing.
    const APrimitiveSource *mPoints = nullptr, *mPrimitives = nullptr;
    std::vector<std::uint32_t> mOwnWords, mOwnIndices;
    std::uint32_t mFirstVertex = 0, mFirstElement = 0;
};

/// A field of every vertex as up to four floats; empty when the mesh lacks it.
std::vector<float4> ReadVertexField(AVertexBuffer* vertices, std::uint32_t usage);

} // namespace VYR::Devices
