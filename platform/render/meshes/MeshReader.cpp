#include "render/meshes/MeshReader.h"

#include <cstring>

namespace VYR::Devices {

MeshReader::MeshReader(AVertexBuffer* vertices, AIndexBuffer* indices) : mIndices(indices) {
    for (int i = 0; vertices && i < vertices->SubBufferCount(); ++i) {
        AVertexBuffer* stream = vertices->SubBuffer(i);
        const AVertexFormat* format = stream->VertexFormat();
        const VertexField* field = format ? format->Field(0) : nullptr;
        if (!field || field->Type != 2)
            continue;
        mWords = static_cast<const std::uint32_t*>(stream->MapRead());
        mStride = format->VertexSize();
        mOffset = field->Offset;
        mVertexCount = stream->VertexCount();
        break;
    }
    if (indices && !indices->MapRead())
        mWords = nullptr;
    mElementCount = indices ? indices->IndexCount() : mVertexCount;
}

float3 MeshReader::Position(std::uint32_t vertex) const {
    float xyz[3];
    std::memcpy(xyz, mWords + std::size_t(vertex) * mStride + mOffset, sizeof xyz);
    return {xyz[0], xyz[1], xyz[2]};
}

} // namespace VYR::Devices
