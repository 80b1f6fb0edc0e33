#pragma once

#include "common/GsChangeCounter.h"
#include "common/GsPointerSet.h"
#include "common/GsSmallMemory.h"

#include <cstdint>

class GsNodeInstance;
class GsSceneModel;

/// The state of a scene node, one kind for each family of nodes. Owned by the node. Main thread.
class GsNodeImp : public GsSmallObject {
public:
    GsNodeImp(uint64_t word, uint32_t flags) : drawableWord(word), flags(flags) {}
    virtual ~GsNodeImp() = default;

    uint64_t drawableWord; // a pointer, or an object id while held by id and not open
    uint32_t flags;
    uint32_t flags2 = 0;
    uint64_t changeStamp = GsChangeCounter::next();
    GsPointerSetOf<GsSceneModel> models; // that show the node
    GsPointerSetOf<GsNodeInstance> instances;
};
