// One marker for the visibility test. Draw thread.
#pragma once

#include "render/scene/ARenderNode.h"

namespace VYR::Graphics {

class SymbolNode : public ARenderNode {
    VYR_INTERFACE(SymbolNode, ARenderNode, L"SymbolNode")
    SymbolNode(ASymbol*, SymbolSetEffectInstance*);
    ~SymbolNode() override;

    ASymbol* Symbol() const { return mSymbol.Get(); }
    /// After a run with "SymbolOcclusionAgent": true when a pixel of the marker passed the depth test.
    bool OcclusionFlag() const { return mVisible; }
    void OcclusionFlag(bool visible) { mVisible = visible; }
    void RealizeNode(ADrawContext&, TraversalState&, IteratorPtr& children) override;

private:
    AutoPtr<ASymbol> mSymbol;
    bool mVisible = false;
};

} // namespace VYR::Graphics
