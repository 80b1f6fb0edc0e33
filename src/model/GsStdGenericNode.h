#pragma once

#include "drawables/primitives/GsMergedShapes.h"
#include "model/GsStdNode.h"

#include <atomic>

class GsModel;
class GsAttributeContainer;
class GsContainer;
class GsEntityTraits;
class GsFormerEntity;
class GsNodeDrawScope;
class GsViewportDrawContainer;
class QorWorldDraw;
struct GsAttributeState;
struct GsEntityClass;

/// The node of an ordinary host entity. It keeps what the entity drew as three result sets - attributes, geometry and
/// child nodes, and the viewport-dependent rest - and decides on every draw of a view whether to reuse its render
/// instances, to replay the results or to ask the entity again. Main thread, inside one view's draw walk.
class GsStdGenericNode : public GsStdNode {
public:
    /// A node for an id when the drawable is persistent and has one, else around the drawable itself.
    static GsPtr<GsStdGenericNode> create(ZxGiDrawable& drawable);
    ~GsStdGenericNode() override;

    bool invalidateForModelHint(uint32_t hint, void* argument, bool groupMembersToo) override;
    bool invalidateForHint(uint32_t hint, void* argument) override;
    /// Whether there ever was an entity that is drawn anew for what a view shows.
    static bool doSomeFollowViews() { return s_someFollowViews.load(std::memory_order_relaxed); }
    void invalidateForNodeHint(InvalidationHint hint, void* argument) override;
    void drawPath(GsViewState& view, const GsChangeRecord& step) override;
    bool canHaveChildren() const override;
    void addChild(GsNode& node) override;
    void removeChild(GsNode& node) override;
    bool moveChild(GsNode& node, GsNode* anchor, uint32_t position) override;
    bool queryChildren() const override;
    void selectTristrips(GsDrawableList& found) const override;
    void selectRenderBuffers(GsDrawableList& found) const override;
    bool referencesDrawable(const GsDrawable& drawable) const override;
    GsDrawable* findChildByType(uint32_t code) const override;
    void detach() override;
    void detachDrawable() override;
    void invalidateSelf(uint32_t mode) override;
    bool regenerate(GsViewState& view) override;
    void setHasViewportDraw(bool on) override;
    void releaseResults() override;
    void traverseResults(GsTraversalRequest& request, uint8_t inside) override;
    void traverseViewportResults(GsTraversalRequest& request) override;

    GsAttributeContainer* worldResults() const final { return genericImp().worldResults.get(); }
    int64_t selectionMarker() const final { return genericImp().selectionMarker; }
    bool selectionGeom() const final { return genericImp().selectionGeom; }
    /// The geometry: a container, or a single drawable when the node is flagged so. Null for members of a group.
    GsDrawable* children() const { return genericImp().children.get(); }
    GsContainer* childContainer() const override;
    GsMergedShapes* mergedShapes() const final { return genericImp().mergedShapes.get(); }
    GsNode& shownBy() override;
    /// The entities become one to draw, for each kind of their shapes; a single one stays what it is.
    static void mergeShapes(std::vector<std::vector<GsMergedShapes::Part>> kinds);
    /// Draws its lines by itself again; those around it stay merged and are drawn anew. An entity that isn't changing
    /// itself has to be, too.
    void leaveMergedShapes(bool isChanging = true);
    /// Draws at the place that the node has among its siblings, after the walk has gone on.
    void drawInPlaceOf(GsViewState& view);
    /// Whether there is a node among the children that no other model has.
    bool holdsNodeOnlyOf(const GsModel& model) const;
    GsViewportDrawContainer* viewportResults() const { return genericImp().viewportResults.get(); }
    void acceptViewportResults(GsVisitor& visitor);

    virtual void invalidateForViewHint(InvalidationHint hint, void* argument, GsModel* model);
    /// Drops what the entity drew for one view.
    void dropResultsFor(const GsViewState& view);
    /// Asks the entity to draw itself into new results, at once.
    virtual void regenerateNow(GsViewState& view);
    /// Takes what finished packets brought and issues new ones for what is out of date.
    virtual void regenerateByPacket(GsViewState& view);
    /// Lets a drawable draw now, for the next walk: it may be gone by then.
    /// False when only a walk can draw it.
    bool recordForWalk(GsViewState& view);
    virtual void drawResults(GsViewState& view);
    bool isLeftOutOfPlot(const GsViewState& view) const;
    virtual void replayResults(GsViewState& view);
    virtual void drawViewportResults(GsViewState& view);

    void draw(GsViewState& view) override;
    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    void addBounds(GsBounds& bounds) const final { bounds.add(boundsOfResults()); }
    GsBounds bounds() const final { return boundsOfResults(); }
    const GsBounds& boundsOfResults() const {
        if (hasFlag2(GsNodeFlag2::kBoundsStale))
            const_cast<GsStdGenericNode*>(this)->computeBounds();
        return m_bounds;
    }
    /// Something in the node has another size.
    void outdateBounds();
    uint32_t drawableType() const noexcept override { return GsDrawableType::StdGenericNode; }
    std::string className() const override { return "GsStdGenericNode"; }
    void accept(GsVisitor& visitor) override;

protected:
    GsStdGenericNode(ZxGiDrawable& drawable, uint32_t flags);

private:
    static inline std::atomic<bool> s_someFollowViews{false};
    void setRegenEveryDraw();
    /// Nobody has changed the entity. The view that draws it in its only place there misses nothing of it; may be null.
    void drawAnew(const GsViewState* drawing);
    class OpenScope;
    GsStdGenericNodeImp& genericImp() const noexcept { return static_cast<GsStdGenericNodeImp&>(imp()); }

    /// The drawable is gone, what it drew isn't.
    bool outlivesDrawable() const;
    /// Lines that are held back have been found fit to be gathered.
    void drawWorldChildren(GsViewState& view, bool areHeldBack = false);
    void forgetCameraDependence(GsViewState& view);
    void mergeBrokenShapes(GsViewState& view);
    /// It and all that are drawn with it go their own ways until they are merged anew.
    void splitMergedShapes();
    /// Others draw what was merged from here on. The block's other places, in other views and models, have to look
    /// through all of it: a change that they know of tells them of one entity only.
    void redrawOtherPlaces(GsViewState& view);
    /// Tells merged lines how they look here. False when one mesh can't show them all any more.
    bool findLooks(GsMergedShapes& lines, GsViewState& view);
    bool isDrawnByAnother() { return &shownBy() != this; }
    void regenerateOrDraw(GsViewState& view);
    void computeBounds();
    /// Results that have just been recorded know their size.
    void measureResults(bool areJustRecorded = false);
    /// The nodes that this one is part of have to measure anew.
    void outdateBoundsOfParents();
    void outdateBoundsAbove(const GsViewState& view);
    /// Takes over what the entity says about itself. False when nothing of it is to be recorded.
    bool applyAttributeFlags(uint32_t attributeFlags, GsViewState& view);
    void setEntityClass(const GsEntityClass& entityClass);
    /// Records what the drawable says about itself. Answers the former entity that has said the same, whose attributes
    /// then are in force: there is nothing new to record. The neighbour's are from the beginning; it may be null.
    const GsFormerEntity* recordAttributes(const OpenScope& open, GsViewState& view, GsEntityTraits& traits,
                                           const GsFormerEntity* neighbour);
    void rebuildWorldResults(GsViewState& view);
    void drawWorldResults(GsViewState& view);
    /// What follows from the attributes once they are in force.
    void settleWorldResults(GsViewState& view);
    void finishWorldResults(GsViewState& view, GsPtr<GsAttributeContainer> results);
    /// Lets the entity draw its geometry, in one of the ways that its flags ask for. False when that was broken off.
    /// The attributes in force may be known already, else null.
    bool recordGeometry(GsViewState& view, const OpenScope& open, const GsAttributeState* known, bool& isHeldBack);
    /// Brings the recorded geometry into the form in which it is kept.
    void finishChildren(GsViewState& view, GsPtr<GsContainer> container);
    /// When there is just one, the node needs no container: what was said before it was drawn joins what the entity
    /// says about itself. False for others.
    bool holdOnlyChild(GsViewState& view, const GsContainer& container);
    GsViewportDrawContainer& viewportResultsForWrite();
    void queueNodeRegen(GsViewState& view, uint32_t kind);
    void consume(GsViewState& view, GsRegenPacket& packet, GsNodeDrawScope& scope);
    void consumeViewportList(GsViewState& view, const GsRegenPacket& packet);

    GsBounds m_bounds; // of all results; up to date unless flagged
};
