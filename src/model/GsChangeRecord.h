#pragma once

#include "common/GsPtr.h"
#include "common/GsRefCounted.h"

#include <cstdint>

class GsModel;
class GsNode;

/// One node change that a view can apply without drawing its whole render type again; made by a model and shared by
/// every view that lists it. A chain of records also names the nodes of a path from a root down. Main thread.
class GsChangeRecord : public GsRefCounted {
public:
    enum Kind : uint32_t {
        kDrawNode = 1,     // draw the whole node
        kDrawChildren = 2, // go on into the children
    };
    enum Detail : uint32_t { kAdded = 0, kErased = 1, kModified = 2 };

    uint32_t kind = kDrawNode;
    uint32_t detail = kAdded;
    GsNode* node = nullptr;   // not owned
    GsNode* parent = nullptr; // not owned
    GsModel* model = nullptr; // not owned
    GsPtr<GsChangeRecord> next;
};
