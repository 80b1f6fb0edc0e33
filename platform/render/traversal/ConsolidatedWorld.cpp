/*
 * Provides the keys by which render items are grouped and copies meshes into common buffers. A
 * BaseBucketKey tells which items belong together, by effect and style. Both
 * AddToConsolidationMesh overloads go through AppendMesh, which appends the moved vertices of one
 * mesh and renumbers its indices to match. The constructors of the worlds set up the agent chains.
 */
#include "render/traversal/ConsolidatedWorld.h"

#include "render/device/BufferBuilders.h"
#include "render/device/IRenderEffect.h"
#include "render/lines/StyleGraph.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/BaseBucketKey.h"

namespace VYR::Graphics {

BaseBucketKey::BaseBucketKey() = default;
BaseBucketKey::BaseBucketKey(ARenderNode* node, IRenderItem* item)
    : mEffect(item ? item->EffectInst() : nullptr), mStyle(node ? node->Style() : nullptr) {}
BaseBucketKey::~BaseBucketKey() = default;
// Compares pointers, not contents: two separate effects with equal settings do not match, while
// two keys without an effect do if their styles are the same.
bool BaseBucketKey::MatchKey(const BaseBucketKey* other) const {
    return other && mEffect.Get() == other->mEffect.Get() && mStyle.Get() == other->mStyle.Get();
}
bool BaseBucketKey::MultiDrawMatch(const BaseBucketKey* other) const { return MatchKey(other); }
BaseBucketKey* BaseBucketKey::GenerateKey(ARenderNode* node, IRenderItem* item) { return CreateKey(node, item); }
BaseBucketKey* BaseBucketKey::CreateKey(ARenderNode* node, IRenderItem* item) { return new BaseBucketKey(node, item); }
BaseBucketKey* BaseBucketKey::NewKey() { return new BaseBucketKey; }
// Uses the same two pointers as MatchKey, so matching keys have equal hashes. The reverse does not
// hold: effect 16 with style 32 gives 528, and so does no effect with style 528.
std::uint64_t BaseBucketKey::HashCode() const {
    return reinterpret_cast<std::uint64_t>(mEffect.Get()) * 31 + reinterpret_cast<std::uint64_t>(mStyle.Get());
}

ConsolidatedWorld::ConsolidatedWorld()
    : mAgents(ListOfAgents::FromText(L"DrawFilterAgent,RealizeBoxAgent,FrustumAgent,LODAgent,SwapAgent")) {}
ConsolidatedWorld::~ConsolidatedWorld() = default;

LODConsolidatedWorld::LODConsolidatedWorld(BaseBucketKey* prototype)
    : mRealizeAgents(ListOfAgents::FromText(L"RealizeBoxAgent,SwapAgent")), mPrototype(prototype) {}
LODConsolidatedWorld::~LODConsolidatedWorld() = default;
void LODConsolidatedWorld::UpdateInstancingMesh(TraversalState&, EffectInstance*, VertexBufferBuilder&, int, int) {}
bool LODConsolidatedWorld::UpdateResolvedNode(ARenderNode*, TraversalState&) { return false; }

namespace {

bool AppendMesh(IRenderGeom* geometry, const ADevMatrix& matrix, IndexBufferBuilder& indices,
                VertexBufferBuilder& vertices) {
    auto* mesh = dynamic_cast<IConsolidateableGeom*>(geometry);
    AVertexBuffer* from = mesh ? mesh->VertexBuffer() : nullptr;
    const MeshReader reader(from, mesh ? mesh->IndexBuffer() : nullptr);
    // A mesh is refused before either builder is touched. One sub-buffer is required because only
    // the words of buffer 0 are copied.
    if (!reader || from->SubBufferCount() != 1)
        return false;
    const auto* words = reinterpret_cast<const float*>(reader.Words(0));
    // The count must be read before the vertices are appended: with 100 already there, vertex 3 of
    // the mesh becomes 103. The size counts floats, so vertex 2 of size 6 begins at element 12.
    const std::uint32_t first = vertices.VertexCount(), size = from->VertexSize();
    const VertexField* position = from->VertexFormat()->Field(0);
    std::vector<float> copy(words, words + std::size_t(size) * from->VertexCount());
    // Field 0 is taken as the position, three floats from its offset. Without that field the
    // vertices are appended unmoved.
    for (std::uint32_t v = 0; position && v < from->VertexCount(); ++v) {
        float* p = &copy[std::size_t(v) * size + position->Offset];
        const float3 moved = matrix.TransformPoint({p[0], p[1], p[2]});
        p[0] = moved.x, p[1] = moved.y, p[2] = moved.z;
    }
    vertices.AddFloats(copy.data(), static_cast<std::uint32_t>(copy.size()));
    for (std::uint32_t i = 0; i < reader.ElementCount(); ++i)
        indices.Add(first + reader.Vertex(i));
    return true;
}

} // namespace

bool LODConsolidatedWorld::AddToConsolidationMesh(IRenderGeom* geometry, TraversalState&, const ADevMatrix& matrix,
                                                  IndexBufferBuilder& indices, VertexBufferBuilder& vertices, bool) {
    return AppendMesh(geometry, matrix, indices, vertices);
}
bool LODConsolidatedWorld::AddToConsolidationMesh(IRenderItem*, IRenderGeom* geometry, IndexBufferBuilder& indices,
                                                  VertexBufferBuilder& vertices) {
    return AppendMesh(geometry, ADevMatrix(), indices, vertices);
}

} // namespace VYR::Graphics
