/*
 * Builds vertex layouts, the buffers made from them and the lists of buffers in a render buffer. A
 * format adds up the bytes of a vertex for each stream as elements come in; a vertex buffer then
 * takes its own copy of that format and makes one storage for each stream in use. The render
 * buffer adds buffers under its lock and works out anew whether its vertex buffers go together,
 * and the search by usage asks for that result first.
 */
#include "drawables/buffers/ZxGiRenderBuffer.h"

#include <algorithm>
#include <set>
#include <utility>

namespace QOR {
namespace ZxGi {

uint32_t vertexElementTypeSize(uint32_t type) {
    switch (type) {
    case 0:
    case 4:
    case 5:
    case 6:
    case 15:
    case 20:
        return 4;
    case 1:
    case 7:
    case 11:
    case 16:
    case 21:
        return 8;
    case 2:
    case 22:
        return 12;
    case 3:
    case 23:
        return 16;
    default:
        return 0;
    }
}

const VertexElement* VertexFormat::find(uint32_t usage, uint32_t usageIndex) const {
    const auto found = std::ranges::find_if(
        m_elements, [&](const VertexElement& e) { return e.usage == usage && e.usageIndex == usageIndex; });
    return found == m_elements.end() ? nullptr : &*found;
}

// An element is added whole or not at all. The stride grows by the size of the type, not by the
// given offset: a kFloat3 and then a kBytes4 in stream 0 make 12 + 4 = 16 bytes, and the answers
// are 0 and 1.
int VertexFormat::addElement(const VertexElement& element) {
    constexpr uint32_t kMostStreams = 16;
    const uint32_t otherColor =
        element.usage == VertexElement::kColor ? +VertexElement::kColorWord : +VertexElement::kColor;
    const bool isColor = element.usage == VertexElement::kColor || element.usage == VertexElement::kColorWord;
    if (element.stream >= kMostStreams || find(element.usage, element.usageIndex) ||
        (isColor && find(otherColor, element.usageIndex)))
        return -1;
    m_elements.push_back(element);
    // Streams may come in any order. An element in stream 2 of an empty format makes strides 0, 0
    // and its size; the zeros mark streams without elements.
    if (m_strides.size() <= element.stream)
        m_strides.resize(element.stream + 1);
    m_strides[element.stream] += vertexElementTypeSize(element.type);
    return int(m_elements.size()) - 1;
}

// Counts streams that have elements, so it can be less than the number of strides: with streams 0
// and 2 it answers 2, while there are three strides.
size_t VertexFormat::streamCount() const {
    std::set<uint32_t> streams;
    for (const VertexElement& element : m_elements)
        streams.insert(element.stream);
    return streams.size();
}

VertexBufferImp::VertexBufferImp(VertexFormat format) : m_format(std::move(format)) {
    // Goes over the member, as the argument has been moved from. The null entries keep the index
    // of a storage equal to its stream number.
    for (const uint32_t stride : m_format.strides())
        m_streams.push_back(stride ? std::make_unique<BufferStorage>(stride) : nullptr);
}

VertexBuffer createVertexBuffer(const VertexFormat& format) { return std::make_shared<VertexBufferImp>(format); }

// Every type other than k16Bit gets indices of 4 bytes.
IndexBuffer createIndexBuffer(int32_t type, uint32_t count, void* data) {
    return IndexBuffer(new IndexBufferImp{type, BufferStorage(type == IndexBufferImp::k16Bit ? 2 : 4, count, data)});
}

} // namespace ZxGi

void ZxGiRenderBufferImp::copyFrom(const ZxGiParameterImpBase* other) {
    const auto& from = static_cast<const ZxGiRenderBufferImp&>(*other);
    from.lock();
    m_vertexBuffers = from.m_vertexBuffers;
    m_indexBuffers = from.m_indexBuffers;
    m_validVertices = from.m_validVertices;
    primitiveType = from.primitiveType;
    instances = from.instances;
    from.unlock();
}

// Stricter than a single format: both kinds of colour count as one usage, and only textures are
// told apart by their index. Two normals with index 0 and 1 fit in one format but fail here.
bool ZxGiRenderBufferImp::haveNothingTwice() const {
    std::set<std::pair<uint32_t, uint32_t>> seen;
    for (const ZxGi::VertexBuffer& buffer : m_vertexBuffers)
        for (const ZxGi::VertexElement& element : buffer->format().elements()) {
            const bool isTexture = element.usage == ZxGi::VertexElement::kTexture;
            const uint32_t usage =
                element.usage == ZxGi::VertexElement::kColor ? +ZxGi::VertexElement::kColorWord : element.usage;
            if (!seen.emplace(usage, isTexture ? element.usageIndex : 0).second)
                return false;
        }
    return true;
}

int ZxGiRenderBufferImp::addVertexBuffer(ZxGi::VertexBuffer buffer) {
    lock();
    const auto known = std::ranges::find(m_vertexBuffers, buffer);
    // Taken before the insertion, which can invalidate the iterator. For a new buffer the distance
    // to the end is already the place it will get.
    const int place = int(known - m_vertexBuffers.begin());
    if (known == m_vertexBuffers.end()) {
        m_vertexBuffers.push_back(std::move(buffer));
        m_validVertices = haveNothingTwice();
    }
    unlock();
    return place;
}

int ZxGiRenderBufferImp::addIndexBuffer(ZxGi::IndexBuffer buffer) {
    lock();
    const auto known = std::ranges::find(m_indexBuffers, buffer);
    const int place = int(known - m_indexBuffers.begin());
    // A second, different index buffer is still taken and gets place 1, but isValid() is false
    // from then on.
    if (known == m_indexBuffers.end())
        m_indexBuffers.push_back(std::move(buffer));
    unlock();
    return place;
}

int ZxGiRenderBufferImp::findVertexBufferWithUsage(uint32_t usage) const {
    if (!isValid())
        return -1;
    // Looks for usage index 0 only, so a buffer whose only texture element has index 1 isn't
    // found.
    for (size_t i = 0; i < m_vertexBuffers.size(); ++i)
        if (m_vertexBuffers[i]->format().find(usage))
            return int(i);
    return -1;
}

} // namespace QOR
