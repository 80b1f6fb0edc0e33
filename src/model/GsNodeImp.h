#pragma once

#include "common/GsChangeCounter.h"
#include "common/GsPointerSet.h"
#include "common/GsPtr.h"
#include "drawables/containers/GsAttributeContainer.h"
#include "model/regeneration/GsRegenPacket.h"
#include "model/regeneration/GsViewportDrawContainer.h"
#include "scene/GsNode.h"

#include <cstdint>
#include <vector>

class GsModel;

/// The state of a scene node, one kind for each family of nodes. Owned by the node. Main thread.
class GsNodeImp {
public:
    GsNodeImp(uint64_t word, uint32_t flags) : drawableWord(word), flags(flags) {}
    virtual ~GsNodeImp() = default;

    uint64_t drawableWord; // a pointer, or an object id while held by id and not open
    uint32_t flags;
    uint32_t flags2 = 0;
    uint64_t changeStamp = GsChangeCounter::next();
    GsPointerSetOf<GsModel> models; // that show the node
    GsPointerSetOf<GsNodeInstance> instances;
};

class GsStdNodeImp : public GsNodeImp {
public:
    using GsNodeImp::GsNodeImp;

    std::vector<GsPtr<GsRegenPacket>> packets; // waited for, oldest first
};

class GsStdGenericNodeImp : public GsStdNodeImp {
public:
    using GsStdNodeImp::GsStdNodeImp;

    GsPtr<GsAttributeContainer> worldResults;
    GsPtr<GsDrawable> children; // a container, or one drawable when flagged so
    GsPtr<GsViewportDrawContainer> viewportResults;
    uint32_t attributeFlags = 0; // what the entity's setAttributes answered last
    // What it said about picks there, which no attribute records.
    int64_t selectionMarker = 0;
    bool selectionGeom = false;
};
