#pragma once

#include "common/GsRefCounted.h"
#include "host/ZxDbObjectId.h"

/// Tells the draw thread that a layer is filtered out of all views, or no longer. Made on the main thread.
class GsLayerFilterPacket : public GsRefCounted {
public:
    enum Operation : uint32_t { kAdd = 0, kRemove = 1 };
    GsLayerFilterPacket(Operation operation, ZxDbObjectId layer) : operation(operation), layer(layer) {}

    const Operation operation;
    const ZxDbObjectId layer;
};
