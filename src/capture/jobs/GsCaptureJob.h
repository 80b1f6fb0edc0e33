#pragma once

#include "common/GsPtr.h"
#include "common/GsRefCounted.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGiEnums.h"
#include "scene/GsDrawable.h"
#include "scene/GsEntityClass.h"
#include "scene/GsNode.h"

#include <array>
#include <cstdint>
#include <vector>

/// What a regeneration job asks the capture for. Written before the job is dispatched.
struct GsCaptureJob {
    enum Request : uint32_t {
        // What entities and layers are asked for.
        kSetAttributes = 0x2,
        kWorldDraw = 0x4,
        kViewportDraw = 0x8,
        // What an object is that entities and views refer to: one drawable in the list of attributes. Its node asks at
        // once, when it is first met, so that nothing is ever recorded or shown without it.
        kLinetype = 0x10,
        kMaterial = 0x20,
        kBackground = 0x80,
        kVisualStyle = 0x400,
        kSun = 0x800,
        kViewport = 0x1000,
    };

    uint32_t requests = 0;     // Request bits
    uint32_t drawFlags = 0;    // the walk's draw flags when the job was made
    ZxGeMatrix3d modelToWorld; // where the walk met the node
};

/// What one regeneration job recorded. Filled on the main thread; the regen thread replaces the proxies in it; the node
/// takes the lists over. One thread at a time.
class GsRegenStream : public GsRefCounted {
public:
    enum List { kAttributes, kWorld, kViewport, kListCount };
    struct Drawables {
        GsDrawableList items;
        bool hasProxies = false;
    };

    std::array<Drawables, kListCount> lists;
    /// What an object that others refer to has said it is, of the type that was asked for; null: no such thing.
    template <typename T>
    GsPtr<T> described() const {
        const GsDrawableList& items = lists[kAttributes].items;
        return items.empty() ? nullptr : GsPtr<T>(static_cast<T*>(items.front().get()));
    }

    /// What the entity's world draw is told, the same as in place.
    uint32_t regenType(const GsNode& node) const {
        return node.hasFlag(GsNodeFlag::kRegenEveryDraw) || (attributeFlags & kRegenEveryDraw) ? 3 : 4;
    }

    uint64_t changeStamp = 0;
    uint64_t viewStamp = 0;      // of the view's parameters when the viewport draw ran
    uint32_t attributeFlags = 0; // what the entity's setAttributes answered
    GsEntityClass entityClass;
    bool drawsInPlace =
        false; // the entity has several looks, which only a walk can ask for; what was recorded is dropped
    bool hasViewportDraw = false; // the entity draws for each viewport, perhaps nothing for this one
    std::vector<ZxDbObjectId> lightIds;
    uint32_t selectionFlags = 0;
    int64_t selectionMarker = 0; // as the entity's setAttributes has left it, like the next
    bool selectionGeom = false;
};
