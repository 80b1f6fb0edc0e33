#pragma once

#include "common/GsPtr.h"
#include "common/GsSlot.h"
#include "host/ZxDbObjectId.h"
#include "scene/GsNode.h"

#include <array>
#include <cstdint>

/// The kinds of host objects that entities refer to for their attributes.
enum GsAttributeNodeKind : uint32_t { kLayerNode = 0, kLinetypeNode = 1, kMaterialNode = 2, kVisualStyleNode = 3 };

/// The node that entities asked for last, one of each kind: neighbours mostly share their layer and linetype. Main
/// thread.
class GsAttributeNodeCache {
public:
    GsNode* find(GsAttributeNodeKind kind, ZxDbObjectId id) const {
        const Entry& entry = m_entries[kind];
        return entry.id == id ? entry.node.get() : nullptr;
    }
    void store(GsAttributeNodeKind kind, ZxDbObjectId id, GsNode* node) { m_entries[kind] = {id, node}; }
    /// The node is going.
    void forget(const GsNode* node) {
        for (Entry& entry : m_entries)
            if (entry.node.get() == node)
                entry = {};
    }

private:
    struct Entry {
        ZxDbObjectId id;
        GsPtr<GsNode> node;
    };
    std::array<Entry, 4> m_entries;
};

inline constinit GsSlot<GsAttributeNodeCache> lastAttributeNodeCache{GsSlotLife::Kernel};

/// A new node for a host object; null when there is none of this kind. Without an id: the default visual style.
GsPtr<GsNode> createAttributeNode(GsAttributeNodeKind kind, ZxDbObjectId id);
