#pragma once

#include "drawables/buffers/BufferStorage.h"
#include "host/ZxGiParameter.h"

#include <memory>
#include <vector>

namespace QOR {
namespace ZxGi {

/// What a host says about the vertices that it hands over.
struct VertexElement {
    enum Usage : uint32_t { kPosition = 0, kNormal = 3, kTexture = 5, kMarker = 9, kColorWord = 10, kColor = 11 };
    enum Type : uint32_t { kFloat = 0, kFloat2 = 1, kFloat3 = 2, kFloat4 = 3, kBytes4 = 4 };

    uint32_t type;
    uint32_t usage;
    uint32_t offset; ///< in bytes, from the start of the vertex in its stream
    uint32_t stream = 0;
    uint32_t usageIndex = 0;
    bool operator==(const VertexElement&) const = default;
};

/// In bytes; 0 for a type that doesn't exist.
uint32_t vertexElementTypeSize(uint32_t type);

/// The layout of vertices in one or more streams.
class VertexFormat {
public:
    /// Answers its place, or -1: a usage can be there once, and a vertex has colours of one kind.
    int addElement(const VertexElement& element);
    const VertexElement* find(uint32_t usage, uint32_t usageIndex = 0) const;
    const std::vector<VertexElement>& elements() const noexcept { return m_elements; }
    /// Bytes of a vertex in each stream.
    const std::vector<uint32_t>& strides() const noexcept { return m_strides; }
    size_t streamCount() const;
    bool equals(const VertexFormat& other) const {
        return m_elements == other.m_elements && m_strides == other.m_strides;
    }

private:
    std::vector<VertexElement> m_elements;
    std::vector<uint32_t> m_strides;
};

struct IndexBufferImp {
    enum Type : int32_t { k16Bit = 2, k32Bit = 4 };

    const int32_t type;
    BufferStorage storage;
    bool is16Bit() const noexcept { return type == k16Bit; }
};

class VertexBufferImp {
public:
    explicit VertexBufferImp(VertexFormat format);
    const VertexFormat& format() const noexcept { return m_format; }
    /// Null for a stream that no element uses.
    BufferStorage* stream(uint32_t index) const { return index < m_streams.size() ? m_streams[index].get() : nullptr; }

private:
    const VertexFormat m_format;
    std::vector<std::unique_ptr<BufferStorage>> m_streams;
};

using VertexBuffer = std::shared_ptr<VertexBufferImp>;
using IndexBuffer = std::shared_ptr<IndexBufferImp>;

VertexBuffer createVertexBuffer(const VertexFormat& format);
/// With data the buffer uses the caller's array where it is, else zeros of its own.
IndexBuffer createIndexBuffer(int32_t type, uint32_t count, void* data = nullptr);

} // namespace ZxGi

/// What copies of a render buffer share. Its lists change under its lock.
class ZxGiRenderBufferImp : public ZxLockable<ZxGiParameterImpBase, ZxCriticalSection> {
public:
    std::unique_ptr<ZxGiParameterImpBase> clone() const override { return std::make_unique<ZxGiRenderBufferImp>(); }
    /// The buffers themselves are shared.
    void copyFrom(const ZxGiParameterImpBase* other) override;

    /// Answers its place. It is enabled.
    int addVertexBuffer(ZxGi::VertexBuffer buffer);
    int addIndexBuffer(ZxGi::IndexBuffer buffer);
    /// The first with such an element; -1 without any, or when the buffers don't go together.
    int findVertexBufferWithUsage(uint32_t usage) const;

    const std::vector<ZxGi::VertexBuffer>& vertexBuffers() const noexcept { return m_vertexBuffers; }
    /// Only a single one goes together with vertices.
    const std::vector<ZxGi::IndexBuffer>& indexBuffers() const noexcept { return m_indexBuffers; }
    bool isValid() const noexcept { return m_validVertices && m_indexBuffers.size() <= 1; }

    uint32_t primitiveType = 0; ///< EPrimitiveType
    uint32_t instances = 0;

private:
    bool haveNothingTwice() const;

    std::vector<ZxGi::VertexBuffer> m_vertexBuffers;
    std::vector<ZxGi::IndexBuffer> m_indexBuffers;
    bool m_validVertices = true;
};

/// Geometry as a graphics card takes it, made by a host. Copies share it until one of them is written.
class ZxGiRenderBuffer : public ZxGiParameter {
    ZXRX_CLASS(ZxGiRenderBuffer)
    ZxGiRenderBuffer() : ZxGiParameter(std::make_shared<ZxGiRenderBufferImp>()) {}

    const ZxGiRenderBufferImp& contents() const { return static_cast<const ZxGiRenderBufferImp&>(*imp()); }
    ZxGiRenderBufferImp& contentsForWrite() { return static_cast<ZxGiRenderBufferImp&>(*impForWrite()); }
};

} // namespace QOR
