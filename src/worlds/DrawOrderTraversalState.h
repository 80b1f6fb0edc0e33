#pragma once

#include "render/objects/AutoPtr.h"
#include "render/scene/ClientTraversalState.h"
#include "worlds/DrawOrderWorld.h"

#include <atomic>

namespace VYR::Tessaro {

/// What the draw order means for a node on its way through the agents. It gives the Z that effects with a draw order
/// take for their depth. Draw thread and traversal workers.
class DrawOrderTraversalState final : public ClientTraversalState {
    VYR_INTERFACE(DrawOrderTraversalState, ClientTraversalState, L"DrawOrderTraversalState")

    /// Depths that a node of the world hands out to what lies within it. Shared by all of that.
    class DrawOrderParent final : public ARefCounted, public NetObjectCountImpl<DrawOrderParent> {
    public:
        DrawOrderParent(DrawOrderParent* enclosing, NodeAttachment* attachment)
            : enclosing(enclosing), attachment(attachment) {}
        int CurObjectCount() const override { return mNetObjectCount; }

        const AutoPtr<DrawOrderParent> enclosing;
        NodeAttachment* const attachment;
        std::atomic<float> runningZ{0};
        float baseZ = 0;
        float maximumZ = 0;
    };

    DrawOrderTraversalState* Clone() override { return new DrawOrderTraversalState(*this); }
    DrawOrderTraversalState* Create() override { return new DrawOrderTraversalState; }
    void Assign(const ClientTraversalState& other) override {
        *this = static_cast<const DrawOrderTraversalState&>(other);
    }
    void Merge(const ClientTraversalState& other) override { Assign(other); }
    void Assign(const ClientTraversalState& other, int) override { Assign(other); }
    void ApplyItem(ADrawContext& context, int itemIndex) override;
    void Reset() override { *this = {}; }
    void CopyItemState(const ClientTraversalState& other, int itemIndex) override;

    AutoPtr<DrawOrderParent> parent;
    BaseDrawOrderWorld* world = nullptr;
    NodeAttachment* attachment = nullptr; ///< the node's own, in that world
    float z = 1;
    bool withinNode = false;     ///< below a node of the world
    bool isConsolidated = false; ///< not a single node: what it is made of brings the Z

private:
    float step() const;
};

} // namespace VYR::Tessaro
