#pragma once

#include "render/Forward.h"

#include "render/device/DeviceBuffers.h"
#include "render/objects/AutoPtr.h"

#include <cstdint>
#include <vector>

struct GsEdgeMeshDescriptor;
struct GsFaceMeshDescriptor;
struct GsStripMeshDescriptor;

/// One mesh while it is being made: vertex format, buffers sized in one go, a write cursor for vertices and indices,
/// and the bounding box of what was written. Lives on the stack of the thread that builds render nodes, for one mesh.
class GsMeshBuilder {
public:
    /// One stream in the format of the EVertexFormat bits.
    GsMeshBuilder(VYR::Devices::DevCacheManager& caches, uint32_t formatBits, uint32_t primitiveType);
    /// One stream for each stream that the format's fields name.
    GsMeshBuilder(VYR::Devices::DevCacheManager& caches, VYR::Devices::AVertexFormat& format, uint32_t primitiveType);
    GsMeshBuilder(const GsMeshBuilder&) = delete;
    GsMeshBuilder& operator=(const GsMeshBuilder&) = delete;

    void allocateVertices(uint32_t count);
    void allocateIndices(uint32_t count, bool wide);

    void buildEdgeLines(GsEdgeMeshDescriptor& descriptor);
    void buildFaceTriangles(GsFaceMeshDescriptor& descriptor);
    void buildStripTriangles(GsStripMeshDescriptor& descriptor);

    void appendPosition(float x, float y, float z) {
        float* place = reinterpret_cast<float*>(m_vertexCursor);
        m_vertexCursor += 3;
        place[0] = x;
        place[1] = y;
        place[2] = z;
        for (int c = 0; c < 3; ++c) {
            // Strict comparisons: a NaN never changes the box.
            if (m_box[c] > place[c])
                m_box[c] = place[c];
            if (place[c] > m_box[c + 3])
                m_box[c + 3] = place[c];
        }
    }
    void appendWord(uint32_t word) { *m_vertexCursor++ = word; }
    void appendFloat(float value) { *reinterpret_cast<float*>(m_vertexCursor++) = value; }
    void appendIndex(uint32_t index) {
        if (m_wide)
            *m_wideIndices++ = index;
        else
            *m_indices++ = uint16_t(index);
    }
    /// 0, 1, ..., count - 1.
    void appendSequence(uint32_t count);

    /// The mesh with one reference for the caller's AutoPtr; without vertices it has no model box.
    VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> finish(bool fillMissingData);

    struct Stream {
        VYR::Objects::AutoPtr<VYR::Devices::AVertexFormat> format;
        uint32_t vertexSize = 0; ///< in 32-bit words; 0 when no field uses the stream
        int buffer = -1;         ///< its place in the combined vertex buffer, or -1
    };
    const std::vector<Stream>& streams() const { return m_streams; }
    VYR::Devices::AVertexBuffer* vertexBuffer() const { return m_vertexBuffer.Get(); }
    VYR::Devices::AIndexBuffer* indexBuffer() const { return m_indexBuffer.Get(); }
    uint32_t primitiveType() const { return m_primitiveType; }
    bool hasBox() const { return !(m_box[0] > 1e30f && m_box[3] < -1e30f); }
    /// Minimum, maximum.
    const float* box() const { return m_box; }

private:
    VYR::Devices::DevCacheManager& m_caches;
    uint32_t m_primitiveType;
    std::vector<Stream> m_streams;
    VYR::Objects::AutoPtr<VYR::Devices::AVertexBuffer> m_vertexBuffer;
    VYR::Objects::AutoPtr<VYR::Devices::AIndexBuffer> m_indexBuffer;
    /// Vertices and indices are written in place, into the buffers' own storage; into these when there is no buffer.
    std::vector<uint32_t> m_spareVertices, m_spareIndices;
    uint32_t* m_vertexCursor = nullptr;
    uint16_t* m_indices = nullptr;
    uint32_t* m_wideIndices = nullptr;
    bool m_wide = false;
    float m_box[6] = {2e30f, 2e30f, 2e30f, -2e30f, -2e30f, -2e30f};
};
