#pragma once

#include "common/GsChangeCounter.h"
#include "common/GsDoor.h"
#include "common/GsPtr.h"
#include "common/GsRefCounted.h"
#include "host/ZxGeMatrix3d.h"
#include "model/GsCache.h"
#include "model/regeneration/GsRegenPacket.h"
#include "scene/GsChangeRecord.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewIdSets.h"
#include "styles/GsVisualStyle.h"

#include <cstdint>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <set>
#include <vector>

class GsHighlightDrawable;
class GsHighlightTree;
class GsPartialVisualStyle;
class GsModelObserver;
class GsViewState;
class GsViewAction;
class QorViewportDraw;
class QorWorldDraw;
class GsBackgroundNode;
class GsVisualStyleNode;
class ZxGsModelReactor;
class GsSectioning;
struct GsHighlightLook;
struct GsHighlightTarget;

/// What a model keeps for each view that shows it: the pair of draw adapters through which its entities draw for that
/// view.
struct ViewWorldDrawPair {
    GsModelObserver* view = nullptr;
    std::unique_ptr<QorWorldDraw> worldDraw;
    std::unique_ptr<QorViewportDraw> viewportDraw;
    uint32_t attachCount = 1;
    bool active = true; // only active views hear of invalid render types

    ViewWorldDrawPair();
    ~ViewWorldDrawPair();
};

/// A collection of host drawables that views show together. It owns their scene nodes through its cache, hears of every
/// change from the host, and tells its nodes and views what to draw again. Made by the kernel, counted. Main thread;
/// the bodies of the highlight operations may also run on the highlight thread.
class GsModel : public GsSceneModel, public GsRefCounted, public GsHostMade {
public:
    GsModel(RenderType type, ZxDbDatabase* database, ZxGsOpenDrawable open, ZxGsCloseDrawable close);
    ~GsModel() override;

    ZxGsGraphicsKernel* graphicsKernel() const override;
    bool addRoot(ZxGiDrawable* drawable) override;
    bool eraseRoot(ZxGiDrawable* drawable) override;
    void notifyAddedById(ZxGiDrawable* drawable, ZxDbObjectId parent) override;
    void notifyAdded(ZxGiDrawable* drawable, ZxGiDrawable* parent) override;
    void notifyModifiedById(ZxGiDrawable* drawable, ZxDbObjectId parent, uint32_t changeFlags) override;
    void notifyModified(ZxGiDrawable* drawable, ZxGiDrawable* parent, uint32_t changeFlags) override;
    void notifyModifiedByIdAll(ZxGiDrawable* drawable, ZxDbObjectId parent) override;
    void notifyModifiedAll(ZxGiDrawable* drawable, ZxGiDrawable* parent) override;
    void notifyErasedById(ZxGiDrawable* drawable, ZxDbObjectId parent) override;
    void notifyErased(ZxGiDrawable* drawable, ZxGiDrawable* parent) override;
    void slot12() override {}
    void setTransform(const ZxGeMatrix3d& matrix) override;
    ZxGeMatrix3d transform() const override { return m_transform; }
    void slot15() override {}
    void invalidate(InvalidationHint hint) override { invalidateImpl(hint, false); }
    void setViewFlag(uint8_t on) override;
    void setVisualStyle(const ZxGiVisualStyle& style) override;
    void setVisualStyleId(ZxDbObjectId id) override;
    bool getVisualStyle(ZxGiVisualStyle& style) const override;
    ZxDbObjectId visualStyleId() const override { return m_visualStyleId; }
    /// Back to the view's own style.
    void clearVisualStyle();
    void setBackgroundId(ZxDbObjectId id) override;
    ZxDbObjectId backgroundId() const override { return m_backgroundId; }
    void setHighlightFlag(uint8_t on) override;
    uint8_t highlightFlag() const override { return m_highlightFlag; }
    void setSectionEnabled(uint8_t on) override;
    uint8_t isSectionEnabled() const override { return m_sectionEnabled; }
    bool setSectionWithLimits(const ZxArray<ZxGePoint3d>& points, const ZxGeVector3d& normal, double front,
                              double back) override;
    bool setSection(const ZxArray<ZxGePoint3d>& points, const ZxGeVector3d& normal) override;
    void setSectionVisualStyleId(ZxDbObjectId id) override;
    RenderType renderType() const override { return m_renderType; }
    double shadowPlaneLocation() const override { return m_shadowPlaneLocation; }
    void setShadowPlaneLocation(double height) override;
    void setMarksViewsOnChange(uint8_t on) override;
    uint8_t marksViewsOnChange() const override { return m_marksViewsOnChange; }
    void reorderChild(ZxGiDrawable* child, ZxGiDrawable* anchor, ZxGiDrawable* parent, uint32_t mode) override;
    bool drawableExtents(ZxGiDrawable* drawable, ZxGePoint3d& min, ZxGePoint3d& max) override;
    void setRegenScale(double scale) override;
    double regenScale() const override { return m_regenScale; }
    void setViewSwitch(uint8_t on) override;
    uint8_t viewSwitch() const override { return m_viewSwitch; }
    void setRegenSwitch(uint8_t on) override;
    uint8_t regenSwitch() const override { return m_regenSwitch; }

    void setViewMode(uint32_t mode) override;
    bool sharesRenderTypeWith(const ZxArray<ZxGsModel*>& models) const override;
    void setOrderValue(uint32_t value) override;
    uint32_t orderValue() const override { return m_orderValue; }
    bool setObjectVisualStyleOverride(const ZxGiVisualStyle& a, const ZxGiVisualStyle& b,
                                      ZxGiDrawable* object) override;
    bool removeObjectVisualStyleOverride(ZxGiDrawable* object) override;
    void setViewActive(ZxGsView* view, uint8_t active) override;
    ZxGiDrawable* createHighlightDrawable(ZxGsNode* node, int64_t marker, uint32_t style, ZxGsView* view) override;
    void destroyHighlightDrawable(ZxGiDrawable* drawable) override;
    bool highlight(ZxGsNode* node, int64_t key, GS::HighlightStyle style, ZxGsView* view, uint8_t useDeviceSettings,
                   uint8_t flag) override;
    bool unhighlight(int64_t key, ZxGsView* view) override;
    void unhighlightAll(ZxGsView* view) override;
    bool highlightPath(const ZxArray<ZxGsDrawableLink>& links, int64_t marker, GS::HighlightStyle style, ZxGsView* view,
                       uint8_t useDeviceSettings, uint8_t flag) override;
    bool unhighlightPath(const ZxArray<ZxGsDrawableLink>& links, int64_t marker, ZxGsView* view) override;
    bool isPathHighlighted(const ZxArray<ZxGsDrawableLink>& links, const int64_t* marker, ZxGsView* view) override;
    bool isPathHighlightedInView(const ZxArray<ZxGsDrawableLink>& links, const int64_t* marker,
                                 ZxGsView* view) override;
    bool setPathHighlightTarget(int64_t key, ZxGiDrawable* drawable, ZxGsView* view) override;
    void setStoredFlag(uint8_t on) override { m_storedFlag = on; }
    void setRefreshScale(double scale) override;
    double refreshScale() const override { return m_refreshScale; }
    void invalidateEx(InvalidationHint hint, bool flag) override { invalidateImpl(hint, flag); }

    virtual void addModelReactor(ZxGsModelReactor* reactor);
    virtual void removeModelReactor(ZxGsModelReactor* reactor);

    /// A view starts to show the model; each further attach of the same view only counts.
    bool attachView(GsModelObserver& view);
    bool detachView(GsModelObserver& view);
    /// Before detachView: the draw thread drops what it keeps of a sprite model for the view.
    void detachSpriteView(GsModelObserver& view);
    ViewWorldDrawPair* findViewEntry(const GsViewState& view) const;
    const std::vector<std::unique_ptr<ViewWorldDrawPair>>& viewEntries() const { return m_views; }

    void invalidateImpl(InvalidationHint hint, bool flag);
    void invalidateViews() override;
    /// Has every active view draw the model's render type again.
    void invalidateNodes(InvalidationHint hint, bool flag);
    void refreshViews(bool alsoInvalidateViews);
    void markViewsChanged();
    /// The views draw a child again that hasn't changed itself.
    void redrawChild(GsNode& parent, GsNode& child) {
        notifyViewsOfChange(parent, child, GsChangeRecord::kRedrawn, nullptr);
    }
    /// Queues an action on every attached view; the function makes one for a view, or none.
    void postViewAction(const std::function<std::unique_ptr<GsViewAction>(GsModelObserver&)>& create);

    GsCache& cache() { return m_cache; }
    void addNodeToCache(GsNode& node, bool isNew = false) override;
    /// As eraseRoot, also when the drawable has gone.
    bool eraseRootNode(GsNode& node);
    /// Whether the node was added as a root and not erased since.
    bool isRoot(const GsNode& node) const;

    /// Null for what is highlighted in all views.
    GsHighlightDrawable* highlightDrawableForView(const ZxGsView* view) const;
    GsLocaleStrategy* localeStrategy() override;
    void updateToleranceForView(GsModelObserver& view);

    void closeObject(ZxGiDrawable* drawable) override;
    /// The host has closed the drawing while the model still stands.
    void forgetDatabase();

    const GsVisualStyle& ownVisualStyle() const { return m_visualStyle; }
    bool hasVisualStyle() const { return m_hasVisualStyle; }
    GsNode* visualStyleNode() const { return m_visualStyleNode.get(); }
    uint64_t visualStyleStamp() const { return m_visualStyleStamp; }
    /// Null when the object is gone.
    GsBackgroundNode* backgroundNode();
    const GsSectioning& section() const { return *m_section; }
    GsPartialVisualStyle* objectVisualStyleOverride(ZxDbObjectId id) const;
    bool hasVisualStyleOverrides() const noexcept { return !m_objectStyles.empty(); }
    /// This one and all others that may name a layer, a linetype or their like of its drawing.
    std::vector<GsModel*> modelsOfDrawing();
    /// Of the latest change to what the model shows; moving it as a whole is none.
    uint64_t contentStamp() const { return m_contentStamp; }
    /// A view has shown all that had changed by then.
    void noteShown(uint64_t stamp) { m_knownMove = stamp; }
    uint64_t transformStamp() const { return m_transformStamp; }
    uint32_t viewMode() const { return m_viewMode; }
    bool storedFlag() const { return m_storedFlag != 0; }
    /// Whether invalidateViews ran since the last call of clearViewsInvalidated.
    bool viewsInvalidated() const { return m_viewsInvalidated; }
    void clearViewsInvalidated() { m_viewsInvalidated = false; }
    GsViewIdSets& layerIdSets() { return m_layerIdSets; }
    /// Objects that are to be reported as modified before the next update; the view takes and empties the list.
    std::vector<ZxDbObjectId>& renotificationQueue() { return m_renotificationQueue; }
    /// For those who may outlive the model.
    const GsPtr<GsModelHandle>& handle() const { return m_handle; }
    const std::set<ZxDbObjectId>& dimmingExclusions() const { return m_dimmingExclusions; }
    bool isDimmingExclusionMarked() const { return m_dimmingExclusionMarked; }
    void setDimmingExclusions(std::set<ZxDbObjectId> ids);

    /// Links a new child node under its parent's node and tells the views.
    void addChildNode(ZxGiDrawable& drawable, GsNode& parent);
    /// The child that an entity belongs in front of when it comes back after an erase; null for new entities.
    GsNode* successorInBlock(ZxDbObjectId entity, const GsNode& parent);
    void applyModification(ZxGiDrawable& drawable, GsNode* parent, uint32_t changeFlags);

private:
    bool reactorsAgree(bool (ZxGsModelReactor::*ask)(ZxGsModel*, ZxGiDrawable*, ZxDbObjectId), ZxGiDrawable* drawable,
                       ZxDbObjectId parent);
    bool reactorsAgree(bool (ZxGsModelReactor::*ask)(ZxGsModel*, ZxGiDrawable*, ZxGiDrawable*), ZxGiDrawable* drawable,
                       ZxGiDrawable* parent);
    bool isWithoutChange(const ZxGiDrawable* drawable) const;
    /// Whether an added drawable still needs a node.
    bool isNewDrawable(ZxGiDrawable* drawable);
    void modifyNode(ZxGiDrawable& drawable, GsNode& node, GsNode* parent, uint32_t changeFlags);
    void applyErase(ZxGiDrawable& drawable, ZxGiDrawable* parent, GsNode& node);
    void detachChildNode(GsNode& node, GsNode* parent, bool referentsToo, const GsBounds& bounds);
    void notifyViewsOfChange(GsNode& parent, GsNode& node, GsChangeRecord::Detail change, const GsBounds* bounds);
    void redrawReferents(ZxDbObjectId broughtBack);
    void noteErasedLook(ZxDbObjectId id, InvalidationHint hint);
    void postLayerAdded(const ZxGiDrawable& layer);
    void dropRoot(GsNode& node);
    bool losesNodesWithModel(const GsNode& node) const;
    void redrawInOtherModels(const GsNode& node) const;
    /// The model no longer shows the node.
    void leaveNode(GsNode& node);
    bool applySection(const ZxArray<ZxGePoint3d>& points, const ZxGeVector3d& normal);
    /// Passes a hint to all nodes and, when any of them changed, has the views draw again.
    void stampChange(uint64_t GsModel::*stamp);
    void stampAgain(uint64_t GsModel::*stamp);
    void changeObjectStyle(const ZxGiDrawable& object);

    // Highlighting (highlight/GsModelHighlight.cpp).
    GsHighlightTree* highlightTree(const ZxGsView* view) const;
    GsHighlightLook highlightLook(GS::HighlightStyle style, ZxGsView* view, bool useDeviceSettings,
                                  bool rollover) const;
    std::vector<GsHighlightTarget> highlightPathOf(const ZxArray<ZxGsDrawableLink>& links);
    void redrawHighlights(const ZxGsView* view);

    GsCache m_cache;
    double m_regenScale = 1.0;
    uint8_t m_viewSwitch = 0;
    uint8_t m_regenSwitch = 1;
    RenderType m_renderType;
    uint32_t m_viewMode = 2;
    std::vector<std::unique_ptr<ViewWorldDrawPair>> m_views; // in attach order
    ZxGeMatrix3d m_transform;
    bool m_modifying = false;                  // modified notifications are ignored meanwhile
    const ZxGiDrawable* m_closing = nullptr;   // notifications about it are ignored
    std::map<GsNode*, int32_t> m_roots;        // how often each was added, one reference for each time
    std::vector<ZxGsModelReactor*> m_reactors; // not owned
    std::set<ZxDbObjectId> m_dimmingExclusions;
    std::set<ZxDbObjectId> m_erasedLooks;                               // layers, styles, images... that may come back
    std::multimap<ZxDbObjectId, GsHandleTo<GsNode>> m_erasedReferences; // from what may come back to what named it
    std::set<const ZxDbDatabase*> m_otherDrawings;                      // that something shown belongs to
    /// Stamp of the latest move in a drawing order that it was told of or may have shown.
    uint64_t m_knownMove = GsChangeCounter::next();
    bool m_dimmingExclusionMarked = false;
    uint8_t m_highlightFlag;
    GsVisualStyle m_visualStyle;
    bool m_hasVisualStyle = false;
    ZxDbObjectId m_visualStyleId;
    GsPtr<GsNode> m_visualStyleNode;
    uint64_t m_visualStyleStamp = 0; ///< of the latest change, also back to no style
    ZxDbObjectId m_backgroundId;
    GsPtr<GsBackgroundNode> m_backgroundNode;
    double m_shadowPlaneLocation = 0;
    std::map<ZxDbObjectId, GsPtr<GsPartialVisualStyle>> m_objectStyles; // equal ones are shared
    uint32_t m_orderValue = 0xFFFFFFFF;
    std::unique_ptr<GsSectioning> m_section;
    uint8_t m_sectionEnabled = 0;
    uint8_t m_storedFlag = 0;
    GsPtr<GsModelHandle> m_handle;
    uint8_t m_marksViewsOnChange = 1;
    std::vector<ZxDbObjectId> m_renotificationQueue;
    uint64_t m_contentStamp = 0;
    uint64_t m_transformStamp = 0;
    double m_refreshScale = 1.0;
    GsPtr<GsLocaleStrategy> m_localeStrategy;
    double m_displayTolerance = std::numeric_limits<double>::max();
    double m_tolerancePixelSize = std::numeric_limits<double>::max();
    GsModelObserver* m_toleranceView = nullptr;
    bool m_fullRegenerationPending = false;
    GsViewIdSets m_layerIdSets;
    bool m_viewsInvalidated = true;
    std::vector<GsHighlightDrawable*> m_highlightDrawables; // the host's, until it gives them back
};

/// Every model of a scene is one.
inline GsModel* toGsModel(GsSceneModel* model) { return static_cast<GsModel*>(model); }
