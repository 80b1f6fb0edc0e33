/*
 * Turns the host's reports of added, modified, reordered and erased drawables into changes of the
 * node tree and redraw requests to the views. A report first passes waits, then holds a GsDoor;
 * all but a reorder also need the consent of the reactors before a node is touched. The add,
 * modify, reorder and erase paths meet in notifyViewsOfChange, which picks for each view between
 * one pending change and the invalidation of a whole render type. What an erasure leaves in
 * m_erasedLooks and m_erasedReferences is used up by isNewDrawable when the object comes back.
 */
#include "common/GsGlobals.h"
#include "common/GsHostQueries.h"
#include "common/Scoped.h"
#include "common/assertMainThread.h"
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbImageDefinition.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbMaterial.h"
#include "host/ZxDbViewport.h"
#include "host/ZxDbViewportTableRecord.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGsModelReactor.h"
#include "model/GsModel.h"
#include "model/GsModelObserver.h"
#include "model/GsStdGenericNode.h"
#include "model/GsViewBounds.h"
#include "model/attributes/GsLayerActions.h"
#include "model/attributes/GsLayerNode.h"
#include "model/attributes/GsViewportNode.h"
#include "model/regeneration/GsBlockOrder.h"
#include "scene/GsContainer.h"
#include "scene/GsNodeRegistry.h"
#include "shading/GsBackground.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace {

/// More single changes than this aren't worth keeping apart.
constexpr size_t kMaxPendingChanges = 50;

/// Change flags that reach single parts of a node.
bool isNodeHint(uint32_t changeFlags) {
    // Tested for equality, not bit by bit: one of these flags combined with another is no node
    // hint, and modifyNode then invalidates the whole node.
    return changeFlags == ZxGsModel::kHintWorldResults || changeFlags == ZxGsModel::kHint15;
}

void leaveMergedShapes(GsNode* node) {
    // Null and nodes of other kinds pass through untouched, so a caller can hand in the result of
    // a search as it is.
    if (node && node->isKindOf(GsDrawableType::StdGenericNode))
        static_cast<GsStdGenericNode*>(node)->leaveMergedShapes(false);
}

/// The last one among the first children, whose number shrinks by the holes that erased ones have left.
GsNode* lastNode(const GsContainer* children, size_t& count) {
    // With the children A, hole, B, hole and a count of 4, the count becomes 3 and B is returned.
    // The caller keeps the smaller count and goes on from there.
    while (count > 0 && !children->childAt(count - 1))
        --count;
    GsDrawable* child = count > 0 ? children->childAt(count - 1) : nullptr;
    return child && child->isKindOf(GsDrawableType::Node) ? static_cast<GsNode*>(child) : nullptr;
}

/// The child that follows the entity in the order of its block.
GsNode* successorAmong(const GsContainer& children, const std::vector<ZxDbObjectId>& order, ZxDbObjectId entity) {
    // Null means that the entity belongs at the end, which needs no search if it is the last of
    // its block.
    if (order.empty() || order.back() == entity)
        return nullptr;
    size_t count = children.childCount();
    GsNode* next = nullptr;
    // With ids in ascending order the children can be halved by object id instead of walked. This
    // relies on the children lying in ascending order, too.
    if (std::ranges::is_sorted(order)) { // as a rule; many may come back at once
        if (!std::ranges::binary_search(order, entity))
            return nullptr;
        // Children 10, hole, 30, 40 and entity 20: the middle is 30, so it becomes next and the
        // count 2. The middle is then the hole, with no child up to the count, which becomes 1.
        // Child 10 is smaller, the search ends, and 30 is the successor.
        for (size_t from = 0; from < count;) {
            const size_t middle = from + (count - from) / 2;
            size_t at = middle;
            // A hole has no id to compare, so the nearest child after it within the range stands
            // for it.
            while (at < count && !children.childAt(at))
                ++at;
            GsDrawable* child = at < count ? children.childAt(at) : nullptr;
            if (child && (!child->isKindOf(GsDrawableType::Node) || static_cast<GsNode*>(child)->objectId() < entity)) {
                from = at + 1;
                continue;
            }
            // Only holes from the middle on: the successor found so far stays, and the search goes
            // on below.
            next = child ? static_cast<GsNode*>(child) : next;
            count = middle;
        }
        return next;
    }
    // Without sorted ids, the order and the children are walked from their ends in step. Order 5,
    // 9, 7, 3 with children 5, 7, 3 and entity 9: 3 matches, then 7, then 9 is reached and 7 is
    // returned. Ids that have no child are passed over.
    for (auto id = order.rbegin(); id != order.rend(); ++id) {
        if (*id == entity)
            return next;
        if (GsNode* child = lastNode(&children, count); child && child->objectId() == *id) {
            next = child;
            --count;
        }
    }
    // The entity isn't in the order of the block, so no place can be named.
    return nullptr;
}

// Converting a float outside the range of int32_t is undefined, so such edges are clamped first:
// 3e9 gives 0x7FFFFFFE. A NaN would pass both tests, so the caller must keep it out, as
// projectBoundsToView does.
int32_t toPixel(float edge) {
    if (edge >= 2147483648.0f)
        return 0x7FFFFFFE;
    if (edge < -2147483648.0f)
        return -0x7FFFFFFF;
    return int32_t(edge);
}

} // namespace

// Gives the pixels of the view that a box in world coordinates may cover, with a margin, relative
// to the view's own corner. Device x from 100 to 200 in a viewport whose left is 50 gives 100 - 11
// - 50 = 39 to 200 + 11 - 50 = 161. Empty bounds give a default rectangle.
ZxGsDCRect projectBoundsToView(GsViewState& view, const GsBounds& bounds) {
    constexpr double kMargin = 11.0;
    if (bounds.isEmpty())
        return {};
    ZxGsDCRect whole;
    view.host().getViewport(whole);
    // Brings the corner to 0, 0, since the rectangle that is clipped against it is relative to the
    // viewport as well.
    whole = moved(whole, -whole.left, -whole.bottom);
    const ZxGeMatrix3d toDevice = view.host().worldToDeviceMatrix();
    GsBounds device;
    // The three bits of the number pick max or min for each axis: corner 5, binary 101, takes the
    // max of x, the min of y and the max of z. All eight are needed because the matrix may turn
    // the box.
    for (int corner = 0; corner < 8; ++corner) {
        const ZxGePoint3d point =
            toDevice * ZxGePoint3d((corner & 1 ? bounds.max : bounds.min)[0], (corner & 2 ? bounds.max : bounds.min)[1],
                                   (corner & 4 ? bounds.max : bounds.min)[2]);
        // Written as a negation so that a NaN, for which every comparison is false, also ends
        // here. One such coordinate makes the whole view the result.
        for (double value : {point.x, point.y, point.z})
            if (!(std::abs(value) < std::numeric_limits<float>::max()))
                return whole;
        device.add(point.x, point.y, point.z);
    }
    const ZxGsDCRect& origin = view.viewport().rect;
    const ZxGsDCRect rect{
        toPixel(float(device.min[0] - kMargin - origin.left)), toPixel(float(device.min[1] - kMargin - origin.bottom)),
        toPixel(float(device.max[0] + kMargin - origin.left)), toPixel(float(device.max[1] + kMargin - origin.bottom))};
    return intersection(rect, whole);
}

// True if no reactor objects, so also when there are none. The call stands before "&& agreed" on
// purpose: the other way round, the first refusal would keep later reactors from hearing of the
// change.
bool GsModel::reactorsAgree(bool (ZxGsModelReactor::*ask)(ZxGsModel*, ZxGiDrawable*, ZxDbObjectId),
                            ZxGiDrawable* drawable, ZxDbObjectId parent) {
    bool agreed = true;
    for (auto* reactors : {&m_reactors, &GsGlobals::get().modelReactors}) // its own and those of all models
        GsDoor::tellAll(*reactors,
                        [&](ZxGsModelReactor& reactor) { agreed = (reactor.*ask)(this, drawable, parent) && agreed; });
    return agreed;
}

// The same vote for reports that name the parent by drawable instead of by id.
bool GsModel::reactorsAgree(bool (ZxGsModelReactor::*ask)(ZxGsModel*, ZxGiDrawable*, ZxGiDrawable*),
                            ZxGiDrawable* drawable, ZxGiDrawable* parent) {
    bool agreed = true;
    for (auto* reactors : {&m_reactors, &GsGlobals::get().modelReactors}) // its own and those of all models
        GsDoor::tellAll(*reactors,
                        [&](ZxGsModelReactor& reactor) { agreed = (reactor.*ask)(this, drawable, parent) && agreed; });
    return agreed;
}

// Added

void GsModel::notifyAddedById(ZxGiDrawable* drawable, ZxDbObjectId parent) {
    // If waits returns true the report goes no further, and neither reactors nor nodes have seen
    // it yet.
    if (waits(*this, &GsModel::notifyAddedById, drawable, parent))
        return;
    const GsDoor door;
    // isNewDrawable has effects of its own, so it stands after the vote. They remain even if the
    // parent turns out to have no node to take the child.
    if (reactorsAgree(&ZxGsModelReactor::added, drawable, parent) && isNewDrawable(drawable))
        if (GsNode* node = findNodeForObject(*this, parent))
            addChildNode(*drawable, *node);
}

void GsModel::notifyAdded(ZxGiDrawable* drawable, ZxGiDrawable* parent) {
    assertMainThread();
    if (waits(*this, &GsModel::notifyAdded, drawable, parent))
        return;
    const GsDoor door;
    if (reactorsAgree(&ZxGsModelReactor::added, drawable, parent) && isNewDrawable(drawable))
        if (GsNode* node = findNodeForDrawable(parent))
            addChildNode(*drawable, *node);
}

// True only for a drawable that has no node here yet. On the way it undoes what an earlier erasure
// left behind, in this model and in others, which is why it runs for known drawables, too.
bool GsModel::isNewDrawable(ZxGiDrawable* drawable) {
    if (!drawable || drawable == m_closing)
        return false;
    GsNode* const node = findNodeForDrawable(drawable);
    // The entry, made by noteErasedLook, is removed by the test itself, so a second report of the
    // same object doesn't invalidate everything again.
    if (m_erasedLooks.erase(drawable->id()) > 0)
        for (GsModel* model : modelsOfDrawing())
            model->invalidate(kHintAll); // what has it was drawn without it
    // Each model keeps its own erased references, so all of them are asked, not just those of this
    // drawing.
    for (GsModel* model : GsGlobals::get().models)
        model->redrawReferents(drawable->id());
    // The result of create serves only as an answer to whether the type makes a background; it
    // isn't kept.
    if ((node && isBlockTableRecord(drawable)) || GsBackground::create(drawable->drawableType())) {
        if (node)
            node->invalidateSelf(0);
        refreshViews(true);
    }
    if (node) {
        // The object already has a node, so there is nothing to add; only its id is brought up to
        // date.
        node->refreshDrawableId(*drawable);
        return false;
    }
    if (isLayerRecord(drawable))
        postLayerAdded(*drawable);
    return true;
}

// The models a change in this drawing can concern. Only a main model can be left out, namely one
// of another database that doesn't list this one among its other drawings; models of other render
// types are all included.
std::vector<GsModel*> GsModel::modelsOfDrawing() {
    std::vector<GsModel*> models;
    std::ranges::copy_if(GsPointerSetOf<GsModel>(GsGlobals::get().models), std::back_inserter(models),
                         [this](const GsModel* model) {
                             return model->m_renderType != kMain || model->m_database == m_database || model == this ||
                                    model->m_otherDrawings.contains(m_database);
                         });
    return models;
}

/// What names the object left it out while it was erased.
void GsModel::redrawReferents(ZxDbObjectId broughtBack) {
    // Several nodes may wait for the same object, so the entries under one id form a range.
    const auto [first, last] = m_erasedReferences.equal_range(broughtBack);
    if (first == last)
        return;
    // An entry whose node is gone yields null and is passed over.
    for (auto reference = first; reference != last; ++reference)
        if (GsNode* referent = reference->second.get())
            referent->invalidateSelf(0);
    // Used entries are dropped, or each later report of the object would redraw the same nodes
    // again.
    m_erasedReferences.erase(first, last);
    refreshViews(true);
}

void GsModel::postLayerAdded(const ZxGiDrawable& layer) {
    // The id is read out here so that the actions carry it and not the drawable.
    const ZxDbObjectId id = layer.id();
    postViewAction([&](GsModelObserver& view) { return std::make_unique<GsLayerAddedAction>(view, *this, id); });
}

void GsModel::addChildNode(ZxGiDrawable& drawable, GsNode& parent) {
    // Viewport entities don't become children of the block's node.
    if (isViewportEntity(&drawable))
        return;
    // Such a parent gets no child nodes. If its results are still on their way they are asked for
    // anew; otherwise nothing is done here.
    if (!parent.canHaveChildren()) {
        if (parent.isAwaitingResults()) { // which may be without the new one
            parent.invalidateSelf(0);
            refreshViews(true);
        }
        return;
    }
    // Only a StdNode that is already there is kept; in all other cases the drawable gets a new
    // generic node.
    GsPtr<GsNode> node = findNodeForDrawable(&drawable);
    if (!node || !node->isKindOf(GsDrawableType::StdNode))
        node = GsStdGenericNode::create(drawable);
    attachNodeToDrawable(node.get(), &drawable);
    node->addModel(this);
    node->takeObjectId(false);
    addNodeToCache(*node);
    // Must come before addChild: afterwards the new node would itself be the last child, with
    // which successorInBlock compares the id.
    GsNode* next = successorInBlock(drawable.id(), parent);
    leaveMergedShapes(next); // the new one comes between them
    parent.addChild(*node);
    // The child was added at the end and is moved if it has a successor. Among 10 and 30, a new 20
    // goes before 30 and is reported as modified, since kAdded stands for a place at the end. A
    // failed move leaves it last.
    const bool isLast = !next || !parent.moveChild(*node, next, GsContainer::kBefore);
    notifyViewsOfChange(parent, *node, isLast ? GsChangeRecord::kAdded : GsChangeRecord::kModified, nullptr);
    markViewsChanged();
}

// Finds the node before which a new entity must be placed; null means at the end.
GsNode* GsModel::successorInBlock(ZxDbObjectId entity, const GsNode& parent) {
    const GsContainer* children = parent.isKindOf(GsDrawableType::StdGenericNode)
                                      ? static_cast<const GsStdGenericNode&>(parent).childContainer()
                                      : nullptr;
    GsBlockOrder* const moved = children ? GsBlockOrder::find(parent.objectId()) : nullptr;
    // Ids grow: unless the host has moved some, only an entity that is older than the last one can belong elsewhere.
    size_t count = children ? children->childCount() : 0;
    // The shortcut that spares opening the block: with 40 as the last child and no moved entities,
    // a new 50 belongs at the end.
    const GsNode* last = lastNode(children, count);
    if (!last || entity.isNull() || (!moved && last->objectId() < entity))
        return nullptr;
    ZxGiDrawable* record = openObject(parent.objectId(), 0);
    GsNode* next = nullptr;
    if (isBlockTableRecord(record)) {
        const auto& block = static_cast<ZxDbBlockTableRecord&>(*record);
        // An order changed by the host takes precedence over the block's own list.
        next = successorAmong(*children, moved ? moved->entities(block) : block.entityIds(), entity);
    }
    // Outside the test, so that an opened object of another kind is closed as well.
    closeObject(record);
    return next;
}

// The order of the tests matters: a view that is walking, or whose parent node isn't a root, gets
// a wider request before single changes are considered. A change is recorded only for a view that
// shows the parent and whose render type is still valid.
void GsModel::notifyViewsOfChange(GsNode& parent, GsNode& node, GsChangeRecord::Detail change, const GsBounds* bounds) {
    redrawInOtherModels(parent);
    redrawInOtherModels(node);
    const bool parentIsRoot = isRoot(parent);
    if (!parentIsRoot)
        invalidateViews(); // the node may be another model's, which was the first to draw it
    // Made for the first view that needs it and then shared by the others.
    GsPtr<GsChangeRecord> record;
    for (const auto& entry : m_views) {
        if (!entry->active)
            continue;
        GsModelObserver& view = *entry->view;
        if (view.isDrawing() && view.walk().adapters) { // the walk may be past the place
            view.invalidateRenderType(m_renderType, 0);
            continue;
        }
        if (!parentIsRoot) {
            view.invalidateRenderType(m_renderType, 2);
            continue;
        }
        if (!view.containsDrawableOfModel(this, &parent))
            continue;
        const auto& state = view.invalidation().types[m_renderType];
        // A type that is already invalid gains nothing from one more change, but an erased node
        // must not stay among its pending ones.
        if (state.invalid) {
            if (change == GsChangeRecord::kErased && !state.changes.empty())
                view.dropPendingChanges(&node, this);
            continue;
        }
        // These are the extents from before the change, so the place that the node leaves is
        // presented anew, too. Null means that the caller has none to report.
        if (bounds && (m_renderType == kMain || change == GsChangeRecord::kErased))
            widen(view.updateRect(), projectBoundsToView(view, *bounds));
        // At 50 pending changes one more is still taken; at 51 the whole render type is
        // invalidated instead.
        if (state.changes.size() > kMaxPendingChanges) {
            view.invalidateRenderType(m_renderType, 1);
        } else if (change == GsChangeRecord::kErased) {
            // An erasure leaves no record of its own; it takes back those that still name the
            // node.
            view.dropPendingChanges(&node, this);
        } else if (m_renderType == kHighlight) {
            view.invalidateRenderType(kHighlight, 0);
        } else {
            if (!record)
                record = new GsChangeRecord(change, node, parent, *this);
            view.addPendingChange(record.get());
        }
    }
}

// Modified

/// What a drawable reports while it draws, or is closed again, is what is being drawn.
bool GsModel::isWithoutChange(const ZxGiDrawable* drawable) const {
    // m_modifying is set while applyModification runs, so reports that arrive from within it are
    // dropped.
    if (!drawable || drawable == m_closing || m_modifying)
        return true;
    // A drawable without a node isn't dropped here, because applyModification still has to
    // announce a layer it doesn't know.
    const GsNode* node = findNodeForDrawable(drawable);
    return node && node->hasFlag(GsNodeFlag::kRegenerating);
}

void GsModel::notifyModifiedById(ZxGiDrawable* drawable, ZxDbObjectId parent, uint32_t changeFlags) {
    // Reports without a change are sorted out before waits gets to see them.
    if (isWithoutChange(drawable) || waits(*this, &GsModel::notifyModifiedById, drawable, parent, changeFlags))
        return;
    const GsDoor door;
    if (reactorsAgree(&ZxGsModelReactor::modified, drawable, parent))
        applyModification(*drawable, findNodeForObject(*this, parent), changeFlags);
}

void GsModel::notifyModified(ZxGiDrawable* drawable, ZxGiDrawable* parent, uint32_t changeFlags) {
    assertMainThread();
    if (isWithoutChange(drawable) || waits(*this, &GsModel::notifyModified, drawable, parent, changeFlags))
        return;
    const GsDoor door;
    if (reactorsAgree(&ZxGsModelReactor::modified, drawable, parent))
        applyModification(*drawable, findNodeForDrawable(parent), changeFlags);
}

void GsModel::notifyModifiedByIdAll(ZxGiDrawable* drawable, ZxDbObjectId parent) {
    notifyModifiedById(drawable, parent, 3);
}

void GsModel::notifyModifiedAll(ZxGiDrawable* drawable, ZxGiDrawable* parent) { notifyModified(drawable, parent, 3); }

void GsModel::applyModification(ZxGiDrawable& drawable, GsNode* parent, uint32_t changeFlags) {
    // Scoped puts the old value back on every return, the early one included.
    const Scoped modifying(m_modifying, true);
    // The pointer holds the node for as long as views and other models are told about it.
    const GsPtr<GsNode> node = findNodeForDrawable(&drawable);
    if (!node) {
        // A layer that is modified before it has a node is announced as if it were added; other
        // unknown drawables are ignored.
        if (isLayerRecord(&drawable))
            postLayerAdded(drawable);
        return;
    }
    node->refreshDrawableId(drawable);
    if (node->drawableType() == GsDrawableType::LayerNode) {
        auto& layer = static_cast<GsLayerNode&>(*node);
        // Must precede modifyNode: the snapshot is taken before the node is invalidated, and
        // kKeepStamp makes modifyNode pass false to refreshViews.
        postViewAction([&](GsModelObserver& view) {
            auto action =
                std::make_unique<GsLayerModifiedAction>(view, *this, layer, layer.makeAttributesSnapshot(view));
            layer.setFlag2(GsNodeFlag2::kKeepStamp);
            return action;
        });
    }
    modifyNode(drawable, *node, parent, changeFlags);
    if (node->hasFlag2(GsNodeFlag2::kColorsParts)) {
        node->setFlag2(GsNodeFlag2::kColorsParts, false);
        invalidate(kHintAll); // nobody knows any more which entities they belong to
    }
}

// With a parent, the views hear of this one change and need no general refresh. Without one, or
// for a viewport entity, the views are refreshed as a whole.
void GsModel::modifyNode(ZxGiDrawable& drawable, GsNode& node, GsNode* parent, uint32_t changeFlags) {
    // A root that applies its traits to all its content shows the change by itself.
    const auto invalidateAlone = [&] {
        // The result says whether the views need a refresh; false means that nothing was
        // invalidated.
        if (m_renderType == kMain && node.hasFlag(GsNodeFlag::kUsesNesting) && isRoot(node))
            return false;
        redrawInOtherModels(node);
        node.invalidateSelf(0);
        return true;
    };

    bool refresh = true;
    if (parent) {
        // Results that are on their way are as good as present ones: the change is newer.
        bool wasValid = node.isValid() || node.isAwaitingResults();
        // A copy, taken before the node is invalidated, so the views learn where it was.
        const GsBounds bounds = node.bounds();
        if (!isViewportEntity(&drawable)) {
            refresh = false;
            if (wasValid)
                notifyViewsOfChange(*parent, node, GsChangeRecord::kModified, &bounds);
        }
        if (!parent->canHaveChildren()) {
            invalidateAlone();
        } else if (wasValid) {
            // What the pointer refers to depends on the flag: the drawable for kHint15, the local
            // wasValid for the other hint. For all other flags it goes unused.
            void* argument = changeFlags == kHint15 ? static_cast<void*>(&drawable) : &wasValid;
            // If the node can't follow the hint, all of it is invalidated.
            if (!isNodeHint(changeFlags) || !node.invalidateForHint(changeFlags, argument))
                node.invalidateSelf(0);
        }
        if (parent->drawableType() == GsDrawableType::ViewportNode)
            parent->invalidateSelf(0);
    } else {
        refresh = invalidateAlone();
    }
    // Attribute nodes concern all models of the drawing, other nodes only this one. A node whose
    // viewport draw is suppressed needs the refresh even if its change was reported singly.
    if (refresh || node.viewportDrawSuppressed())
        for (GsModel* model : node.isKindOf(GsDrawableType::AttributeNode) ? modelsOfDrawing() : std::vector{this})
            model->refreshViews(drawable.drawableType() != kSolidBackground && !node.hasFlag2(GsNodeFlag2::kKeepStamp));
    markViewsChanged();
}

void GsModel::reorderChild(ZxGiDrawable* child, ZxGiDrawable* anchor, ZxGiDrawable* parent, uint32_t mode) {
    // A null anchor is allowed, but a child can't be moved relative to itself.
    if (!child || !parent || child == anchor || waits(*this, &GsModel::reorderChild, child, anchor, parent, mode))
        return;
    const GsDoor door;
    GsNode* childNode = findNodeForDrawable(child);
    GsNode* anchorNode = findNodeForDrawable(anchor);
    GsNode* parentNode = findNodeForDrawable(parent);
    if (!isBlockTableRecord(parent)) { // its parts lie as it draws them
        if (childNode && parentNode)
            applyModification(*parent, nullptr, 3);
        return;
    }
    // The smallest number among this model and the main ones of the drawing: with 7, 5 and 9 it is
    // 5, the last move that all of them know.
    uint64_t knownToAll = m_knownMove;
    for (const GsModel* model : modelsOfDrawing())
        if (model->m_renderType == kMain)
            knownToAll = std::min(knownToAll, model->m_knownMove);
    // apply stands first so that the new order is recorded even if the block or the child has no
    // node yet. In a swap, the anchor's node alone is reason enough to go on.
    if (!GsBlockOrder::of(parent->id())
             .apply({child->id(), anchor ? anchor->id() : ZxDbObjectId(), mode},
                    static_cast<ZxDbBlockTableRecord&>(*parent), m_knownMove, knownToAll) ||
        !parentNode || (!childNode && !(mode == GsContainer::kSwap && anchorNode)))
        return;
    // Merged shapes are drawn in one place, so both nodes must leave them before either is moved.
    leaveMergedShapes(childNode);
    leaveMergedShapes(anchorNode);
    if (!childNode || (anchor && !anchorNode) || !parentNode->moveChild(*childNode, anchorNode, mode)) {
        redrawInOtherModels(*parentNode); // one of them isn't there now, or the block is about to draw itself anew
        parentNode->invalidateSelf(0);
        refreshViews(true);
        return;
    }
    // The views then draw it anew, and find the instances of all others where they look for them, and keep them.
    const auto tellMove = [&](GsNode& node) {
        node.releaseInstances();
        node.touch();
        notifyViewsOfChange(*parentNode, node, GsChangeRecord::kErased, nullptr); // just added, it would be at the end
        notifyViewsOfChange(*parentNode, node, GsChangeRecord::kModified, nullptr);
    };
    tellMove(*childNode);
    if (mode == GsContainer::kSwap && anchorNode)
        tellMove(*anchorNode);
    invalidateViews();
    if (mode == GsContainer::kSwap && anchor)
        applyModification(*anchor, parentNode, 3);
}

// Erased

void GsModel::notifyErasedById(ZxGiDrawable* drawable, ZxDbObjectId parent) {
    if (waits(*this, &GsModel::notifyErasedById, drawable, parent))
        return;
    const GsDoor door;
    // The reactors are asked first, so they hear even of a null or closing drawable, for which
    // nothing else is done.
    if (!reactorsAgree(&ZxGsModelReactor::erased, drawable, parent) || !drawable || drawable == m_closing)
        return;
    if (drawable->isKindOf(ZxDbImageDefinition::desc())) // it has no node
        noteErasedLook(drawable->id(), kHintRasterImages);
    // Held here because applyErase takes the node out of its parent and the cache while still
    // working with it.
    if (const GsPtr<GsNode> node = findNodeForDrawable(drawable)) {
        ZxGiDrawable* opened = openObject(parent, 0);
        applyErase(*drawable, opened, *node);
        closeObject(opened);
    }
}

void GsModel::notifyErased(ZxGiDrawable* drawable, ZxGiDrawable* parent) {
    assertMainThread();
    if (waits(*this, &GsModel::notifyErased, drawable, parent))
        return;
    const GsDoor door;
    if (!reactorsAgree(&ZxGsModelReactor::erased, drawable, parent) || !drawable || drawable == m_closing)
        return;
    if (const GsPtr<GsNode> node = findNodeForDrawable(drawable))
        applyErase(*drawable, parent, *node);
}

/// Whatever shows it, however it came to that, is drawn anew without it.
void GsModel::noteErasedLook(ZxDbObjectId id, InvalidationHint hint) {
    m_erasedLooks.insert(id);
    for (GsModel* model : modelsOfDrawing())
        model->invalidate(hint);
}

// First reads what it needs from the drawable and its node, then reports the entities of a block,
// takes the node from its models, detaches it, and at last deals with the nodes that refer to the
// block.
void GsModel::applyErase(ZxGiDrawable& drawable, ZxGiDrawable* parent, GsNode& node) {
    GsNode* parentNode = findNodeForDrawable(parent);
    const GsBounds bounds = node.bounds(); // what the views must draw again
    const bool isLayer = isLayerRecord(&drawable);
    const bool isDefinition = isBlockTableRecord(&drawable) || isLayer || drawable.isKindOf(ZxDbMaterial::desc());
    const bool isViewport = isViewportEntity(&drawable) || drawable.isKindOf(ZxDbViewportTableRecord::desc());
    if (!isViewport && !isContent(&drawable) && !drawable.id().isNull())
        noteErasedLook(drawable.id(), kHintAll);
    node.refreshDrawableId(drawable);
    redrawInOtherModels(node);

    // Other content without a parent skips this part and stays with its models; detachChildNode
    // then decides about the cache.
    if (isDefinition || isViewport || parent) {
        const bool isOfDrawing = node.hasFlag(GsNodeFlag::kHeldById); // gone for the other models, too
        // A node that isn't shared by id and doesn't belong to this model is none of its business.
        if (!isOfDrawing && !node.hasModel(this))
            return;
        if (isBlockTableRecord(&drawable)) {
            // A copy: who hears of it may add entities.
            for (ZxDbObjectId id : std::vector(static_cast<ZxDbBlockTableRecord&>(drawable).entityIds())) {
                ZxDbObject* entity = nullptr;
                // Entities that can't be opened are skipped.
                if (zxdbOpenObject(entity, id, ZxDbOpenMode::kForNotify) != Quor::ErrorStatus::eOk)
                    continue;
                // Each entity goes through the whole erase path, reactors included, with the block
                // as its parent.
                notifyErased(entity, &drawable);
                GsDoor::callHost([=] { entity->close(); });
            }
        }
        std::vector<GsSceneModel*> models{this};
        if (isOfDrawing)
            node.collectModels(models);
        for (GsSceneModel* model : models) {
            node.removeModel(model);
            // This model's own cache and views are left to detachChildNode.
            if (model == this)
                continue;
            toGsModel(model)->m_cache.remove(node);
            for (const auto& entry : toGsModel(model)->m_views) // nothing would ever end its changes there
                entry->view->dropPendingChanges(&node, toGsModel(model));
        }
        node.onErased();
    }
    detachChildNode(node, parentNode, isDefinition, bounds);
    if (!isBlockTableRecord(&drawable))
        return;
    // The block's referents are invalidated in every model and noted under its id, so that
    // redrawReferents finds them if the block comes back.
    for (GsModel* model : GsPointerSetOf<GsModel>(GsGlobals::get().models)) {
        const std::vector<GsNode*> referents = model->m_cache.invalidateReferents(node);
        for (GsNode* referent : referents)
            model->m_erasedReferences.emplace(drawable.id(), referent);
        if (!referents.empty())
            model->refreshViews(true);
    }
}

void GsModel::detachChildNode(GsNode& node, GsNode* parent, bool referentsToo, const GsBounds& bounds) {
    if (parent) {
        // The views are told with the bounds saved earlier, not with those of the node, which has
        // already left its parent.
        parent->removeChild(node);
        notifyViewsOfChange(*parent, node, GsChangeRecord::kErased, &bounds);
        invalidateViews();
    }
    const bool isViewport = node.drawableType() == GsDrawableType::ViewportNode;
    if (isViewport)
        static_cast<GsViewportNode&>(node).detachViewportBlocks();
    // A plain node without a parent stays in the cache unless it is detached; then only the views
    // are refreshed.
    if (referentsToo || parent || isViewport || node.hasFlag(GsNodeFlag::kDetached))
        m_cache.remove(node);
    else
        refreshViews(true);
    markViewsChanged();
}
