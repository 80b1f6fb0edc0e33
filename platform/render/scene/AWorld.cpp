/*
 * Keeps a world's change count and cached boxes in step with its nodes. Add and Remove leave the
 * storing to the derived class and, only when it succeeds, raise the count and drop the boxes;
 * NodeChanged does the same for changes that touch a box. WorldBox then measures again on demand.
 */
#include "render/scene/AWorld.h"

#include "render/scene/AttributeLODList.h"
#include "render/scene/GroupNode.h"
#include "render/scene/IChangePacket.h"

namespace VYR::Graphics {

namespace {

/// Calls the function for each node, with cells opened.
template <class F>
void ForEachNode(IWorldIterator* nodes, const F& function) {
    // A null iterator counts as no nodes, so a cell without children ends here at once.
    while (ARenderNode* node = nodes ? nodes->Next() : nullptr) {
        if (node->IsCell())
            ForEachNode(node->GetIterator(Traversal).get(), function);
        else
            function(*node);
    }
}

} // namespace

AWorld::AWorld() = default;
AWorld::~AWorld() = default;
int AWorld::CurObjectCount() const { return NetObjectCountImpl<AWorld>::mNetObjectCount; }

bool AWorld::Add(ARenderNode* node) {
    if (!node || !AddNode(node))
        return false;
    RaiseChangeCount();
    InvalidateWorldBox();
    return true;
}

bool AWorld::Remove(ARenderNode* node) {
    if (!node || !RemoveNode(node))
        return false;
    RaiseChangeCount();
    InvalidateWorldBox();
    return true;
}

std::int64_t AWorld::Count() const {
    std::int64_t count = 0;
    // A group counts as one node, since the walk opens cells only.
    ForEachNode(const_cast<AWorld*>(this)->GetIterator(AllNodes).get(), [&](ARenderNode&) { ++count; });
    return count;
}

SBox3 AWorld::WorldBox(double, std::uint32_t filter) {
    for (const FilteredBox& known : mBoxes)
        if (known.Filter == filter)
            return known.Box;
    SBox3 box;
    // Bit 0x10000000 is swapped for NonSpatial: filter 0x10000003 becomes 3 | NonSpatial, and a
    // node with one of these flags is left out. The cache is keyed by the filter as given, not by
    // this value.
    const std::uint32_t left = (filter & ~0x10000000u) | (filter & 0x10000000u ? std::uint32_t(NonSpatial) : 0u);
    ForEachNode(GetIterator(AllNodes).get(), [&](ARenderNode& node) {
        if (!(node.mFlags & left))
            box.IncludeBox(node.WorldBox());
    });
    mBoxes.push_back({filter, box});
    return box;
}

void AWorld::NodeChanged(ARenderNode*, std::uint32_t flags) {
    if (!IChangePacket::AffectsWorldBox(flags))
        return;
    RaiseChangeCount();
    InvalidateWorldBox();
}

bool AWorld::Load(DataPackage&) { return false; }
bool AWorld::Save(DataPackage&) { return false; }
bool AWorld::IsConsolidated() const { return false; }
bool AWorld::SupportsNotification() const { return mNotification; }
void AWorld::SupportsNotification(bool on) { mNotification = on; }
Lumex::ILumexWorld* AWorld::ILumexWorld() { return nullptr; }

void AWorld::ReleaseDeviceResources() {
    ForEachNode(GetIterator(AllNodes).get(), [](ARenderNode& node) {
        if (node.Attributes())
            node.Attributes()->ClearTemporary();
        // Otherwise the nodes would still count as realized after their temporary data is gone.
        node.mFlags &= ~std::uint32_t(Realized | EffectReady);
        // Nodes inside a group live in its own world, which the walk doesn't enter.
        if (auto* group = InterfaceOf<BaseGroupNode>(&node))
            if (auto* world = dynamic_cast<AWorld*>(group->World()))
                world->ReleaseDeviceResources();
    });
}

} // namespace VYR::Graphics
