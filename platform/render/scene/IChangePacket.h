// A change of one node, made on any thread and applied on the draw thread.
#pragma once

#include "render/objects/AFlags.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/Threads.h"

namespace VYR::Graphics {

class IChangePacket : public ARefCounted, public AFlags {
    VYR_INTERFACE(IChangePacket, ARefCounted, L"IChangePacket")
    virtual ARenderNode* Node() const;
    /// Applies the changes; true when anything changed.
    virtual bool UpdateNode();
    /// Joins a later packet of the same node. Answers the packet that now stands for both, null when that can't be.
    virtual IChangePacket* MergeChanges(IChangePacket* other);
    virtual Threads::Mutex* Mutex();

    static bool AffectsWorldBox(std::uint32_t flags) { return (flags & 0x70000003u) != 0; }
};

} // namespace VYR::Graphics
