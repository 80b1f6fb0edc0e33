// Worlds that could merge items of equal bucket key. They are switched off everywhere, so these are plain lists.
#pragma once

#include "render/scene/ARenderList.h"
#include "render/traversal/ListOfAgents.h"

namespace VYR::Graphics {

// Keeps lists of agents together with a render list, for whoever draws that list. The base class
// has one such list, and the derived class adds a second one, a bucket key as prototype and a
// switch for impostors. The setters take a list by rvalue, so the caller gives up its own. The
// getters return references into the world, which must not outlive it.
class ConsolidatedWorld : public ARenderList {
    VYR_INTERFACE(ConsolidatedWorld, ARenderList, L"ConsolidatedWorld")
    ConsolidatedWorld();
    ~ConsolidatedWorld() override;
    const ListOfAgents& Agents() const { return mAgents; }
    void Agents(ListOfAgents&& agents) { mAgents = std::move(agents); }

private:
    ListOfAgents mAgents;
};

class LODConsolidatedWorld : public ConsolidatedWorld {
    VYR_INTERFACE(LODConsolidatedWorld, ConsolidatedWorld, L"LODConsolidatedWorld")
    explicit LODConsolidatedWorld(BaseBucketKey* prototype);
    ~LODConsolidatedWorld() override;

    const ListOfAgents& RealizeAgents() const { return mRealizeAgents; }
    // Replaces the second list as a whole; the one behind Agents() stays as it is.
    void RealizeAgents(ListOfAgents&& agents) { mRealizeAgents = std::move(agents); }
    void HandleImpostorsSpecially(bool on) { mImpostors = on; }
    // The answer is 0 for whatever argument.
    std::size_t SizeofConsolidatedItems(int) const { return 0; }
    virtual void UpdateInstancingMesh(TraversalState&, EffectInstance*, VertexBufferBuilder&, int first, int count);
    virtual bool UpdateResolvedNode(ARenderNode* resolved, TraversalState&);
    virtual bool AddToConsolidationMesh(IRenderGeom*, TraversalState&, const ADevMatrix&, IndexBufferBuilder&,
                                        VertexBufferBuilder&, bool);
    virtual bool AddToConsolidationMesh(IRenderItem*, IRenderGeom*, IndexBufferBuilder&, VertexBufferBuilder&);

private:
    ListOfAgents mRealizeAgents;
    AutoPtr<BaseBucketKey> mPrototype;
    bool mImpostors = false;
};

} // namespace VYR::Graphics
