#pragma once

#include "common/GsPtr.h"
#include "common/GsRefCounted.h"

class GsModel;
class GsNode;

/// One changed node of a model, shared by all views that have yet to draw the change. Made by the model; main thread.
struct GsModelChange final : GsRefCounted {
    enum Detail : uint32_t { kAdded = 0, kModified = 2 };

    uint32_t kind = 1;
    uint32_t detail = kAdded;
    GsNode* node = nullptr;
    GsNode* parent = nullptr;
    GsModel* model = nullptr;
    GsPtr<GsModelChange> next;
};
