#pragma once

#include "render/scene/GroupNode.h"
#include "worlds/DrawOrderWorld.h"

namespace VYR::Tessaro {

/// Nodes that hide each other by their depth, in a world of their own. Owned by its draw-order world; draw thread.
class DrawZDepthSegment final : public GroupNode {
    VYR_INTERFACE(DrawZDepthSegment, GroupNode, L"VYR::Tessaro::DrawZDepthSegment")
    explicit DrawZDepthSegment(BaseDrawOrderWorld& owner);
    ~DrawZDepthSegment() override;
    bool IsOriginal() const override { return false; }

    bool AddItem(ARenderNode& node, NodeAttachment& attachment);
    bool RemoveItem(ARenderNode& node, NodeAttachment& attachment);
    /// Tells the sub-world that the node's Z is another.
    void UpdateItem(ARenderNode& node);
    void ItemAboutToChange(ARenderNode& node, uint32_t flags);
    void ItemChanged(ARenderNode& node, uint32_t flags);
    /// Forgets its nodes, and they it.
    void ClearItems();

    BaseDrawOrderWorld& Owner() const { return m_owner; }
    int32_t index = 0; ///< in the world

private:
    BaseDrawOrderWorld& m_owner;
};

} // namespace VYR::Tessaro
