#pragma once

#include "render/traversal/ConsolidatedWorld.h"

namespace VYR::Tessaro {

using namespace Graphics;

/// A segment's world that merges items: each vertex keeps the depth that its node has in the draw order. Draw thread.
class DrawOrderLODConsolidation final : public LODConsolidatedWorld {
    VYR_INTERFACE(DrawOrderLODConsolidation, LODConsolidatedWorld, L"DrawOrderLODConsolidation")
    using LODConsolidatedWorld::LODConsolidatedWorld;

    /// Under this key a merged node holds its Z, a float.
    static const UString* ZKey();
    static float ZOf(const ARenderNode& resolved);

    void UpdateInstancingMesh(TraversalState& state, EffectInstance* effect, VertexBufferBuilder& vertices, int first,
                              int count) override;
    bool UpdateResolvedNode(ARenderNode* resolved, TraversalState& state) override;
    bool AddToConsolidationMesh(IRenderGeom* geometry, TraversalState& state, const ADevMatrix& matrix,
                                IndexBufferBuilder& indices, VertexBufferBuilder& vertices, bool flag) override;
    bool AddToConsolidationMesh(IRenderItem* item, IRenderGeom* geometry, IndexBufferBuilder& indices,
                                VertexBufferBuilder& vertices) override;
};

} // namespace VYR::Tessaro
