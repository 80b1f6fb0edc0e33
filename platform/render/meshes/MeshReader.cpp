/*
 * Gives positions and indices either from mapped buffers or from sources that make them on demand.
 * The constructor picks the first stream with a position of three floats and notes how it can be
 * read; reading a range then fills own arrays from the sources. Callers go on using the numbers of
 * the whole mesh, which are shifted by the first vertex and element held.
 */
#include "render/meshes/MeshReader.h"

namespace VYR::Devices {

MeshReader::MeshReader(AVertexBuffer* vertices, AIndexBuffer* indices, bool everything) : mIndices(indices) {
    for (int i = 0; vertices && i < vertices->SubBufferCount(); ++i) {
        AVertexBuffer* stream = vertices->SubBuffer(i);
        const AVertexFormat* format = stream->VertexFormat();
        const VertexField* field = format ? format->Field(0) : nullptr;
        if (!field || field->Type != 2)
            continue;
        mPoints = stream->mRefuseMap || vertices->mRefuseMap ? nullptr : stream->Source();
        if (!mPoints)
            mWords = static_cast<const std::uint32_t*>(stream->MapRead());
        mStride = format->VertexSize();
        mOffset = field->Offset;
        mVertexCount = stream->VertexCount();
        break;
    }
    mPrimitives = indices && !indices->mRefuseMap ? indices->Source() : nullptr;
    // Without its indices a mesh would be read in the wrong order, so the reader then counts as
    // having nothing to read.
    if (indices && !mPrimitives && !indices->MapRead())
        mWords = nullptr, mPoints = nullptr;
    mElementCount = indices ? indices->IndexCount() : mVertexCount;
    if (everything)
        Read(0, mElementCount);
}

void MeshReader::Read(std::uint32_t from, std::uint32_t to) {
    const std::uint32_t corners = mPrimitives ? mPrimitives->Corners() : 1, all = mElementCount / corners;
    to = std::min(to, all);
    const std::uint32_t count = to - std::min(from, to);
    std::uint32_t first = 0, end = mVertexCount;
    if (mPoints && !mIndices) {
        first = std::min(from, to);
        end = to;
    }
    if (mPrimitives) {
        mFirstElement = from * corners;
        mOwnIndices.resize(std::size_t(count) * corners);
        mPrimitives->Primitives(from, count, mOwnIndices.data());
        // Only the vertices between the lowest and highest index of the range are made: indices 7,
        // 9 and 12 need 6 of them, from 7 up to 13. When no index is valid, both limits end at 0
        // and nothing is made.
        if (count < all) {
            first = mVertexCount;
            end = 0;
            for (const std::uint32_t point : mOwnIndices)
                if (point < mVertexCount) { // others aren't shown
                    first = std::min(first, point);
                    end = std::max(end, point + 1);
                }
            first = std::min(first, end);
        }
    }
    // Mapped indices may name any vertex, so the points were made as a whole the first time, and
    // later ranges need no more.
    if (!mPoints || (mWords && mIndices && !mPrimitives))
        return;
    mFirstVertex = first;
    mOwnWords.resize(std::size_t(end - first) * mStride);
    mPoints->Points(first, end - first, reinterpret_cast<float*>(mOwnWords.data()));
    mWords = mOwnWords.data();
}

std::vector<float4> ReadVertexField(AVertexBuffer* vertices, std::uint32_t usage) {
    for (int i = 0; vertices && i < vertices->SubBufferCount(); ++i) {
        AVertexBuffer* stream = vertices->SubBuffer(i);
        const AVertexFormat* format = stream->VertexFormat();
        const VertexField* field = format ? format->Field(usage) : nullptr;
        const auto* words = field ? static_cast<const std::uint32_t*>(stream->MapRead()) : nullptr;
        if (!words || field->Type > 4)
            continue;
        // Fields with fewer than four floats leave the rest at these values. A packed colour
        // 0xFF336699 becomes 0.2, 0.4, 0.6, 1.
        std::vector<float4> values(stream->VertexCount(), float4(0, 0, 0, 1));
        for (std::size_t v = 0; v < values.size(); ++v) {
            const std::uint32_t* from = words + v * format->VertexSize() + field->Offset;
            if (field->Type == 4)
                values[v] =
                    float4(float(*from >> 16 & 255), float(*from >> 8 & 255), float(*from & 255), float(*from >> 24)) *
                    (1 / 255.0f);
            else
                std::memcpy(&values[v], from, (field->Type + 1) * sizeof(float));
        }
        return values;
    }
    return {};
}

} // namespace VYR::Devices
