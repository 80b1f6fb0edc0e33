#pragma once

#include "common/GsPtr.h"
#include "common/GsRefCounted.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGeMatrix3d.h"
#include "scene/GsDrawable.h"
#include "scene/GsEntityClass.h"
#include "scene/state/GsMarkerOverrideStack.h"

#include <array>
#include <cstdint>
#include <vector>

/// What a regeneration job asks the capture for. Written before the job is dispatched.
struct GsCaptureJob {
    /// What the entity is asked for. Layers, materials, styles and the like need no job: their nodes read them when they
    /// are first met, so that nothing is ever recorded or shown without them.
    enum Request : uint32_t { kSetAttributes = 0x2, kWorldDraw = 0x4, kViewportDraw = 0x8 };

    uint32_t requests = 0; // Request bits
    uint32_t regenType = 2;
    uint32_t drawFlags = 0; // the walk's draw flags when the job was made
    GsPtr<GsMarkerOverrideStack> markerOverrides;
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
