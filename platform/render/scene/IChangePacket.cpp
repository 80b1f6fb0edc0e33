/*
 * Defaults for a packet without content: no node, nothing applied, no merging and no mutex to
 * take.
 */
#include "render/scene/IChangePacket.h"

#include "render/scene/ARenderNode.h"

namespace VYR::Graphics {

ARenderNode* IChangePacket::Node() const { return nullptr; }
bool IChangePacket::UpdateNode() { return false; }
IChangePacket* IChangePacket::MergeChanges(IChangePacket*) { return nullptr; }
Threads::Mutex* IChangePacket::Mutex() { return nullptr; }

} // namespace VYR::Graphics
