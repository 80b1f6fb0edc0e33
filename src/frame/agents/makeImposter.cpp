/*
 * Builds a point list of one vertex by joining the first vertex of each of a mesh's streams into a
 * single record. imposterSource picks the item and makeImposter clones it and swaps the clone's
 * geometry; both apply the same test of whether a mesh can be read.
 */
#include "frame/agents/makeImposter.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/IRenderEffect.h"
#include "render/meshes/SimpleMesh.h"

namespace VYR::Tessaro {

using namespace Devices;

namespace {
// Sizes count 32-bit words, so a joined vertex may take 512 bytes.
constexpr size_t kMostWords = 128, kMostFields = 32;
constexpr int kNotToBeRead = 1; // kind of geometry

IConsolidateableGeom* readableGeometry(const IRenderItem& item) {
    auto* mesh = InterfaceOf<IConsolidateableGeom>(item.RenderGeometry());
    return mesh && mesh->ConsolidationKind() != kNotToBeRead && mesh->StreamCount() > 0 ? mesh : nullptr;
}
} // namespace

IRenderItem* imposterSource(const std::vector<AutoPtr<IRenderItem>>& items) {
    for (const AutoPtr<IRenderItem>& item : items)
        if (item && item->EffectInst() && readableGeometry(*item))
            return item.Get();
    return nullptr;
}

AutoPtr<IRenderItem> makeImposter(AVirtualDevice* device, const IRenderItem& source) {
    const IConsolidateableGeom* mesh = readableGeometry(source);
    if (!device || !mesh)
        return nullptr;
    std::vector<uint32_t> words;
    std::vector<VertexField> fields;
    for (int i = 0; i < mesh->StreamCount(); ++i) {
        AVertexBuffer* stream = mesh->Stream(i);
        const AVertexFormat* format = stream ? stream->VertexFormat() : nullptr;
        // Tested before the stream is mapped, so that this return leaves nothing mapped.
        if (!format || stream->VertexCount() == 0 || words.size() + format->VertexSize() > kMostWords ||
            fields.size() + format->Fields().size() > kMostFields)
            return nullptr;
        const auto* first = static_cast<const uint32_t*>(stream->MapRead());
        if (!first)
            return nullptr;
        for (VertexField field : format->Fields()) {
            // Streams are laid end to end: after a first stream of 6 words, a field at offset 3 of
            // the second moves to 9.
            field.Offset += uint32_t(words.size());
            field.Stream = 0;
            fields.push_back(field);
        }
        words.insert(words.end(), first, first + format->VertexSize());
        stream->Unmap();
    }
    // A single stream keeps its offsets and so the mesh's own format; joined streams need one made
    // of the shifted fields.
    const AutoPtr<AVertexFormat> format = mesh->StreamCount() > 1 ? device->Caches()->Formats()->Acquire(fields)
                                                                  : AutoPtr<AVertexFormat>(mesh->VertexFormat());
    const AutoPtr<AVertexBuffer> vertex =
        device->Caches()->Buffers()->Acquire(format.Get(), 1, uint32_t(words.size()), words.data());
    if (!vertex)
        return nullptr;
    // Only the clone gets the point; the source keeps its mesh.
    const AutoPtr<IRenderItem> imposter = const_cast<IRenderItem&>(source).Clone();
    imposter->RenderGeometry(new SimpleMesh(kPointList, vertex.Get()));
    return imposter;
}

} // namespace VYR::Tessaro
