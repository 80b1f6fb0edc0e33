#pragma once

#include "model/GsStdNodeImp.h"
#include "scene/GsNode.h"

/// Base of the nodes that draw something themselves: entities, highlights, lights and backgrounds. They have instances
/// in views and may wait for regeneration packets. Main thread.
class GsStdNode : public GsNode {
public:
    ~GsStdNode() override;

    bool invalidateForModelHint(uint32_t hint, void* argument, bool groupMembersToo) override;
    /// Mode 0 drops the results, mode 1 only those of nodes that asked for it; other modes do nothing.
    void invalidateSelf(uint32_t mode) override;
    bool needsViewportDraw() const final { return hasFlag(GsNodeFlag::kNeedsViewportDraw); }
    void setNeedsViewportDraw(bool on) override { setFlag(GsNodeFlag::kNeedsViewportDraw, on); }
    bool viewportDrawSuppressed() const final { return hasFlag(GsNodeFlag::kViewportDrawSuppressed); }
    bool isBlockReference() const final { return hasFlag(GsNodeFlag::kBlockReference); }
    bool hasBeenDrawn() const final { return hasFlag(GsNodeFlag::kBeenDrawn); }
    bool hasViewportDraw() const final { return hasFlag(GsNodeFlag::kHasViewportDraw); }
    bool isRoot() const final { return hasFlag(GsNodeFlag::kRoot); }
    void detach() override;
    bool isAwaitingResults() const override { return !stdImp().packets.empty(); }

    virtual void setHasViewportDraw(bool on) = 0;
    virtual void releaseResults() = 0;
    virtual void traverseResults(GsTraversalRequest&, uint8_t) {}
    virtual void traverseViewportResults(GsTraversalRequest&) {}

    void traverse(GsTraversalRequest& request, uint8_t inside) override { reportTo(request, inside); }
    uint32_t drawableType() const noexcept override { return GsDrawableType::StdNode; }
    std::string className() const override { return "GsStdNode"; }
    void accept(GsVisitor& visitor) override;

    /// The regeneration packets that the node waits for, oldest first.
    std::vector<GsPtr<GsRegenPacket>>& packets() noexcept { return stdImp().packets; }
    /// The node's turn in a draw walk is over; an invalidation that came meanwhile takes effect.
    void endDrawing();
    /// Forgets the packets; those that haven't run yet draw nothing any more.
    void dropPackets();

protected:
    void traverseContent(GsTraversalRequest& request, uint8_t inside) override;
    /// A node around the drawable itself, or around the id of a drawable that is opened when needed.
    explicit GsStdNode(ZxGiDrawable* drawable);
    explicit GsStdNode(ZxDbObjectId id);
    explicit GsStdNode(std::unique_ptr<GsStdNodeImp> imp);

    GsStdNodeImp& stdImp() const noexcept { return static_cast<GsStdNodeImp&>(imp()); }
};
