/*
 * Merges geometry into shared meshes while keeping each item's draw-order depth in its vertices.
 * The base class appends or rewrites the vertices, and then the depth is added to just that range.
 * Depth 1 is neutral: what gets added is z - 1. Taking an item out of a merged mesh subtracts the
 * amount again, and resolved nodes carry their depth as an attachment.
 */
#include "worlds/DrawOrderLODConsolidation.h"

#include "render/device/BufferBuilders.h"
#include "render/meshes/SimpleMesh.h"
#include "worlds/DrawOrderTraversalState.h"

#include <bit>

namespace VYR::Tessaro {

namespace {

constexpr uint32_t kOrderUsage = 5; // of the vertex field that is added to the draw order's depth

// Without a draw-order state the depth is 1, which adds nothing.
float zOf(const TraversalState& state) {
    const auto* order =
        static_cast<const DrawOrderTraversalState*>(state.ClientState(DrawOrderTraversalState::InterfaceID));
    return order ? order->z : 1;
}

void addZ(VertexBufferBuilder& vertices, const AVertexFormat* format, uint32_t first, uint32_t end, float z) {
    const VertexField* field = format ? format->Field(kOrderUsage) : nullptr;
    if (!field || z == 0)
        return;
    // Size and offset count floats, not bytes: with a size of 8 and an offset of 6, vertex 2 is
    // changed at index 22.
    for (uint32_t vertex = first; vertex < end; ++vertex)
        vertices.Data()[size_t(vertex) * format->VertexSize() + field->Offset] += z;
}

} // namespace

const UString* DrawOrderLODConsolidation::ZKey() {
    static const UString* const key = Intern(L"DrawOrderConsolidation.AttachedDZ");
    return key;
}

float DrawOrderLODConsolidation::ZOf(const ARenderNode& resolved) {
    // The attachment holds the float's bits, not its value as a number; a node without one has the
    // neutral depth.
    return resolved.HasAttachment(ZKey()) ? std::bit_cast<float>(uint32_t(resolved.VoidAttachment(ZKey()))) : 1;
}

bool DrawOrderLODConsolidation::AddToConsolidationMesh(IRenderGeom* geometry, TraversalState& state,
                                                       const ADevMatrix& matrix, IndexBufferBuilder& indices,
                                                       VertexBufferBuilder& vertices, bool flag) {
    // Taken before the base class appends, so that vertices merged earlier don't get a second
    // depth. An item with z 3 has 2 added to its own vertices.
    const uint32_t first = vertices.VertexCount();
    if (!LODConsolidatedWorld::AddToConsolidationMesh(geometry, state, matrix, indices, vertices, flag))
        return false;
    addZ(vertices, geometry->VertexFormat(), first, vertices.VertexCount(), zOf(state) - 1);
    return true;
}

/// Takes the depth out again that the item's vertices got when it was merged.
bool DrawOrderLODConsolidation::AddToConsolidationMesh(IRenderItem* item, IRenderGeom* geometry,
                                                       IndexBufferBuilder& indices, VertexBufferBuilder& vertices) {
    const uint32_t first = vertices.VertexCount();
    if (!LODConsolidatedWorld::AddToConsolidationMesh(item, geometry, indices, vertices))
        return false;
    const auto* mesh = dynamic_cast<const IConsolidateableGeom*>(geometry);
    AVertexBuffer* source = mesh ? mesh->VertexBuffer() : nullptr;
    const VertexField* field = source && source->VertexFormat() ? source->VertexFormat()->Field(kOrderUsage) : nullptr;
    // An item without the field, vertices or readable data still counts as added, with its depth
    // left in.
    const auto* words = field && mesh->VertexCount() > 0 ? static_cast<const float*>(source->MapRead()) : nullptr;
    if (!words)
        return true;
    // The first vertex speaks for the whole mesh, whose vertices all got the same amount. It is
    // copied out because the pointer ends with Unmap.
    const float z = words[field->Offset];
    source->Unmap();
    addZ(vertices, source->VertexFormat(), first, vertices.VertexCount(), -z);
    return true;
}

void DrawOrderLODConsolidation::UpdateInstancingMesh(TraversalState& state, EffectInstance* effect,
                                                     VertexBufferBuilder& vertices, int first, int count) {
    LODConsolidatedWorld::UpdateInstancingMesh(state, effect, vertices, first, count);
    // Here the vertices lie in a given range instead of at the end, so first and count bound the
    // change.
    addZ(vertices, vertices.VertexFormat(), uint32_t(first), uint32_t(first + count), zOf(state) - 1);
}

bool DrawOrderLODConsolidation::UpdateResolvedNode(ARenderNode* resolved, TraversalState& state) {
    // Stored bit by bit because a plain conversion to an integer would turn 2.5 into 2. ZOf
    // reverses it.
    if (resolved)
        resolved->SetVoidAttachment(ZKey(), intptr_t(std::bit_cast<uint32_t>(zOf(state))));
    return true;
}

} // namespace VYR::Tessaro
