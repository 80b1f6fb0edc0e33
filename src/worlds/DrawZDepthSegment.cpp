/*
 * Passes additions, removals and notices on to the segment's sub-world and keeps the attachments
 * in step with it. An attachment's segment pointer is set only after the sub-world has taken the
 * node, and reset only after it has let the node go, so a failed call leaves it as it was.
 */
#include "worlds/DrawZDepthSegment.h"

#include "render/scene/IChangePacket.h"

namespace VYR::Tessaro {

DrawZDepthSegment::DrawZDepthSegment(BaseDrawOrderWorld& owner) : m_owner(owner) { World(owner.NewSubWorld().Get()); }
DrawZDepthSegment::~DrawZDepthSegment() = default;

bool DrawZDepthSegment::AddItem(ARenderNode& node, NodeAttachment& attachment) {
    if (attachment.segment)
        return false;
    // The flag must be set while the sub-world adds the node. If an outer addition had set it
    // already, it stays for that one to clear.
    const bool wasBeingAdded = (node.mFlags & BeingAdded) != 0;
    node.mFlags |= uint32_t(BeingAdded);
    const bool added = World()->Add(&node);
    if (!wasBeingAdded)
        node.mFlags &= ~uint32_t(BeingAdded);
    if (!added)
        return false;
    ClearFlag(WorldBoxValid);
    attachment.segment = this;
    return true;
}

bool DrawZDepthSegment::RemoveItem(ARenderNode& node, NodeAttachment& attachment) {
    if (attachment.segment != this || !World()->Remove(&node))
        return false;
    ClearFlag(WorldBoxValid);
    attachment.segment = nullptr;
    return true;
}

void DrawZDepthSegment::UpdateItem(ARenderNode& node) {
    World()->NodeAboutToChange(&node, DrawOrder);
    World()->NodeChanged(&node, DrawOrder);
}

void DrawZDepthSegment::ItemAboutToChange(ARenderNode& node, uint32_t flags) {
    World()->NodeAboutToChange(&node, flags);
}

void DrawZDepthSegment::ItemChanged(ARenderNode& node, uint32_t flags) {
    if (IChangePacket::AffectsWorldBox(flags))
        ClearFlag(WorldBoxValid);
    World()->NodeChanged(&node, flags);
}

void DrawZDepthSegment::ClearItems() {
    const auto forget = [this](auto& self, IWorldIterator* nodes) -> void {
        while (ARenderNode* node = nodes ? nodes->Next() : nullptr) {
            // A node that isn't original is not itself an item here; the originals below it are
            // reached through its own iterator.
            if (!node->IsOriginal()) {
                self(self, node->GetIterator(Traversal).get());
                continue;
            }
            // A node that was added twice has lost it already.
            if (const NodeAttachment* place = m_owner.AttachmentOf(node); place && place->segment == this)
                node->RemoveAttachment(m_owner.m_attachmentKey);
        }
    };
    // The walk must end before the sub-world is let go, as it visits that world's nodes.
    forget(forget, World()->GetIterator(Traversal).get());
    World(nullptr);
}

} // namespace VYR::Tessaro
