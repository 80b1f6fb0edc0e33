/*
 * Answers questions about the host's vertex buffers: which marker a point, line or triangle has,
 * what space the whole takes up, and whether it can be drawn or joined with another.
 * GsRenderBufferReader does the reading; its vertexAt() turns a place in drawing order into a
 * vertex, so buffers with and without indices go the same way. Merging takes two steps:
 * canMergeRenderBuffers() compares a pair, and mergeRenderBuffers() then relies on equal formats
 * and a single stream without testing for them again. The bounds are kept between calls and
 * measured anew when the reader's version changes.
 */
#include "drawables/primitives/GsRenderBuffer.h"

#include "drawables/buffers/GsRenderBufferReader.h"
#include "render/device/GeometryCodes.h"
#include "render/meshes/SimpleMesh.h"
#include "scene/GsVisitor.h"

#include <algorithm>
#include <array>
#include <map>

using namespace QOR::ZxGi;

// The fraction selects the cache for few large resources. Inserting purges it once nine are held,
// and a purge that frees two or fewer (10 * 0.2) empties it altogether.
GsRenderBuffer::GsRenderBuffer(const QOR::ZxGiRenderBuffer& buffer, uint32_t drawFlags)
    : GsGeometry(drawFlags), m_buffer(buffer), m_meshes(0.2f) {}
GsRenderBuffer::~GsRenderBuffer() = default;

void GsRenderBuffer::accept(GsVisitor& visitor) { visitor.visitRenderBuffer(*this); }

namespace {

/// The markers of the vertices; none where they aren't what they should be.
GsRenderBufferReader::Channel markersIn(const GsRenderBufferReader& reader) {
    const GsRenderBufferReader::Channel markers =
        reader ? reader.channel(VertexElement::kMarker) : GsRenderBufferReader::Channel();
    // Callers read the channel as int64_t, so an element of another size counts as no markers at
    // all.
    return vertexElementTypeSize(markers.type) == sizeof(int64_t) ? markers : GsRenderBufferReader::Channel();
}

/// How many vertices lie between the first one of a point, line or triangle and that of the next.
uint32_t verticesApart(uint32_t type) {
    // In strips a new line or triangle begins at every vertex, so they advance by one, as points
    // do.
    return type == VYR::Objects::kLineList ? 2 : type == VYR::Objects::kTriangleList ? 3 : 1;
}

} // namespace

// Without a usable marker channel the marker of the whole applies; an index outside the buffer
// gives 0. Otherwise the index becomes a place in drawing order: triangle 4 of a triangle list
// starts at place 12, and the vertex drawn there has the marker.
int64_t GsRenderBuffer::gsMarker(int32_t index) const {
    if (hasSingleMarker())
        return selectionMarker;
    const GsRenderBufferReader reader(contents());
    const GsRenderBufferReader::Channel markers = markersIn(reader);
    if (!markers)
        return selectionMarker;
    // Multiplied in 64 bits, so a large index can't wrap round to a valid place. A negative one is
    // held at 0 here and turned away by the next test.
    const uint64_t place = uint64_t(std::max(index, 0)) * verticesApart(contents().primitiveType);
    if (index < 0 || place >= reader.drawnCount())
        return 0;
    const uint32_t vertex = reader.vertexAt(uint32_t(place));
    return vertex < reader.vertexCount() ? markers.at<int64_t>(vertex) : 0;
}

// Appends the index of each point, line or triangle whose first vertex has a wanted marker; what
// is in the list already stays. The indices are the ones that gsMarker() takes.
bool GsRenderBuffer::segmentsForMarkers(const GsMarkerList& wanted, std::vector<int32_t>& indices) const {
    const GsRenderBufferReader reader(contents());
    const GsRenderBufferReader::Channel markers = markersIn(reader);
    if (!markers)
        return segmentsForMarkerArray(nullptr, 0, selectionMarker, wanted, indices);
    const uint32_t type = contents().primitiveType, step = verticesApart(type);
    // How many vertices a strip needs after the first one of a line or triangle. Lists get the
    // same from their step.
    const uint32_t runningOn = type == VYR::Objects::kLineStrip ? 1 : type == VYR::Objects::kTriangleStrip ? 2 : 0;
    // Only complete primitives count. A triangle list of 7 drawn vertices gives places 0 and 3, as
    // 6 + 2 is past the end; a triangle strip of 5 gives places 0, 1 and 2.
    for (uint32_t place = 0; place + std::max(step - 1, runningOn) < reader.drawnCount(); place += step)
        if (const uint32_t vertex = reader.vertexAt(place);
            vertex < reader.vertexCount() && std::ranges::find(wanted, markers.at<int64_t>(vertex)) != wanted.end())
            indices.push_back(int32_t(place / step));
    return true;
}

// Asks only whether there is a marker element, not what size it has. With one of an unusable size
// this is false, yet gsMarker() still answers with the marker of the whole.
bool GsRenderBuffer::hasSingleMarker() const {
    return contents().findVertexBufferWithUsage(VertexElement::kMarker) < 0;
}

// Colours given through setVertexColors() don't count here, only those in the host's buffers.
bool GsRenderBuffer::hasOwnColors() const {
    return contents().findVertexBufferWithUsage(VertexElement::kColorWord) >= 0 ||
           contents().findVertexBufferWithUsage(VertexElement::kColor) >= 0;
}

void GsRenderBuffer::computeBounds(GsBounds& bounds) const {
    const GsRenderBufferReader reader(contents());
    // When the buffer can't be read, the bounds measured last are returned unchanged.
    if (reader && reader.version() != m_boundsVersion) {
        m_boundsVersion = reader.version();
        m_bounds.clear();
        // Goes by what is drawn, so vertices that no index names don't enlarge the bounds.
        for (uint32_t i = 0; i < reader.drawnCount(); ++i)
            if (const uint32_t vertex = reader.vertexAt(i); vertex < reader.vertexCount()) {
                const auto p = reader.positions().at<std::array<float, 3>>(vertex);
                m_bounds.add(p[0], p[1], p[2]);
            }
    }
    bounds = m_bounds;
}

bool isSoundRenderBuffer(const QOR::ZxGiRenderBufferImp& buffer) {
    const GsRenderBufferReader reader(buffer);
    return reader && reader.indicesFit() && buffer.primitiveType >= VYR::Objects::kPointList &&
           buffer.primitiveType <= VYR::Objects::kTriangleStrip;
}

// The answer depends on the order: only the vertices of the second buffer are limited in number,
// so a large first one can still take in small ones.
bool canMergeRenderBuffers(const GsRenderBuffer& first, const GsRenderBuffer& next) {
    constexpr uint32_t kMostVertices = 20000;
    const auto isPlain = [](const GsRenderBuffer& buffer) {
        const QOR::ZxGiRenderBufferImp& contents = buffer.contents();
        // Merging copies one stream of one buffer. Colours, textures or further streams would be
        // lost on the way.
        return buffer.vertexColors().empty() && contents.indexBuffers().empty() &&
               contents.vertexBuffers().size() == 1 && contents.vertexBuffers().front()->format().streamCount() == 1 &&
               contents.findVertexBufferWithUsage(VertexElement::kTexture) < 0;
    };
    const uint32_t type = first.contents().primitiveType;
    // Strips would run on into each other.
    if (!isPlain(first) || !isPlain(next) || type != next.contents().primitiveType ||
        type == VYR::Objects::kLineStrip || type == VYR::Objects::kTriangleStrip ||
        first.contents().instances != next.contents().instances || first.selectionMarker != next.selectionMarker)
        return false;
    const VertexBufferImp& a = *first.contents().vertexBuffers().front();
    const VertexBufferImp& b = *next.contents().vertexBuffers().front();
    return a.format().equals(b.format()) &&
           b.stream(b.format().find(VertexElement::kPosition)->stream)->count() <= kMostVertices;
}

// Expects at least one buffer, and that they passed canMergeRenderBuffers(). Buffers that can't be
// read are left out; when none remains, the result has a primitive type and instances but no
// vertices.
GsPtr<GsRenderBuffer> mergeRenderBuffers(const std::vector<GsPtr<GsRenderBuffer>>& buffers) {
    struct Member {
        std::unique_ptr<GsRenderBufferReader> reader;
        const VertexBufferImp* vertices;
    };
    std::vector<Member> members;
    std::map<const VertexBufferImp*, uint32_t> offsets; // a buffer that several share is there once
    uint32_t vertexCount = 0;
    uint32_t indexCount = 0;
    bool isIndexed = false;
    for (const GsPtr<GsRenderBuffer>& buffer : buffers) {
        auto reader = std::make_unique<GsRenderBufferReader>(buffer->contents());
        if (!*reader || !reader->indicesFit())
            continue;
        const VertexBufferImp* vertices = buffer->contents().vertexBuffers().front().get();
        // The offset is the vertex count before this buffer is added. For A with 100 vertices, B
        // with 50 and A again, A starts at 0 and B at 100; the total is 150, and the second A
        // makes indices necessary.
        if (offsets.emplace(vertices, vertexCount).second)
            vertexCount += reader->vertexCount();
        else
            isIndexed = true; // all are drawn, however often their vertices are there
        isIndexed = isIndexed || reader->isIndexed();
        indexCount += reader->drawnCount();
        members.push_back({std::move(reader), vertices});
    }
    const GsRenderBuffer& first = *buffers.front();
    QOR::ZxGiRenderBuffer merged;
    QOR::ZxGiRenderBufferImp& contents = merged.contentsForWrite();
    contents.primitiveType = first.contents().primitiveType;
    contents.instances = first.contents().instances;
    if (!members.empty()) {
        const VertexFormat& format = members.front().vertices->format();
        const uint32_t stream = format.find(VertexElement::kPosition)->stream;
        const size_t stride = format.strides()[stream];
        const VertexBuffer vertices = createVertexBuffer(format);
        BufferStorage& storage = *vertices->stream(stream);
        // The width is given in units of four bytes: a stride of 24 is passed as 6.
        storage.resize(vertexCount, uint32_t(stride / 4));
        auto* place = static_cast<std::byte*>(storage.lockForWrite());
        // A shared buffer is copied once for each member that uses it, to the same place with the
        // same bytes.
        for (const Member& member : members)
            std::memcpy(place + offsets[member.vertices] * stride, member.reader->streamOfPositions(),
                        member.reader->vertexCount() * stride);
        storage.unlock();
        contents.addVertexBuffer(vertices);
        if (isIndexed) {
            // Always 32 bits wide, since the vertices of several members together can go past
            // 65535.
            const IndexBuffer indices = createIndexBuffer(IndexBufferImp::k32Bit, indexCount);
            auto* index = static_cast<uint32_t*>(indices->storage.lockForWrite());
            // Indices are moved by the start of their member's vertices: with an offset of 100,
            // vertex 7 becomes 107. The order of the members stays the order of drawing.
            for (const Member& member : members)
                for (uint32_t i = 0; i < member.reader->drawnCount(); ++i)
                    *index++ = offsets[member.vertices] + member.reader->vertexAt(i);
            indices->storage.unlock();
            contents.addIndexBuffer(indices);
        }
    }
    GsPtr<GsRenderBuffer> result(new GsRenderBuffer(merged, first.drawFlags));
    result->primitiveFlags = first.primitiveFlags;
    result->selectionMarker = first.selectionMarker;
    result->selectionFlags = first.selectionFlags;
    result->selectionWordB = first.selectionWordB;
    result->selectionWordC = first.selectionWordC;
    return result;
}
