#pragma once

#include "common/GsPtr.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGsNode.h"
#include "scene/GsDrawable.h"
#include "scene/GsNodeFlags.h"
#include "scene/GsNodeImp.h"

#include <cstdint>
#include <memory>
#include <vector>

class GsChangeRecord;
class GsHighlightDrawable;
class GsMergedShapes;
class GsSceneModel;
class GsAttributeContainer;
class GsContainer;
class GsViewState;
class ZxGeMatrix3d;
class ZxGiDrawable;
struct GsTraversalRequest;

/// The scene node of one host drawable: the handle that the host keeps, and a drawable that sits in containers and is
/// drawn, visited and counted. The model's cache, parents and containers hold references. All state sits in a record of
/// the node's kind. Main thread, except for the counting.
class GsNode : public ZxGsNode, public GsDrawable {
public:
    /// How a view asks single nodes to let go of what it draws.
    enum InvalidationHint : uint32_t { kHintAll = 0, kHintPartial = 1, kHintViewChanged = 2 };

    explicit GsNode(ZxDbObjectId id);
    ~GsNode() override;

    /// The open drawable, or null while only an id is held.
    virtual ZxGiDrawable* drawable() const;
    virtual void detachDrawable();
    virtual void setValid();
    /// Takes a new change stamp and tells the views of the node's models.
    virtual void touch();
    /// A hint that came in through the model (ZxGsModel::InvalidationHint). Answers whether the node changed.
    virtual bool invalidateForModelHint(uint32_t hint, void* argument, bool groupMembersToo);
    virtual bool invalidateForHint(uint32_t hint, void* argument);
    virtual void invalidateForNodeHint(InvalidationHint hint, void* argument);
    virtual void invalidateSelf(uint32_t mode);
    virtual void clearValid();
    /// Makes the drawable available. Without a model the one bound to the object's database serves. Mode 1 opens
    /// erased objects too.
    virtual bool openDrawable(GsSceneModel* model, uint8_t mode);
    virtual void closeDrawable(GsSceneModel* model);
    /// Whoever draws a drawable inside another has it open: while the scope lasts, a node that has
    /// to ask it need not have it opened.
    class LentDrawable {
    public:
        LentDrawable(GsNode& node, ZxGiDrawable& drawable);
        ~LentDrawable();
        LentDrawable(const LentDrawable&) = delete;

    private:
        GsNode& m_node;
        uint64_t m_formerWord = 0; ///< 0: the node has it by itself
    };
    virtual bool needsViewportDraw() const { return false; }
    virtual void setNeedsViewportDraw(bool) {}
    virtual bool viewportDrawSuppressed() const { return false; }
    virtual bool isBlockReference() const { return false; }
    /// Draws along a path: the record says whether to draw the whole node, to go on into its children, or to go on
    /// with the next record's node.
    virtual void drawPath(GsViewState&, const GsChangeRecord&) {}
    virtual bool canHaveChildren() const { return false; }
    virtual void addChild(GsNode&) {}
    virtual void removeChild(GsNode&) {}
    virtual bool moveChild(GsNode&, GsNode*, uint32_t) { return false; }
    virtual bool queryChildren() const { return false; }
    virtual bool hasBeenDrawn() const { return false; }
    virtual bool hasViewportDraw() const { return false; }
    virtual bool isRoot() const { return false; }
    /// Appends the triangle strips of the results.
    virtual void selectTristrips(GsDrawableList&) const {}
    virtual void selectRenderBuffers(GsDrawableList&) const {}
    virtual bool referencesDrawable(const GsDrawable&) const { return false; }
    virtual GsDrawable* findChildByType(uint32_t) const { return nullptr; }
    /// The node that stands in the host's paths for this one: a highlight is drawn for another node.
    virtual GsNode* pathNode() { return this; }
    virtual void detach();
    virtual bool regenerate(GsViewState&) { return false; }
    /// What an entity says about itself, and the container of what it draws; null for other nodes.
    virtual GsAttributeContainer* worldResults() const { return nullptr; }
    /// What the entity has said about picks of all that it draws.
    virtual int64_t selectionMarker() const { return 0; }
    virtual bool selectionGeom() const { return false; }
    virtual GsContainer* childContainer() const { return nullptr; }
    enum ContainerIndex : int32_t { kNotPlaced = -1, kNeverIndexed = -2 };
    /// An entity's place in the indexed container that holds it.
    int32_t containerIndex = kNotPlaced;
    /// Also true without an object of a database.
    bool isInWorkingDatabase() const;

    void addTransformedBounds(GsBounds&, MatrixStack&) const override {}
    void addBounds(GsBounds&) const override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::Node; }
    std::string className() const override { return "GsNode"; }
    void accept(GsVisitor& visitor) override;

    uint32_t flags() const noexcept { return m_imp->flags; }
    uint32_t flags2() const noexcept { return m_imp->flags2; }
    bool hasFlag(uint32_t flag) const noexcept { return (m_imp->flags & flag) != 0; }
    bool hasFlag2(uint32_t flag) const noexcept { return (m_imp->flags2 & flag) != 0; }
    void setFlag(uint32_t flag, bool on = true) noexcept {
        m_imp->flags = on ? m_imp->flags | flag : m_imp->flags & ~flag;
    }
    void setFlag2(uint32_t flag, bool on = true) noexcept {
        m_imp->flags2 = on ? m_imp->flags2 | flag : m_imp->flags2 & ~flag;
    }
    bool isValid() const noexcept { return hasFlag(GsNodeFlag::kValid); }
    /// When the node last changed, on the global change counter.
    uint64_t changeStamp() const noexcept { return m_imp->changeStamp; }

    /// The object id: the stored one, or that of the open drawable.
    ZxDbObjectId objectId() const;
    /// Holds a persistent drawable by its id from now on.
    void takeObjectId(bool keepPointer);
    /// Brings a stored id up to date with the drawable's own.
    void refreshDrawableId(const ZxGiDrawable& drawable);
    /// The drawable's address or, while it is held by id and not open, the id. Names the drawable in callbacks.
    uint64_t drawableWord() const noexcept { return m_imp->drawableWord; }

    void addModel(GsSceneModel* model);
    void removeModel(GsSceneModel* model);
    bool hasModel(const GsSceneModel* model) const;
    bool belongsOnlyTo(const GsSceneModel* model) const;
    void collectModels(std::vector<GsSceneModel*>& models) const;
    void invalidateModelViews();
    /// The drawable is erased, or a model that showed it is gone: when no other model shows it, the node leaves the
    /// registry and lets go of its drawable.
    void onErased();

    /// The node's instances, one for each place in each view. They enter, each once, and leave by themselves.
    void addInstance(GsNodeInstance* instance);
    void removeInstance(GsNodeInstance* instance);
    /// Ends all instances; the views make new ones when they draw the node again.
    void releaseInstances();
    GsNodeInstance* findInstance(const GsViewState& view) const;
    /// The one below an instance of the parent node.
    GsNodeInstance* findInstance(const GsNodeInstance& parent) const;
    /// The instance whose own path through the nodes is the given one (root first); any instance for an empty path.
    GsNodeInstance* findInstanceForPath(const GsViewState& view, const std::vector<GsNode*>& path) const;

    /// With what the entity's lines are drawn while one entity draws those of several; else null.
    virtual GsMergedShapes* mergedShapes() const { return nullptr; }
    /// The node whose instances show this one: the lines of several entities can be drawn by one of them.
    virtual GsNode& shownBy() { return *this; }
    const GsPointerSetOf<GsNodeInstance>& instances() const noexcept { return m_imp->instances; }
    bool hasInstances() const noexcept { return !m_imp->instances.empty(); }
    bool hasOneInstance() const noexcept { return m_imp->instances.size() == 1; }
    /// The pointer may be that of an instance which is gone.
    bool hasInstance(const GsNodeInstance* instance) const;

    /// Whether a regeneration is under way on other threads, or done and not yet taken over.
    virtual bool isAwaitingResults() const { return false; }

    /// The matrix that maps the unit cube onto a box around the node's triangle strips. Body: model/fitOrientedBox.cpp.
    bool fitTristrips(ZxGeMatrix3d& box) const;

protected:
    explicit GsNode(std::unique_ptr<GsNodeImp> imp) noexcept : m_imp(std::move(imp)) {}

    /// Tells a host that walks the scene about the node and what is in it, when the view shows it.
    void reportTo(GsTraversalRequest& request, uint8_t inside);
    virtual void traverseContent(GsTraversalRequest&, uint8_t) {}

    GsNodeImp& imp() const noexcept { return *m_imp; }
    void takeNewStamp() noexcept { m_imp->changeStamp = GsChangeCounter::next(); }

private:
    friend void setNodeForDrawable(const ZxGiDrawable* drawable, GsNode* node);
    friend void eraseRegistryNode(GsNode* node);

    void letGoOfDrawable();

    const std::unique_ptr<GsNodeImp> m_imp;
    const ZxGiDrawable* m_registeredFor = nullptr; // whose entry of the registry names this node
};
