// Spatial nodes that worlds hand out instead of their many nodes. Owned by the world.
#pragma once

#include "render/ListOfNodes.h"

namespace VYR::Graphics {

class ASpatialCell : public ARenderNode {
    VYR_INTERFACE(ASpatialCell, ARenderNode, L"ASpatialCell")
    ASpatialCell();
    ~ASpatialCell() override;

    void Build(const ListOfNodes&);
    void Add(ARenderNode*);
    bool Remove(ARenderNode*);
    const ListOfNodes& OwnNodes() const { return mNodes; }
    ASpatialCell* FirstChild() const { return mFirst.Get(); }
    ASpatialCell* SecondChild() const { return mSecond.Get(); }

    bool IsCell() const override;
    bool IsOriginal() const override;
    ARenderNode* SpatialCell() override;
    bool HasChildren() const override;
    IteratorPtr GetIterator(int sceneFilter) override;
    IteratorPtr GetIterator() override;
    /// Union of the nodes' boxes, empty ones skipped.
    using ARenderNode::WorldBox;
    SBox3 WorldBox() override;

private:
    ListOfNodes mNodes;
    AutoPtr<ASpatialCell> mFirst, mSecond;
};

class BSPCell : public ASpatialCell {
    VYR_INTERFACE(BSPCell, ASpatialCell, L"BSPCell")
    explicit BSPCell(int = 0) {}
};

class LocaleCell : public ASpatialCell {
    VYR_INTERFACE(LocaleCell, ASpatialCell, L"LocaleCell")
};

} // namespace VYR::Graphics
