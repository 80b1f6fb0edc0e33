/*
 * Keeps the process-wide set of hidden layers and answers whether a node belongs to one. Changes
 * arrive as packets posted to the draw thread, where apply() edits the set under the exclusive
 * lock, while queries take the shared one. An atomic flag lets queries return early as long as the
 * set is empty.
 */
#include "frame/GsLayerFilter.h"

#include "common/GsChangeCounter.h"
#include "common/GsNames.h"
#include "frame/GsFrameThread.h"
#include "render/meshes/FlatAreas.h"
#include "render/scene/GroupNode.h"
#include "worlds/GsBucketKey.h"

#include <mutex>
#include <set>
#include <shared_mutex>

using namespace VYR::Graphics;

namespace {
struct FilteredLayers {
    std::shared_mutex lock;
    std::set<int64_t> ids;
    std::atomic<bool> any{false}; ///< spares the walk the lock
    uint64_t stamp = 0;
};
FilteredLayers filtered;

/// Lines don't lie on what such a layer has.
[[maybe_unused]] const auto hiddenAreas = VYR::Devices::FlatAreas::isHidden = isOnFilteredLayer;
} // namespace

void GsLayerFilterPacket::apply() const {
    const std::unique_lock lock(filtered.lock);
    // Inserting a layer twice or removing an absent one changes nothing, so the stamp stays and
    // kept pictures remain valid.
    const bool changed = m_kind == kInsert ? filtered.ids.insert(m_layerId).second : filtered.ids.erase(m_layerId) != 0;
    if (changed)
        filtered.stamp = GsChangeCounter::next();
    filtered.any = !filtered.ids.empty();
}

void GsLayerFilterPacket::post(Kind kind, int64_t layerId) {
    if (GsRequestBasedThread* thread = frameThread)
        thread->post("GsLayerFilterPacket", [packet = GsPtr<GsLayerFilterPacket>(
                                                 new GsLayerFilterPacket(kind, layerId))] { packet->apply(); });
}

// Reads without the lock, which holds on the draw thread because apply() writes the stamp there.
uint64_t layerFilterStamp() { return filtered.stamp; }

bool isOnFilteredLayer(ARenderNode* node) {
    if (!node || !filtered.any)
        return false;
    const auto* key = InterfaceOf<GsBucketKey>(node);
    // A node with a bucket key takes its layer from there, another one from its attachment; 0
    // stands for no layer.
    const int64_t id = key ? int64_t(key->layerId) : int64_t(node->VoidAttachment(GsName::kLayerId));
    if (id == 0)
        return false;
    const std::shared_lock lock(filtered.lock);
    return filtered.ids.contains(id);
}

bool hasPickableChild(ARenderNode* node) {
    const IteratorPtr children = node->GetIterator(AllNodes);
    while (ARenderNode* child = children ? children->Next() : nullptr) {
        const bool nested = child->IsCell() || InterfaceOf<BaseGroupNode>(child);
        // A group counts through its children and its own layer isn't asked, but NotSelectable on
        // it cuts off what lies below.
        if (!(child->mFlags & NotSelectable) && (nested ? hasPickableChild(child) : !isOnFilteredLayer(child)))
            return true;
    }
    return false;
}
