#pragma once

#include "common/GsPtr.h"
#include "common/GsRefCounted.h"
#include "scene/GsNode.h"

#include <cstdint>

class GsSceneModel;

/// One node change that a view can apply without drawing its whole render type again; made by a model and shared by
/// every view that lists it. A chain of records also names the nodes of a path from a root down. Main thread.
class GsChangeRecord : public GsRefCounted {
public:
    enum Kind : uint32_t {
        kDrawNode = 1,     // draw the whole node
        kDrawChildren = 2, // go on into the children
    };
    enum Detail : uint32_t {
        kAdded = 0,
        kErased = 1,
        kModified = 2,
        kRedrawn = 3, // looks as before: others that it was drawn with have changed
    };

    GsChangeRecord() = default;
    /// A record that waits keeps its nodes alive; whether they are still shown is for the draw to find out.
    GsChangeRecord(Detail detail, GsNode& node, GsNode& parent, GsSceneModel& model)
        : detail(detail), node(&node), parent(&parent), model(&model), m_heldNode(&node), m_heldParent(&parent) {}

    uint32_t kind = kDrawNode;
    uint32_t detail = kAdded;
    GsNode* node = nullptr;
    GsNode* parent = nullptr;
    GsSceneModel* model = nullptr; // not owned
    GsPtr<GsChangeRecord> next;

private:
    GsPtr<GsNode> m_heldNode;
    GsPtr<GsNode> m_heldParent;
};
