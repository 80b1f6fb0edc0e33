/*
 * Opens a render buffer for reading: copies its list of vertex buffers and its first index buffer,
 * locks their storages, checks that the formats fit the data and finds the positions. When a step
 * fails, no positions are set. The locks last until unlockAll or the destructor, and pointers into
 * the data hold only that long. Locked storages stand in the order of buffers and streams with the
 * indices last, which readFormats and channel rely on.
 */
#include "drawables/buffers/GsRenderBufferReader.h"

#include <algorithm>

using namespace QOR::ZxGi;

GsRenderBufferReader::GsRenderBufferReader(const QOR::ZxGiRenderBufferImp& buffer) {
    buffer.lock();
    const bool isValid = buffer.isValid();
    m_buffers = buffer.vertexBuffers();
    if (!buffer.indexBuffers().empty())
        m_indexBuffer = buffer.indexBuffers().front();
    // Released before lockAll, which may wait for a writer.
    buffer.unlock();
    if (!isValid || !lockAll())
        return;
    if (!readFormats())
        m_positions = {};
}

GsRenderBufferReader::~GsRenderBufferReader() { unlockAll(); }

void GsRenderBufferReader::unlockAll() {
    for (const Locked& locked : m_locked)
        locked.storage->unlock();
    m_locked.clear();
}

bool GsRenderBufferReader::lockAll() {
    std::vector<BufferStorage*> storages;
    for (const VertexBuffer& buffer : m_buffers)
        for (uint32_t s = 0; s < buffer->format().strides().size(); ++s)
            if (BufferStorage* stream = buffer->stream(s))
                storages.push_back(stream);
    if (m_indexBuffer)
        storages.push_back(&m_indexBuffer->storage);
    // Takes all or none. The index moves on only when a lock is taken.
    for (size_t i = 0; i < storages.size();) {
        const void* data = nullptr;
        switch (storages[i]->tryLockForRead(data)) {
        case ReadWriteLock::Answer::kTaken:
            m_locked.push_back({storages[i++], data});
            break;
        case ReadWriteLock::Answer::kRefused:
            unlockAll();
            return false;
        case ReadWriteLock::Answer::kBusy:
            // Who writes here may want what is locked already, so everything is free while this one waits.
            unlockAll();
            // Taken only to wait until the writer is done. The round then starts from the first
            // storage, as none is held any more.
            if (storages[i]->lockForRead())
                storages[i]->unlock();
            i = 0;
        }
    }
    // False without storages, so readFormats can count on a first entry.
    return !storages.empty();
}

bool GsRenderBufferReader::readFormats() {
    for (const Locked& locked : m_locked)
        m_version = m_version * 31 + locked.storage->version();
    m_vertexCount = m_locked.front().storage->count();
    size_t place = 0;
    for (const VertexBuffer& buffer : m_buffers) {
        const std::vector<uint32_t>& strides = buffer->format().strides();
        for (uint32_t s = 0; s < strides.size(); ++s) {
            // Missing streams were not locked, so they must not advance place either.
            if (!buffer->stream(s))
                continue;
            const BufferStorage& stream = *m_locked[place++].storage;
            if (stream.count() != m_vertexCount || stream.elementSize() != strides[s])
                return false;
        }
        for (const VertexElement& element : buffer->format().elements()) {
            const size_t size = vertexElementTypeSize(element.type);
            // An element has to end within its stride: 12 bytes at offset 12 need 24 and fail with
            // a stride of 20.
            if (size == 0 || element.offset + size > strides[element.stream])
                return false;
        }
    }
    if (m_indexBuffer) {
        m_hasIndices = true;
        m_indexCount = m_indexBuffer->storage.count();
        const void* indices = m_locked.back().data;
        if (m_indexBuffer->is16Bit())
            m_shortIndices = static_cast<const uint16_t*>(indices);
        else
            m_indices = static_cast<const uint32_t*>(indices);
    }
    if (m_vertexCount == 0 || drawnCount() == 0)
        return false;
    m_positions = channel(VertexElement::kPosition, VertexElement::kFloat3);
    for (const VertexBuffer& buffer : m_buffers)
        if (const VertexElement* element = buffer->format().find(VertexElement::kPosition); element && m_positions)
            m_positionStream = m_positions.first - element->offset;
    return true;
}

GsRenderBufferReader::Channel GsRenderBufferReader::channel(uint32_t usage) const {
    size_t place = 0;
    for (const VertexBuffer& buffer : m_buffers) {
        const VertexElement* element = buffer->format().find(usage);
        const std::vector<uint32_t>& strides = buffer->format().strides();
        for (uint32_t s = 0; s < strides.size(); ++s) {
            // Streams before the wanted one are counted too, to keep place in step with the locked
            // storages. A usage that isn't found, or whose stream is missing, gives an empty
            // channel.
            if (!buffer->stream(s))
                continue;
            const Locked& stream = m_locked[place++];
            if (element && element->stream == s)
                return {static_cast<const std::byte*>(stream.data) + element->offset, strides[s], element->type};
        }
    }
    return {};
}

bool GsRenderBufferReader::indicesFit() const {
    // With 100 vertices the highest index allowed is 99. Without indices the answer is true. The
    // constructor doesn't make this check, and it runs through all indices on each call.
    const auto fits = [&](uint32_t index) { return index < m_vertexCount; };
    if (m_shortIndices)
        return std::all_of(m_shortIndices, m_shortIndices + m_indexCount, fits);
    return !m_indices || std::all_of(m_indices, m_indices + m_indexCount, fits);
}
