/*
 * Gives a mesh its storage and wraps the result up as a SimpleMesh. A builder takes its streams
 * from format bits or from the fields of a given format, then allocates vertices and indices. The
 * append calls move the write cursors without any bounds check, so the counts must cover all that
 * is written. When a buffer can't be had or mapped, the cursors point to spare memory and writing
 * goes on as usual. The finishing call then decides whether there is a mesh or null.
 */
#include "rendernodes/meshes/GsMeshBuilder.h"

#include "render/device/Caches.h"
#include "render/meshes/SimpleMesh.h"
#include "rendernodes/meshes/GsMeshDump.h"

#include <algorithm>
#include <numeric>

using namespace VYR::Devices;
using VYR::Objects::AutoPtr;

GsMeshBuilder::GsMeshBuilder(DevCacheManager& caches, uint32_t formatBits, uint32_t primitiveType)
    : m_caches(caches), m_primitiveType(primitiveType) {
    AutoPtr<AVertexFormat> format = caches.Formats()->Acquire(formatBits);
    m_streams.push_back({format, format->VertexSize()});
}

GsMeshBuilder::GsMeshBuilder(DevCacheManager& caches, AVertexFormat& format, uint32_t primitiveType)
    : m_caches(caches), m_primitiveType(primitiveType) {
    if (format.StreamCount() < 2) {
        m_streams.push_back({&format, format.VertexSize()});
        return;
    }
    uint32_t last = 0;
    for (const VertexField& field : format.Fields())
        last = std::max(last, field.Stream);
    // Indexed by stream number, so a number that no field names stays as a null format of size 0
    // and later streams keep their places.
    std::vector<AutoPtr<VertexFormat>> formats(last + 1);
    for (const VertexField& field : format.Fields()) {
        AutoPtr<VertexFormat>& own = formats[field.Stream];
        if (!own)
            own = new VertexFormat;
        own->AddField(field);
    }
    for (const AutoPtr<VertexFormat>& own : formats)
        m_streams.push_back({own, own ? own->VertexSize() : 0});
}

void GsMeshBuilder::allocateVertices(uint32_t count) {
    m_vertexBuffer = nullptr;
    m_vertexCursor = nullptr;
    m_spareVertices.clear();
    std::vector<AutoPtr<AVertexBuffer>> buffers;
    std::vector<AVertexBuffer*> list;
    for (Stream& stream : m_streams) {
        stream.buffer = -1;
        if (count == 0 || stream.vertexSize == 0)
            continue;
        AutoPtr<AVertexBuffer> buffer =
            m_caches.Buffers()->Acquire(stream.format.Get(), count, count * stream.vertexSize);
        if (!buffer)
            continue;
        // Counts just the buffers that were acquired, so after a skipped stream this differs from
        // the stream's number.
        stream.buffer = int(list.size());
        list.push_back(buffer.Get());
        buffers.push_back(std::move(buffer));
    }
    if (count == 0)
        return;
    if (!list.empty())
        m_vertexBuffer = m_caches.Buffers()->Acquire(list.data(), int(list.size()));
    const Stream& first = m_streams.front();
    // Just the first stream is written through the cursor.
    if (m_vertexBuffer && first.buffer >= 0)
        m_vertexCursor = static_cast<uint32_t*>(m_vertexBuffer->SubBuffer(first.buffer)->MapWrite());
    if (!m_vertexCursor) {
        m_spareVertices.resize(size_t(count) * first.vertexSize);
        m_vertexCursor = m_spareVertices.data();
    }
}

void GsMeshBuilder::allocateIndices(uint32_t count, bool wide) {
    m_indexBuffer = nullptr;
    m_indices = nullptr;
    m_wideIndices = nullptr;
    m_spareIndices.clear();
    m_wide = wide;
    if (count == 0)
        return;
    m_indexBuffer = m_caches.Buffers()->Acquire(count, wide ? 1 : 0, !wide);
    void* place = m_indexBuffer ? m_indexBuffer->MapWrite() : nullptr;
    if (!place) {
        // One 32-bit word per index, which is more than enough when they are written as 16 bits.
        m_spareIndices.resize(count);
        place = m_spareIndices.data();
    }
    if (wide)
        m_wideIndices = static_cast<uint32_t*>(place);
    else
        m_indices = static_cast<uint16_t*>(place);
}

void GsMeshBuilder::appendSequence(uint32_t count) {
    if (m_wide) {
        std::iota(m_wideIndices, m_wideIndices + count, 0u);
        m_wideIndices += count;
    } else {
        std::iota(m_indices, m_indices + count, uint16_t(0));
        m_indices += count;
    }
}

AutoPtr<SimpleMesh> GsMeshBuilder::finish(bool fillMissingData) {
    // Filled spare memory without a buffer means that indices were wanted and are lost. A mesh
    // that never asked for any has no spare ones and passes.
    if (!m_vertexBuffer || (!m_spareIndices.empty() && !m_indexBuffer))
        return nullptr;
    if (GsMeshDump::level == GsMeshDump::kBuffers) {
        GsMeshDump::dumpVertexBuffers(*this);
        GsMeshDump::dumpIndexBuffer(*this);
    }
    AutoPtr<SimpleMesh> mesh =
        new SimpleMesh(m_primitiveType, m_vertexBuffer.Get(), m_indexBuffer.Get(), hasBox() ? m_box : nullptr);
    if (fillMissingData)
        mesh->ComputeMissingVertexData(m_streams.front().format.Get(), 0);
    return mesh;
}
