/*
 * Keeps the nodes that are shown together, the views that show them and the settings that hold for
 * both. Roots are counted and enter through addRoot, other nodes join the cache as they are found,
 * and every attached view gets its own pair of recording adapters. A change travels the other way:
 * a setter stores its value, takes a new stamp or invalidates the cached nodes, and then refreshes
 * the active views. Calls that would disturb a walk go through waits first and return if it has
 * put them off. At the end the views are told first, then the nodes leave, then the global
 * registries.
 */
#include "model/GsModel.h"

#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"
#include "common/GsChangeCounter.h"
#include "common/GsGlobals.h"
#include "drawables/attributes/GsPartialVisualStyle.h"
#include "drawthread/GsDrawThread.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxGeContext.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "images/GsRasterImageRegistry.h"
#include "model/GsModelObserver.h"
#include "model/GsStdGenericNode.h"
#include "model/attributes/GsBackgroundNode.h"
#include "model/attributes/GsViewportNode.h"
#include "model/attributes/GsVisualStyleNode.h"
#include "model/highlight/GsHighlightDrawable.h"
#include "model/highlight/GsStdHighlightNode.h"
#include "model/regeneration/GsMainThread.h"
#include "model/regeneration/GsRegenPacket.h"
#include "render/geometry/ALocale.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsViewAction.h"
#include "scene/state/GsSectioning.h"
#include "threads/GsHighlightThread.h"
#include "worlds/GsLocaleStrategy.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Defined here, where QorWorldDraw and QorViewportDraw are complete, as the owning pointers need
// it to delete them.
ViewWorldDrawPair::ViewWorldDrawPair() = default;
ViewWorldDrawPair::~ViewWorldDrawPair() = default;

GsModel::GsModel(RenderType type, ZxDbDatabase* database, ZxGsOpenDrawable open, ZxGsCloseDrawable close)
    : GsSceneModel(database, open, close), GsHostMade(this), m_renderType(type), m_highlightFlag(type == kHighlight),
      m_section(std::make_unique<GsSectioning>()), m_handle(new GsModelHandle(this)) {
    GsGlobals::get().models.insert(this);
    // The images are registered under the database's key. The release must use the same key, which
    // is why forgetDatabase moves the registration when the database goes.
    GsRasterImageRegistry::get().acquire(GsRasterImageRegistry::keyOf(database), this);
}

GsModel::~GsModel() {
    if (GsHighlightThread* thread = GsGlobals::get().highlightThread)
        thread->synchronize(); // what waits there holds nodes
    // The views must drop their pointers to this model before their entries, with the adapters in
    // them, are destroyed.
    for (const auto& entry : m_views)
        entry->view->forgetModel(this);
    m_views.clear();
    // The handle may outlive the model; whoever still holds it finds null from here on.
    m_handle->model = nullptr;

    // addRoot took one reference for each time that it was called, so a root with a count of 3 is
    // released three times.
    for (auto& [node, count] : m_roots) {
        for (; count > 0; --count)
            node->release();
    }
    std::vector<GsNode*> nodes;
    m_cache.getNodeRefs(nodes);
    m_roots.clear();
    std::vector<GsNode*> incomplete;
    // Which nodes will be incomplete is found out before the first one leaves, because leaving
    // changes the models that the question depends on.
    std::ranges::copy_if(nodes, std::back_inserter(incomplete),
                         [&](GsNode* node) { return losesNodesWithModel(*node); });
    for (GsNode* node : nodes)
        leaveNode(*node);
    // Nodes that other models still show are invalidated once all have left, so that they record
    // without what belonged to this model.
    for (GsNode* node : incomplete) {
        redrawInOtherModels(*node);
        node->invalidateSelf(0);
    }
    GsRasterImageRegistry::get().release(GsRasterImageRegistry::keyOf(m_database), this);
    releaseLineStyles(styleGraphKeys, lineStyleKeys);
    GsGlobals::get().models.erase(this);
}

// The registration passes from the database's key to the one for null, so that the release in the
// destructor finds its counterpart after m_database has been cleared.
void GsModel::forgetDatabase() {
    GsRasterImageRegistry& images = GsRasterImageRegistry::get();
    images.release(GsRasterImageRegistry::keyOf(m_database), this);
    m_database = nullptr;
    images.acquire(GsRasterImageRegistry::keyOf(nullptr), this);
}

ZxGsGraphicsKernel* GsModel::graphicsKernel() const { return GsGlobals::get().kernel; }

// Roots

bool GsModel::addRoot(ZxGiDrawable* drawable) {
    if (!drawable)
        return false;
    // True may mean just that the call was put off until the walk is over; the root isn't there
    // yet in that case.
    if (waits(*this, &GsModel::addRoot, drawable))
        return true;
    const GsDoor door;
    GsNode* node = findNodeForDrawable(drawable);
    GsPtr<GsNode> made;
    // A node of another kind may be attached to the drawable already. It can't serve as a root, so
    // a standard node is made and attached in its place.
    if (!node || !node->isKindOf(GsDrawableType::StdNode)) {
        if (auto* highlights = dynamic_cast<GsHighlightDrawable*>(drawable))
            made = GsStdHighlightNode::create(*highlights);
        else
            made = GsStdGenericNode::create(*drawable);
        node = made.get();
        attachNodeToDrawable(node, drawable);
    }
    int32_t& count = m_roots[node];
    // The first call makes the node a root, and later ones just count. After two calls of addRoot,
    // eraseRoot must be called twice before the node is dropped.
    if (count == 0) {
        node->addModel(this);
        addNodeToCache(*node);
        node->setFlag(GsNodeFlag::kRoot);
    }
    ++count;
    node->addRef();
    return true;
}

bool GsModel::eraseRoot(ZxGiDrawable* drawable) {
    if (waits(*this, &GsModel::eraseRoot, drawable))
        return true;
    const GsDoor door;
    GsNode* node = findNodeForDrawable(drawable);
    return node && eraseRootNode(*node);
}

bool GsModel::eraseRootNode(GsNode& node) {
    // The release below may give back the last reference, while dropRoot still needs the node.
    const GsPtr<GsNode> alive(&node);
    const auto root = m_roots.find(&node);
    if (root == m_roots.end())
        return false;
    node.release();
    if (--root->second > 0)
        return true;
    // The entry goes before dropRoot, so that isRoot no longer finds the node while it leaves.
    m_roots.erase(root);
    dropRoot(node);
    return true;
}

/// Whether the node stays, for another model that shows it, but holds nodes that only this one has drawn.
bool GsModel::losesNodesWithModel(const GsNode& node) const {
    return node.isKindOf(GsDrawableType::StdGenericNode) && !node.belongsOnlyTo(this) &&
           static_cast<const GsStdGenericNode&>(node).holdsNodeOnlyOf(*this);
}

void GsModel::dropRoot(GsNode& node) {
    std::vector<GsNode*> nodes;
    m_cache.getNodeRefs(nodes);
    // If a cached node still refers to this one, it stays in the model and its cache, and merely
    // loses the mark of a root.
    if (std::ranges::any_of(nodes, [&](const GsNode* other) { return other->referencesDrawable(node); })) {
        node.setFlag(GsNodeFlag::kRoot, false); // it is still shown as a part of another
        markViewsChanged();
        return;
    }
    // Asked before leaveNode, which takes this model off the node and would change the answer.
    const bool incomplete = losesNodesWithModel(node);
    leaveNode(node);
    if (incomplete) {
        redrawInOtherModels(node);
        node.invalidateSelf(0);
    }
    m_cache.remove(node);
    markViewsChanged();
}

void GsModel::leaveNode(GsNode& node) {
    // The model is removed first, so that collectModels yields the other ones. The node keeps the
    // root flag if one of those has it as a root.
    node.removeModel(this);
    node.onErased();
    if (node.drawableType() == GsDrawableType::ViewportNode)
        static_cast<GsViewportNode&>(node).detachViewportBlocks();
    std::vector<GsSceneModel*> others;
    node.collectModels(others);
    node.setFlag(GsNodeFlag::kRoot,
                 std::ranges::any_of(others, [&](GsSceneModel* other) { return toGsModel(other)->isRoot(node); }));
}

// The map's keys are pointers to changeable nodes, hence the cast; the node is merely looked up.
bool GsModel::isRoot(const GsNode& node) const { return m_roots.contains(const_cast<GsNode*>(&node)); }

void GsModel::addNodeToCache(GsNode& node, bool isNew) {
    // With isNew the caller vouches that the node isn't cached yet, which saves the search.
    // Otherwise a node that is there already ends the call, and the views stay valid.
    if (isNew)
        m_cache.append(node);
    else if (m_cache.contains(node))
        return;
    else
        m_cache.add(node);
    if (const ZxDbDatabase* drawing = node.objectId().database(); drawing && drawing != m_database)
        m_otherDrawings.insert(drawing);
    // A new viewport or attribute node shows nothing by itself, so the views are invalidated for
    // the other kinds only.
    const uint32_t type = node.drawableType();
    if (type != GsDrawableType::ViewportNode && !GsDrawableType::isKindOf(type, GsDrawableType::AttributeNode))
        invalidateViews();
}

void GsModel::closeObject(ZxGiDrawable* drawable) {
    if (!m_close || !drawable)
        return;
    // The host may close another object while it closes this one. The outer drawable is put back
    // afterwards, so m_closing names the innermost close under way.
    const ZxGiDrawable* outer = std::exchange(m_closing, drawable);
    GsDoor::callHost([&] { m_close(drawable); });
    m_closing = outer;
}

bool GsModel::drawableExtents(ZxGiDrawable* drawable, ZxGePoint3d& min, ZxGePoint3d& max) {
    const GsNode* node = findNodeForDrawable(drawable);
    if (!node || !node->isKindOf(GsDrawableType::StdGenericNode))
        return false;
    const GsBounds bounds = node->bounds();
    // With empty bounds the answer is false, and min and max keep what the caller had in them.
    if (bounds.isEmpty())
        return false;
    min = {bounds.min[0], bounds.min[1], bounds.min[2]};
    max = {bounds.max[0], bounds.max[1], bounds.max[2]};
    return true;
}

// Views

QorWorldDraw* GsViewState::worldDraw() const noexcept {
    // Null while the view's walk has no adapters.
    return m_walk.adapters ? m_walk.adapters->worldDraw.get() : nullptr;
}

QorViewportDraw* GsViewState::viewportDraw() const noexcept {
    return m_walk.adapters ? m_walk.adapters->viewportDraw.get() : nullptr;
}

bool GsModel::attachView(GsModelObserver& view) {
    // A view that is attached again gets no second entry; its count rises, and detachView takes it
    // down one by one.
    for (const auto& entry : m_views) {
        if (entry->view == &view) {
            ++entry->attachCount;
            return true;
        }
    }
    // localeStrategy() tells the views when the strategy changes, so one that comes later must be
    // given the present one here.
    if (m_localeStrategy)
        view.keepLocaleStrategy(m_localeStrategy.get());
    auto entry = std::make_unique<ViewWorldDrawPair>();
    entry->view = &view;
    entry->worldDraw = std::make_unique<QorWorldDraw>(*this, view);
    entry->viewportDraw = std::make_unique<QorViewportDraw>(*this, view);
    m_views.push_back(std::move(entry));
    GsDrawThread* drawThread = GsGlobals::get().drawThread;
    if (m_renderType == kSprite && view.drawView() && drawThread)
        drawThread->createSpriteSubWorld(view.drawView(), this, m_orderValue);
    return true;
}

bool GsModel::detachView(GsModelObserver& view) {
    const auto entry = std::ranges::find(m_views, &view, &ViewWorldDrawPair::view);
    if (entry == m_views.end())
        return false;
    if (--(*entry)->attachCount > 0)
        return true;
    // Done at the last detach, while the entry still exists: pending actions, layer sets and the
    // tolerance view all refer to the view and must not outlast it.
    view.cancelViewActionsFor(this);
    m_layerIdSets.remove(&view);
    if (m_toleranceView == &view)
        m_toleranceView = nullptr;
    m_views.erase(entry);
    return true;
}

void GsModel::detachSpriteView(GsModelObserver& view) {
    const ViewWorldDrawPair* entry = findViewEntry(view);
    // Applies to the last attachment of a sprite model's view. It must run before detachView,
    // since it needs the entry that detachView removes.
    if (m_renderType != kSprite || !view.drawView() || !entry || entry->attachCount != 1)
        return;
    // Changes that are still waiting go out before the sub-world that they may concern is
    // destroyed.
    view.flushChangePackets();
    if (GsDrawThread* drawThread = GsGlobals::get().drawThread)
        drawThread->destorySpriteSubWorld(view.drawView(), this);
}

ViewWorldDrawPair* GsModel::findViewEntry(const GsViewState& view) const {
    const auto entry = std::ranges::find(m_views, &view, &ViewWorldDrawPair::view);
    // The entry is owned through its own pointer, so the address holds when other views are
    // attached or detached, until this view's last detach.
    return entry == m_views.end() ? nullptr : entry->get();
}

void GsModel::setViewActive(ZxGsView* view, uint8_t active) {
    for (const auto& entry : m_views) {
        // A view that already has the wanted state is passed over, so repeating a call invalidates
        // nothing.
        if (&entry->view->host() != view || entry->active == (active != 0))
            continue;
        entry->active = active != 0;
        if (!entry->active)
            continue;
        entry->view->invalidateRenderType(m_renderType, 0); // it heard of no change meanwhile
        invalidateViews();
    }
}

void GsModel::refreshViews(bool alsoInvalidateViews) {
    // The content stamp is renewed before the views are told. Inactive views are left out here and
    // catch up in setViewActive.
    if (alsoInvalidateViews)
        invalidateViews();
    for (const auto& entry : m_views)
        if (entry->active)
            entry->view->invalidateRenderType(m_renderType, 0);
}

void GsModel::markViewsChanged() {
    if (!m_marksViewsOnChange)
        return;
    for (const auto& entry : m_views)
        if (entry->active)
            entry->view->host().noteModelChange(this);
}

// The factory is asked once for each view, inactive ones included, and can skip a view by
// returning null.
void GsModel::postViewAction(const std::function<std::unique_ptr<GsViewAction>(GsModelObserver&)>& create) {
    for (const auto& entry : m_views)
        if (std::unique_ptr<GsViewAction> action = create(*entry->view))
            entry->view->postViewAction(std::move(action));
}

void GsModel::addModelReactor(ZxGsModelReactor* reactor) { m_reactors.push_back(reactor); }

void GsModel::removeModelReactor(ZxGsModelReactor* reactor) {
    // Removes one entry: a reactor that was added twice has to be removed twice.
    const auto found = std::ranges::find(m_reactors, reactor);
    if (found != m_reactors.end())
        m_reactors.erase(found);
}

// Settings

void GsModel::stampChange(uint64_t GsModel::*stamp) {
    // The stamp to renew is passed as a pointer to a member, so one method serves all settings.
    // What waits answers is ignored, since without a walk this first stamp is enough.
    this->*stamp = GsChangeCounter::next();
    waits(*this, &GsModel::stampAgain, stamp); // a walk under way doesn't show the change yet
}

void GsModel::stampAgain(uint64_t GsModel::*stamp) {
    // The walk may have taken the first stamp as seen while it still drew with the old value. A
    // newer one makes the next walk look again.
    this->*stamp = GsChangeCounter::next();
    refreshViews(m_renderType != kSprite);
}

void GsModel::setTransform(const ZxGeMatrix3d& matrix) {
    if (matrix.isEqualTo(m_transform))
        return;
    m_transform = matrix;
    stampChange(&GsModel::m_transformStamp);
    // For sprites the views are refreshed without a new content stamp.
    refreshViews(m_renderType != kSprite);
}

void GsModel::setViewFlag(uint8_t on) {
    if (std::exchange(m_viewFlag, on) != on)
        invalidateViews();
}

void GsModel::clearVisualStyle() {
    m_visualStyle = GsVisualStyle();
    m_hasVisualStyle = false;
    m_visualStyleId = {};
    m_visualStyleNode = nullptr;
    stampChange(&GsModel::m_visualStyleStamp);
    // Inactive views are invalidated as well, unlike in refreshViews.
    for (const auto& entry : m_views)
        entry->view->invalidateAll();
    invalidateViews();
}

void GsModel::setVisualStyle(const ZxGiVisualStyle& style) {
    GsVisualStyle wanted;
    wanted.setFromVisualStyle(style);
    wanted.ex.setFromVisualStyle(style);
    // The ex part is compared and assigned by itself, as it is filled by itself above. An equal
    // style ends here, without a new stamp.
    if (m_hasVisualStyle && wanted.isEqual(m_visualStyle) && wanted.ex.isEqual(m_visualStyle.ex))
        return;
    // Clearing also drops a style given by id, so the two ways of setting one exclude each other.
    // It takes the stamp and invalidates the views too, which is why nothing more is announced
    // below.
    clearVisualStyle();
    m_visualStyle.assign(wanted);
    m_visualStyle.ex.assign(wanted.ex);
    m_hasVisualStyle = true;
}

void GsModel::setVisualStyleId(ZxDbObjectId id) {
    // The same id is still a change while a style given by value is in force. In that state a null
    // id leads to clearVisualStyle and leaves the model without a style.
    if (id == m_visualStyleId && !m_hasVisualStyle)
        return;
    clearVisualStyle();
    if (id.isNull())
        return;
    m_visualStyleId = id;
    m_visualStyleNode = getOrCreateVisualStyleNode(*this, id);
}

bool GsModel::getVisualStyle(ZxGiVisualStyle& style) const {
    // A style that was set by id isn't reported here: the answer is false and the caller's style
    // stays as it was.
    if (m_hasVisualStyle)
        style = m_visualStyle.toZxGiVisualStyle();
    return m_hasVisualStyle;
}

void GsModel::setBackgroundId(ZxDbObjectId id) {
    if (id == m_backgroundId)
        return;
    // The node of the old id is dropped at once, and backgroundNode() makes the new one when it is
    // first asked for.
    m_backgroundNode = nullptr;
    m_backgroundId = id;
    refreshViews(true);
}

GsBackgroundNode* GsModel::backgroundNode() {
    if (!m_backgroundId.isValid() || m_backgroundId.isEffectivelyErased())
        return nullptr;
    // A node that was erased is replaced although the id is the same, for instance when the object
    // was erased and then restored.
    if (!m_backgroundNode || m_backgroundNode->hasFlag(GsNodeFlag::kErased))
        m_backgroundNode = getOrCreateBackgroundNode(*this, m_backgroundId);
    return m_backgroundNode.get();
}

void GsModel::setHighlightFlag(uint8_t on) {
    if (std::exchange(m_highlightFlag, on) != on)
        invalidate(kHintAll);
}

/// It decides in which world things lie and whether they are lit.
void GsModel::setOrderValue(uint32_t value) {
    if (std::exchange(m_orderValue, value) != value)
        invalidate(kHintAll);
}

void GsModel::setSectionEnabled(uint8_t on) {
    if (std::exchange(m_sectionEnabled, on) != on)
        refreshViews(true);
}

bool GsModel::applySection(const ZxArray<ZxGePoint3d>& points, const ZxGeVector3d& normal) {
    const ZxGeTol& tolerance = ZxGeContext::gTol;
    // The normal must have unit length and the first segment must be perpendicular to it; later
    // segments aren't tested. The length test comes before points[1] is read. On failure the
    // section is switched off and the stored points stay.
    if (!normal.isUnitLength(tolerance) || points.length() < 2 ||
        !(points[1] - points[0]).isPerpendicularTo(normal, tolerance)) {
        m_sectionEnabled = 0;
        return false;
    }
    m_section->points = points;
    // The extents are rebuilt from the two corners of the working database; without one they stay
    // empty.
    m_section->extents.clear();
    const ZxDbHostApplicationServices* services = zxdbHostApplicationServices();
    if (const ZxDbDatabase* database = services ? services->workingDatabase() : nullptr) {
        for (const ZxGePoint3d& corner : {database->extMin(), database->extMax()})
            m_section->extents.add(corner.x, corner.y, corner.z);
    }
    return true;
}

bool GsModel::setSection(const ZxArray<ZxGePoint3d>& points, const ZxGeVector3d& normal) {
    if (!applySection(points, normal))
        return false;
    refreshViews(true);
    return true;
}

bool GsModel::setSectionWithLimits(const ZxArray<ZxGePoint3d>& points, const ZxGeVector3d& normal, double front,
                                   double back) {
    if (!applySection(points, normal))
        return false;
    // Both distances are measured from the first point along the normal. With that point at z = 0,
    // normal (0, 0, 1), front 5 and back -3, the planes lie at z = 5 and z = -3, and the back one
    // faces the opposite way.
    m_section->front = {ZxGePlane(points[0] + normal * front, normal), true};
    m_section->back = {ZxGePlane(points[0] + normal * back, -normal), true};
    refreshViews(true);
    return true;
}

void GsModel::setSectionVisualStyleId(ZxDbObjectId id) {
    // Kinds 1 to 3 are set together below, so asking for the first one is enough to tell whether
    // anything changes.
    if (id == m_section->sectionEntryId(1))
        return;
    for (uint32_t kind : {1, 2, 3})
        m_section->setSectionEntryId(kind, id);
    refreshViews(true);
}

void GsModel::setShadowPlaneLocation(double height) {
    if (std::abs(height - m_shadowPlaneLocation) <= double(1e-12f))
        return;
    m_shadowPlaneLocation = height;
    GsDrawThread* drawThread = GsGlobals::get().drawThread;
    for (const auto& entry : m_views) {
        // What is sent is the height of the view's main model, which need not be this one, raised
        // slightly: 10 becomes 10.00042. Without a main model 0 is sent.
        const GsModel* main = toGsModel(entry->view->mainModel());
        if (entry->active && entry->view->drawView() && drawThread)
            drawThread->setShadowPlaneLocation(entry->view->drawView(),
                                               main ? main->m_shadowPlaneLocation + double(0.00042f) : 0.0);
    }
    refreshViews(true);
}

void GsModel::setMarksViewsOnChange(uint8_t on) {
    if (std::exchange(m_marksViewsOnChange, on) != on)
        invalidateViews();
}

void GsModel::setRegenScale(double scale) {
    if (std::exchange(m_regenScale, scale) == scale)
        return;
    // The pending mark makes localeStrategy() work out the cell size again at its next call; the
    // nodes themselves are invalidated right after.
    m_fullRegenerationPending = true;
    invalidateNodes(kHintAll, false);
}

void GsModel::setRegenSwitch(uint8_t on) {
    if (std::exchange(m_regenSwitch, on) == on)
        return;
    m_fullRegenerationPending = true;
    invalidateNodes(kHintAll, false);
}

void GsModel::setRefreshScale(double scale) {
    if (std::exchange(m_refreshScale, scale) == scale)
        return;
    // The stamp comes before the refresh, so that a view that draws in answer compares with the
    // new value.
    stampChange(&GsModel::m_refreshScaleStamp);
    refreshViews(true);
    m_cache.invalidate(kHint14, nullptr, 0, false);
}

void GsModel::setViewSwitch(uint8_t on) {
    if (std::exchange(m_viewSwitch, on) == on)
        return;
    stampChange(&GsModel::m_viewSwitchStamp);
    refreshViews(true);
}

void GsModel::setViewMode(uint32_t mode) {
    if (std::exchange(m_viewMode, mode) != mode)
        invalidateViews();
}

bool GsModel::sharesRenderTypeWith(const ZxArray<ZxGsModel*>& models) const {
    // A null entry makes the answer false, and an empty list makes it true.
    return std::ranges::all_of(models,
                               [&](const ZxGsModel* model) { return model && model->renderType() == m_renderType; });
}

void GsModel::setDimmingExclusions(std::set<ZxDbObjectId> ids) {
    m_dimmingExclusions = std::move(ids);
    m_dimmingExclusionMarked = true;
}

// Visual styles of single objects

GsPartialVisualStyle* GsModel::objectVisualStyleOverride(ZxDbObjectId id) const {
    // Null means that the object has no style of its own; finishWorldResults then adds nothing to
    // its attributes.
    const auto found = m_objectStyles.find(id);
    return found == m_objectStyles.end() ? nullptr : found->second.get();
}

bool GsModel::setObjectVisualStyleOverride(const ZxGiVisualStyle& a, const ZxGiVisualStyle& b, ZxGiDrawable* object) {
    if (!object || object->id().isNull())
        return false;
    if (waits(*this, &GsModel::setObjectVisualStyleOverride, a, b, object))
        return true;
    GsPtr<GsPartialVisualStyle> style(new GsPartialVisualStyle);
    const double value = b.trait(ZxGiVisualStyle::kColorStrength).asDouble();
    // Only the colour strength is compared and kept. With 0.5 in a and 0.8 in b the override holds
    // 0.8; if they differ by no more than 1e-9, a style without the property is stored.
    if (std::abs(a.trait(ZxGiVisualStyle::kColorStrength).asDouble() - value) > 1e-9) {
        style->setDoubleProperty(value);
        // An equal style that another object has already is shared, so objects changed alike hold
        // one drawable between them.
        for (const auto& [id, other] : m_objectStyles) {
            if (other->isEqual(style.get())) {
                style = other;
                break;
            }
        }
    }
    m_objectStyles[object->id()] = style;
    changeObjectStyle(*object);
    return true;
}

bool GsModel::removeObjectVisualStyleOverride(ZxGiDrawable* object) {
    if (object && waits(*this, &GsModel::removeObjectVisualStyleOverride, object))
        return true;
    // An object without an override gives false, and neither its node nor the views are touched.
    if (!object || m_objectStyles.erase(object->id()) == 0)
        return false;
    changeObjectStyle(*object);
    return true;
}

void GsModel::changeObjectStyle(const ZxGiDrawable& object) {
    // The override is part of the node's attributes, so the node must record again. An object that
    // has no node yet picks it up at its first recording.
    if (GsNode* node = findNodeForDrawable(&object))
        node->invalidateSelf(0);
    for (const auto& entry : m_views)
        if (entry->active)
            entry->view->invalidateRenderType(kMain, 0);
}

// Invalidation

void GsModel::invalidateNodes(InvalidationHint hint, bool flag) {
    if (waits(*this, &GsModel::invalidateNodes, hint, flag))
        return;
    // The other models are told about all nodes before the cache is invalidated.
    m_cache.forEach([this](const GsNode* node) {
        redrawInOtherModels(*node);
        return true;
    });
    // The views are refreshed only if some node was really affected.
    if (m_cache.invalidate(hint, nullptr, 0, flag) > 0)
        refreshViews(true);
}

/// Before the node changes: the host tells only one of the models that show it, as when a ghost shows a block.
void GsModel::redrawInOtherModels(const GsNode& node) const {
    // Instances without a model and those of this model are passed over; the views of the others
    // are told through their observer.
    for (const GsNodeInstance* instance : node.instances())
        if (GsModel* model = toGsModel(instance->model()); model && model != this)
            static_cast<GsModelObserver*>(instance->view())->noteRegenerated(node, *model);
}

void GsModel::invalidateImpl(InvalidationHint hint, bool flag) {
    if (waits(*this, &GsModel::invalidateImpl, hint, flag))
        return;
    // kHintAllOrNone either ends here, by the configuration, or goes on as kHintAll, though
    // without marking the locale strategy for another look. kHintStampAll does its own work and
    // then still reaches the nodes below.
    if (hint == kHintAll) {
        m_fullRegenerationPending = true;
    } else if (hint == kHintAllOrNone) {
        if (Spanlet::global()->config()->ignoreHint4)
            return;
        hint = kHintAll;
    } else if (hint == kHintStampAll) {
        stampChange(&GsModel::m_invalidationStamp);
        refreshViews(true);
        m_cache.invalidate(kHint14, nullptr, 0, false);
    }
    // The hint for views leaves the nodes as they are and just refreshes.
    if (hint != kHintViews) {
        invalidateNodes(hint, flag);
        return;
    }
    refreshViews(true);
}

void GsModel::invalidateViews() {
    // The stamp changes for every kind of model, but only the views whose main model is this one
    // are set invalid, and only if it is of the main type.
    m_contentStamp = GsChangeCounter::next();
    for (const auto& entry : m_views)
        if (m_renderType == kMain && entry->view->mainModel() == this)
            entry->view->setInvalid(true);
    if (m_renderType == kMain)
        m_viewsInvalidated = true;
}

// Display tolerance

namespace {

/// Coordinates of single precision hold this part of their range.
constexpr double kPrecision = 1e-7;

double pixelSizeOf(const GsModelObserver& view) {
    ZxGsDCRect rect;
    view.host().getViewport(rect);
    // The borders belong to the rectangle, hence the 1: from 0 to 799 is 800 pixels. For a field
    // of 8 by 6 on 800 by 600 pixels both quotients are 0.01 and the result is 0.02.
    const double width = double(rect.right) - rect.left + 1;
    const double height = double(rect.top) - rect.bottom + 1;
    return 2.0 * std::min(view.host().fieldHeight() / height, view.host().fieldWidth() / width);
}

double largestExtent(const ZxDbDatabase& database) {
    // Extents that are turned inside out give a negative size. The callers allow for that by
    // comparing with 1.0 or taking the larger of two values.
    const ZxGeVector3d size = database.extMax() - database.extMin();
    return std::max({size.x, size.y, size.z});
}

} // namespace

void GsModel::updateToleranceForView(GsModelObserver& view) {
    const double pixelSize = pixelSizeOf(view);
    // Written as a negation so that a value that isn't a number is turned away along with zero and
    // negative ones.
    if (!(pixelSize > 0.0))
        return;
    // The tolerance is worked out again in two cases: a view shows finer detail than it allows, or
    // the view that determined it has zoomed out far beyond the size noted then.
    const bool outgrown = m_toleranceView == &view && m_tolerancePixelSize < pixelSize;
    if (!(pixelSize < m_displayTolerance) && !outgrown)
        return;

    constexpr double kPixels = 1500.0;
    // This is the coarsest start for a small drawing. With a largest extent of 1000 it becomes
    // 1.25 * 1000 * 1e-7 = 0.000125, and the views below can only lower it.
    double tolerance = 0.001;
    if (m_database && largestExtent(*m_database) > 1.0)
        tolerance = 1.25 * largestExtent(*m_database) * kPrecision;
    m_toleranceView = nullptr;
    for (const auto& entry : m_views) {
        const double own = pixelSizeOf(*entry->view) / kPixels;
        // A view without a size yet says nothing.
        if (own > 0.0 && own < tolerance) {
            tolerance = own;
            m_toleranceView = entry->view;
        }
    }
    m_displayTolerance = tolerance;
    // For a view with a pixel size of 0.0003 the tolerance is 0.0003 / 1500 = 2e-7 and the limit
    // 6000 * 2e-7 * 1500 = 1.8, so it has to zoom out 6000 times. If no view determined the
    // tolerance, there is no limit to outgrow.
    m_tolerancePixelSize = m_toleranceView ? 6000.0 * tolerance * kPixels : std::numeric_limits<double>::max();
    m_fullRegenerationPending = true;
    // Only the cells of the strategy change, and whatever is drawn is as precise in any of them.
}

GsLocaleStrategy* GsModel::localeStrategy() {
    // Unless a change is pending, the strategy at hand is returned without looking at the database
    // or the tolerance.
    if (!m_fullRegenerationPending && m_localeStrategy)
        return m_localeStrategy.get();
    // The cells start at 0.001 / 1e-7 = 10000 units and grow with the drawing, so one with an
    // extent of 50000 gets 50000.
    double size = 0.001 / kPrecision;
    VYR::Objects::double3 centre{};
    if (m_database) {
        const ZxGePoint3d min = m_database->extMin();
        const ZxGePoint3d max = m_database->extMax();
        centre = {(min.x + max.x) / 2, (min.y + max.y) / 2, (min.z + max.z) / 2};
        size = std::max(size, largestExtent(*m_database));
    }
    // The tolerance has the last word: at 2e-7 a cell may be no larger than 2 units, or single
    // precision couldn't hold the detail that is shown.
    size = std::min(size, m_displayTolerance / kPrecision);
    m_fullRegenerationPending = false;
    // If the size comes out the same, the old strategy stays, even when the centre of the drawing
    // has moved, and the views needn't be told.
    if (m_localeStrategy && m_localeStrategy->strategy()->CellSize() == size)
        return m_localeStrategy.get();
    m_localeStrategy = new GsLocaleStrategy(VYR::Objects::GridLocaleStrategy::MakeStrategy(size, centre));
    // All attached views change over before the new strategy is returned, so that they and the
    // caller place things in the same cells.
    for (const auto& entry : m_views)
        entry->view->keepLocaleStrategy(m_localeStrategy.get());
    return m_localeStrategy.get();
}
