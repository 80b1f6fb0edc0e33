#pragma once

#include "drawables/buffers/ZxGiRenderBuffer.h"

#include <cstring>

/// The one way to read what a host put into a render buffer: holds the read locks of its streams and lets nobody see
/// more than is there. False when there is nothing to read: no positions, streams of different length, vertices that
/// don't hold what their format says, or a stream that this thread is writing. Any thread; waits for other writers.
class GsRenderBufferReader {
public:
    /// One element of all vertices.
    struct Channel {
        const std::byte* first = nullptr;
        size_t stride = 0;
        uint32_t type = 0;

        explicit operator bool() const noexcept { return first; }
        template <typename T>
        T at(uint32_t vertex) const {
            T value;
            std::memcpy(&value, first + vertex * stride, sizeof value);
            return value;
        }
    };

    explicit GsRenderBufferReader(const QOR::ZxGiRenderBufferImp& buffer);
    ~GsRenderBufferReader();
    GsRenderBufferReader(const GsRenderBufferReader&) = delete;

    explicit operator bool() const noexcept { return m_positions.first; }
    uint32_t vertexCount() const noexcept { return m_vertexCount; }
    const Channel& positions() const noexcept { return m_positions; }
    /// The vertices that the positions are part of.
    const void* streamOfPositions() const noexcept { return m_positionStream; }
    /// Empty without such an element; for one of another type than the given one, too.
    Channel channel(uint32_t usage, uint32_t type) const {
        const Channel found = channel(usage);
        return found.type == type ? found : Channel();
    }
    Channel channel(uint32_t usage) const;
    bool isIndexed() const noexcept { return m_hasIndices; }
    uint32_t indexCount() const noexcept { return m_indexCount; }
    /// The vertex that is drawn at a place. Only below the vertex count when the indices fit.
    uint32_t vertexAt(uint32_t place) const {
        if (!m_hasIndices)
            return place;
        return m_shortIndices ? m_shortIndices[place] : m_indices[place];
    }
    /// How many vertices are drawn, one behind the other.
    uint32_t drawnCount() const noexcept { return m_hasIndices ? m_indexCount : m_vertexCount; }
    bool indicesFit() const;
    /// Changes with what the positions and indices are made of.
    uint64_t version() const noexcept { return m_version; }

private:
    bool lockAll();
    void unlockAll();
    bool readFormats();

    std::vector<QOR::ZxGi::VertexBuffer> m_buffers;
    QOR::ZxGi::IndexBuffer m_indexBuffer;
    struct Locked {
        QOR::ZxGi::BufferStorage* storage;
        const void* data;
    };
    std::vector<Locked> m_locked; ///< the streams of all buffers in order, then the indices
    Channel m_positions;
    const void* m_positionStream = nullptr;
    uint32_t m_vertexCount = 0, m_indexCount = 0;
    bool m_hasIndices = false;
    const uint16_t* m_shortIndices = nullptr;
    const uint32_t* m_indices = nullptr;
    uint64_t m_version = 0;
};
