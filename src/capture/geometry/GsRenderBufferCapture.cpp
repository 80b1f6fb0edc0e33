/*
 * Records the host's vertex buffers and point clouds as drawables. A raw description is checked,
 * copied into a buffer object and passed on to the path that ready-made buffers take; there the
 * contents are checked as a whole, and face data, if given, becomes colours of the vertices. The
 * results are false whether or not something was recorded, so callers can't tell from them.
 */
#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/shells/ColorSourceResolver.h"
#include "drawables/buffers/GsRenderBufferReader.h"
#include "drawables/primitives/GsPointCloud.h"
#include "drawables/primitives/GsRenderBuffer.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiRenderBufferDescription.h"
#include "render/device/GeometryCodes.h"

#include <cstring>

using namespace QOR::ZxGi;

namespace {

constexpr uint32_t kWithColor = 0x1, kWithNormal = 0x2; // layout of a description

VertexFormat formatOf(uint32_t layout) {
    VertexFormat format;
    format.addElement({VertexElement::kFloat3, VertexElement::kPosition, 0});
    if (layout & kWithNormal)
        format.addElement({VertexElement::kFloat3, VertexElement::kNormal, 12});
    // The colour starts where the stride so far ends: at byte 12 after a position alone, at byte
    // 24 after a normal as well.
    if (layout & kWithColor)
        format.addElement({VertexElement::kBytes4, VertexElement::kColorWord, format.strides()[0]});
    return format;
}

uint32_t primitiveTypeOf(uint32_t kind) {
    constexpr uint32_t types[] = {0, VYR::Objects::kPointList, VYR::Objects::kLineList, VYR::Objects::kTriangleList};
    // Kinds 1 to 3 are points, lines and triangles; anything else gives 0.
    return kind < std::size(types) ? types[kind] : 0;
}

/// Colours each vertex by the faces that it is part of, with one entry of the host for each drawn vertex.
void setVertexColors(GsRenderBuffer& buffer, GsViewState& view, const GsRenderBufferReader& reader,
                     const ZxGiFaceData& data) {
    const ColorSourceResolver resolver(&view, data.colors(), data.trueColors());
    const uint8_t* const flags = data.visibility();
    if (!resolver.hasColors())
        return;
    std::vector<uint32_t> colors(reader.vertexCount());
    std::vector<GsColorValue> kinds(colors.size(), GsColorValue::trueColor(0, 0, 0, 0));
    // Entries go by drawn vertex, colours by vertex of the buffer, so the last entry wins: with
    // indices 0, 1, 2, 2, 1, 3, entry 3 replaces the colour that entry 2 gave vertex 2.
    for (uint32_t i = 0; i < reader.drawnCount(); ++i) {
        // A single entry with flag 2 leaves the whole buffer without vertex colours, as nothing
        // has been handed to it yet.
        if (flags && flags[i] == 2)
            return;
        const bool hasOwn = !flags || flags[i] == 1;
        const uint32_t vertex = reader.vertexAt(i);
        colors[vertex] = hasOwn ? resolver.resolveSourceColor(i).word() : 0;
        kinds[vertex] = hasOwn ? resolver.colorKind(i) : GsColorValue::trueColor(0, 0, 0, 0);
    }
    ColorSourceResolver::keepFollowing(kinds);
    buffer.setVertexColors(std::move(colors), std::move(kinds));
}

} // namespace

bool GsGeometryCollector::renderBuffer(const ZxGiRenderBufferDescription& description) {
    const VertexFormat format = formatOf(description.layout);
    // Values are 4 bytes wide: position, normal and colour take 28 bytes, so 7 values. Then 21
    // values make 3 vertices and a copy of 84 bytes.
    const int32_t valuesPerVertex = int32_t(format.strides()[0] / 4);
    // Nothing is taken that doesn't fit, so that nothing is read that isn't there.
    if (description.valueCount <= 0 || description.indexCount < 0 || description.valuesPerVertex != valuesPerVertex ||
        description.valueCount % valuesPerVertex != 0 || !description.values ||
        (!description.indices && description.indexCount > 0))
        return false;
    QOR::ZxGiRenderBuffer buffer;
    QOR::ZxGiRenderBufferImp& contents = buffer.contentsForWrite();
    contents.primitiveType = primitiveTypeOf(description.kind);
    const VertexBuffer vertices = createVertexBuffer(format);
    BufferStorage& storage = *vertices->stream(0);
    storage.setCount(uint32_t(description.valueCount / valuesPerVertex));
    std::memcpy(storage.lockForWrite(), description.values, size_t(description.valueCount) * 4);
    storage.unlock();
    contents.addVertexBuffer(vertices);
    if (description.indices) {
        const IndexBuffer indices = createIndexBuffer(
            description.indices16 ? IndexBufferImp::k16Bit : IndexBufferImp::k32Bit, uint32_t(description.indexCount));
        // With indices set the count may still be 0, so the copy depends on the lock giving
        // memory.
        if (void* place = indices->storage.lockForWrite()) {
            std::memcpy(place, description.indices, size_t(description.indexCount) * (description.indices16 ? 2 : 4));
            indices->storage.unlock();
        }
        contents.addIndexBuffer(indices);
    }
    return renderBuffer2(buffer, nullptr, nullptr);
}

bool GsGeometryCollector::renderBuffer2(const QOR::ZxGiRenderBuffer& buffer, const ZxGiFaceData* faceData,
                                        const void*) {
    if (!beginPrimitive() || !isSoundRenderBuffer(buffer.contents()))
        return false;
    GsPtr<GsRenderBuffer> primitive(new GsRenderBuffer(buffer, traits().drawFlags()));
    // vertexAt() picks places in arrays of vertexCount() entries, so indices that don't fit must
    // not get that far; the buffer is then recorded without these colours.
    if (faceData)
        if (const GsRenderBufferReader reader(buffer.contents()); reader && reader.indicesFit())
            setVertexColors(*primitive, view(), reader, *faceData);
    add(std::move(primitive));
    return false;
}

bool GsGeometryCollector::pointCloud(const ZxGiPointCloud& cloud) {
    if (beginPrimitive())
        add(new GsPointCloud(cloud, traits().drawFlags()));
    return false;
}
