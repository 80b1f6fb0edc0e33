/*
 * Builds and takes apart the tree of instances that records where a view shows each node of a
 * model. An instance owns either leaves or children in one linked list; once it has children, its
 * own leaves move into group items that stand between them and keep the drawing order. Walks
 * reuse, insert or replace children by position and cut off the rest. Ending an instance tells its
 * followers, removes what is below it, and then breaks its ties to node, view and render node.
 * Entries chain the trees of one view, so that neighbouring leaves can be found across them, and
 * paths for the host are read upwards from an instance.
 */
#include "scene/GsNodeInstance.h"

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawView.h"
#include "host/ZxArray.h"
#include "host/ZxGsDrawableLink.h"
#include "render/scene/ARenderList.h"
#include "scene/GsContainer.h"
#include "scene/GsInstance.h"
#include "scene/GsInstanceFollower.h"
#include "scene/GsInstanceProducer.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewModelEntry.h"
#include "scene/GsViewState.h"
#include "worlds/GsDrawableRenderNode.h"
#include "worlds/GsObjectManager.h"
#include "worlds/GsWorldTypes.h"

#include <algorithm>

// The root of an entry's tree: it has no node and depth 0, and no node lists it. Upward walks
// recognise it by its missing parent.
GsNodeInstance::GsNodeInstance(GsViewModelEntry& entry)
    : m_entry(entry), m_node(nullptr), m_parent(nullptr), m_flags(0) {}

// The depth sits in the upper bits of the flags, one more than the parent's: 1 for a child of the
// root, 2 below that.
GsNodeInstance::GsNodeInstance(GsNode* node, GsNodeInstance* parent, uint32_t flags)
    : m_entry(parent->m_entry), m_node(node), m_parent(parent), m_flags(flags | (parent->depth() + 1) << kDepthShift) {
    // Group items carry the node of the instance they serve, but must not be found as instances of
    // it.
    if (!node || has(kGroupItem))
        return;
    node->addInstance(this);
    // A sum of depths, not a count: one instance at depth 1 and two at depth 2 add 5. detach
    // subtracts the same amount.
    m_entry.m_expanded += depth();
    // Most entities deep in a drawing are drawn by others or hidden, and never need theirs.
    if (parent->m_parent && !(model() && model()->viewSwitch()))
        set(kRenderNodeDue);
    else
        makeRenderNode();
}

GsDrawableRenderNode* GsNodeInstance::renderNode() {
    // The flag goes first, so the render node is tried for once only; if it cannot be made, later
    // calls give null. Making it asks the parent for its own, so ancestors that are still due are
    // made on the way.
    if (has(kRenderNodeDue)) {
        set(kRenderNodeDue, false);
        makeRenderNode();
    }
    return m_renderNode.Get();
}

GsNodeInstance::~GsNodeInstance() {
    // detach may have run already, as in GsNode::releaseInstances, and must not take the instance
    // out of the counts twice.
    if (!has(kDetached))
        detach();
}

GsViewState* GsNodeInstance::view() const noexcept { return m_entry.view(); }
GsSceneModel* GsNodeInstance::model() const noexcept { return m_entry.model(); }

void GsNodeInstance::makeRenderNode() {
    GsViewState* view = this->view();
    const GsSceneModel* model = this->model();
    const bool secondary = model && model->viewSwitch();
    if (!view->drawView() || !model || (model != view->mainModel() && !secondary))
        return;
    GsDrawableRenderNode* group = m_parent->renderNode();
    // When the parent has no group to offer, an instance of a second model goes below the last
    // top-level instance of the view. Without one it gets no render node.
    if (!group && secondary && model != view->mainModel()) {
        GsNodeInstance* top = view->walk().lastTopInstance;
        group = top ? top->renderNode() : nullptr;
        if (!group)
            return;
    }
    m_renderNode = new GsDrawableRenderNode(this, group);
    // Only instances directly below the root of an ordinary model become the last top instance;
    // deeper ones already have a group above them.
    if (m_parent->m_parent || secondary)
        return;
    view->walk().lastTopInstance = this;
    // All top-level groups of a view share the world in which selections are searched.
    if (GsDrawThread* drawThread = GsGlobals::get().drawThread)
        drawThread->post("configureDrawableRenderNode", [group = m_renderNode, drawView = view->drawView()] {
            // The posted work uses its own copies of the group and the draw view, not the
            // instance, which may have ended by the time it runs.
            if (const GsObjectManager* manager = drawView->objectManager(GsWorldType::Selection))
                group->World(manager->world());
        });
}

void GsNodeInstance::tellFollowers() const {
    // Climbing to the root lets the follower of an ancestor hear about changes far below it.
    // unlinkChild leaves m_parent alone, so this also works for an instance that was just
    // unlinked.
    for (const GsNodeInstance* step = this; step; step = step->m_parent)
        for (GsInstanceFollower* follower = step->m_followers; follower; follower = follower->m_next)
            follower->contentChanged();
}

void GsInstanceFollower::follow(GsNodeInstance* instance) {
    if (instance == m_followed)
        return;
    if (m_followed) {
        // Stepping through the addresses of the links makes the first follower no special case:
        // whichever link points here is redirected.
        GsInstanceFollower** place = &m_followed->m_followers;
        while (*place != this)
            place = &(*place)->m_next;
        *place = m_next;
    }
    m_followed = instance;
    if (instance)
        m_next = std::exchange(instance->m_followers, this);
}

void GsNodeInstance::detach() {
    tellFollowers();
    // Each call takes the first follower off the list, so the loop ends, and no follower is left
    // pointing at this instance.
    while (m_followers)
        m_followers->follow(nullptr);
    if (has(kInViewList))
        view()->removeCameraDependentRecord(this);
    // Has to come before the node and the parent are cleared, since children that end here still
    // climb through this instance to tell followers.
    removeChildren();
    if (m_node && !has(kGroupItem)) {
        m_node->removeInstance(this);
        m_entry.m_expanded -= depth();
    }
    // The walk keeps a plain pointer, and makeRenderNode would otherwise follow it to an instance
    // that is gone.
    if (GsViewState* view = this->view(); view && view->walk().lastTopInstance == this)
        view->walk().lastTopInstance = nullptr;
    m_node = nullptr;
    m_parent = nullptr;
    // Others may still hold the render node, so it has to forget its owner before this reference
    // is dropped.
    if (m_renderNode)
        m_renderNode->clearOwner();
    m_renderNode = nullptr;
    set(kDetached);
}

void GsNodeInstance::removeChildren() {
    removeLeaves();
    // The result is not kept, so each child is destroyed at once, and its destructor clears the
    // levels below in the same way.
    while (m_firstChild)
        unlinkChild(*m_firstChild);
    set(kGrouped, false);
}

// Children

void GsNodeInstance::ensureChildList() {
    if (has(kHasChildren))
        return;
    std::unique_ptr<GsNodeInstance> group;
    // An instance counts leaves or children, not both, so leaves that are already there move into
    // a first group item.
    if (m_firstLeaf) {
        // The leaves so far stay in front of the children.
        group = std::make_unique<GsNodeInstance>(m_node, this, kGroupItem | kHasLeaves);
        group->m_firstLeaf = std::exchange(m_firstLeaf, nullptr);
        group->m_lastLeaf = std::exchange(m_lastLeaf, nullptr);
        // The count moves along with the leaves: with three of them the group gets 3, this
        // instance starts again at 0, and linking the group makes it 1.
        group->m_count = std::exchange(m_count, 0);
        for (GsInstance* leaf = group->m_firstLeaf; leaf; leaf = leaf->nextLeaf)
            leaf->owner = group.get();
        set(kGrouped);
    }
    set(kHasLeaves, false);
    set(kHasChildren);
    if (group)
        link(nullptr, group.release());
}

// Takes over the child and puts it in front of all others when after is null. The caller has to
// run ensureChildList first, because the count would otherwise mix leaves and children.
void GsNodeInstance::link(GsNodeInstance* after, GsNodeInstance* child) {
    GsNodeInstance* before = after ? after->m_nextSibling : m_firstChild;
    child->m_prevSibling = after;
    child->m_nextSibling = before;
    (after ? after->m_nextSibling : m_firstChild) = child;
    (before ? before->m_prevSibling : m_lastChild) = child;
    ++m_count;
}

GsNodeInstance& GsNodeInstance::appendChild(std::unique_ptr<GsNodeInstance> child) {
    ensureChildList();
    GsNodeInstance* added = child.release();
    // Read only after ensureChildList, which may just have put a group there; the new child then
    // comes behind the leaves drawn so far.
    link(m_lastChild, added);
    return *added;
}

GsNodeInstance& GsNodeInstance::insertChildAfter(GsNodeInstance* after, std::unique_ptr<GsNodeInstance> child) {
    ensureChildList();
    GsNodeInstance* added = child.release();
    link(after, added);
    return *added;
}

GsNodeInstance* GsNodeInstance::lastChildItem() const {
    return m_lastChild && m_lastChild->has(kGroupItem) ? m_lastChild->prevChildItem() : m_lastChild;
}

// Answers the child behind which a walk has to go on to reach this node; null means at the front.
GsNodeInstance* GsNodeInstance::childBefore(GsNode& node) {
    if (const GsNodeInstance* own = node.findInstance(*this))
        return own->prevChildItem();
    // Not shown so far: it comes behind the nearest one in front of it that is.
    const GsContainer* order = m_node ? m_node->childContainer() : nullptr;
    size_t place = node.isKindOf(GsDrawableType::StdGenericNode) ? size_t(node.containerIndex) : 0;
    // A node that the container does not hold has no place in the order and comes last.
    if (!order || !order->containsChild(&node))
        return lastChildItem();
    // The stored index is tried first. If another child stands there, the search starts from the
    // front, and it ends because the container is known to hold the node.
    if (order->childAt(place) != &node)
        for (place = 0; order->childAt(place) != &node;)
            ++place;
    // Goes backwards from the place in front of the node: for place 3 it tries 2, 1 and 0.
    // Siblings not shown below this instance are passed over.
    while (place-- > 0)
        if (const GsDrawable* sibling = order->childAt(place); sibling && sibling->isKindOf(GsDrawableType::Node))
            if (GsNodeInstance* shown = static_cast<const GsNode*>(sibling)->findInstance(*this))
                return shown;
    // No earlier sibling is shown, so the node gets its instance right before the first child,
    // still behind a leading group of leaves. A walk that starts at index 0 then finds it in place
    // and replaces nothing.
    if (GsNodeInstance* first = firstChildItem())
        link(first->m_prevSibling, new GsNodeInstance(&node, this, 0));
    return nullptr;
}

// Ownership passes to the caller, and a result that is ignored destroys the child. m_parent stays
// set, because detach still needs the way up.
std::unique_ptr<GsNodeInstance> GsNodeInstance::unlinkChild(GsNodeInstance& child) {
    (child.m_prevSibling ? child.m_prevSibling->m_nextSibling : m_firstChild) = child.m_nextSibling;
    (child.m_nextSibling ? child.m_nextSibling->m_prevSibling : m_lastChild) = child.m_prevSibling;
    child.m_prevSibling = child.m_nextSibling = nullptr;
    // With the last item gone the instance may hold leaves directly again, so the flags for
    // children and groups go too.
    if (--m_count == 0) {
        set(kHasChildren, false);
        set(kGrouped, false);
    }
    return std::unique_ptr<GsNodeInstance>(&child);
}

void GsNodeInstance::dropChild(GsNodeInstance& child, bool leavesStale) {
    // Must come first, since destroying the child removes its leaves and leaves nothing to mark.
    if (leavesStale)
        child.markLeavesStale();
    unlinkChild(child);
}

GsNodeInstance* GsNodeInstance::firstChildItem() const {
    return m_firstChild && m_firstChild->has(kGroupItem) ? m_firstChild->nextChildItem() : m_firstChild;
}

GsNodeInstance* GsNodeInstance::nextChildItem() const {
    GsNodeInstance* next = m_nextSibling;
    while (next && next->has(kGroupItem))
        next = next->m_nextSibling;
    return next;
}

GsNodeInstance* GsNodeInstance::prevChildItem() const {
    GsNodeInstance* before = m_prevSibling;
    while (before && before->has(kGroupItem))
        before = before->m_prevSibling;
    return before;
}

size_t GsNodeInstance::childCount() const {
    // Without children the count is that of the leaves.
    if (!has(kHasChildren))
        return 0;
    if (!has(kGrouped))
        return m_count;
    // Group items are in the count as well: two children with a group between them make 3, so they
    // have to be counted one by one.
    size_t count = 0;
    for (const GsNodeInstance* child = firstChildItem(); child; child = child->nextChildItem())
        ++count;
    return count;
}

GsNodeInstance* GsNodeInstance::childAt(GsNode* node, size_t index, GsNodeInstance* after) {
    const auto make = [&] { return std::make_unique<GsNodeInstance>(node, this, 0); };
    // With a child to start behind, the index plays no part. A following child of another node is
    // kept and moves one place back; truncateChildren can drop it later.
    if (after) {
        GsNodeInstance* next = after->nextChildItem();
        if (next && next->m_node == node)
            return next;
        return next ? &insertChildAfter(after, make()) : &appendChild(make());
    }
    GsNodeInstance* child;
    // Going backwards pays only near the end: of 10 children, index 8 is above 6 and takes one
    // step from the last. It needs a list without groups, as these would shift the positions.
    if (!has(kGrouped) && has(kHasChildren) && index < m_count && index > m_count / 2 + 1) {
        child = m_lastChild;
        for (size_t i = m_count - 1; i > index; --i)
            child = child->m_prevSibling;
    } else {
        child = firstChildItem();
        for (size_t i = 0; i < index && child; ++i)
            child = child->nextChildItem();
    }
    // The index lies behind the last child.
    if (!child)
        return &appendChild(make());
    if (child->m_node == node)
        return child;
    // The new one first, so that the list never runs empty and keeps its groups.
    GsNodeInstance& added = insertChildAfter(child, make());
    dropChild(*child, true);
    return &added;
}

void GsNodeInstance::truncateChildren(size_t count, GsNodeInstance* after) {
    if (!has(kHasChildren))
        return;
    // With a child given, everything behind it goes and the count is not used; otherwise the first
    // count children stay.
    GsNodeInstance* child = after ? after->nextChildItem() : firstChildItem();
    for (size_t i = 0; !after && i < count && child; ++i)
        child = child->nextChildItem();
    while (child) {
        // Fetched before the drop, which destroys the child along with its links.
        GsNodeInstance* next = child->nextChildItem();
        dropChild(*child, true);
        child = next;
    }
}

// Leaves

GsInstance* GsNodeInstance::nextLeafOf(const GsInstance* leaf) { return leaf->nextLeaf; }

void GsNodeInstance::insertLeafBehind(GsInstance* leaf, size_t visited, GsNodeInstance* lastVisited) {
    // Without the last visited child it is found by counting: for visited 3 the loop takes two
    // steps from the first child and stops at the third. With 0 visited the leaf goes to the
    // front.
    if (visited > 0 && !lastVisited)
        for (lastVisited = firstChildItem(); lastVisited && --visited > 0;)
            lastVisited = lastVisited->nextChildItem();
    insertLeaf(leaf, lastVisited);
}

void GsNodeInstance::insertLeaf(GsInstance* leaf, GsNodeInstance* after) {
    if (has(kHasChildren)) {
        set(kGrouped);
        // The leaves between two children have one group.
        GsNodeInstance* group = after && after->has(kGroupItem) ? after : after ? after->m_nextSibling : m_firstChild;
        // An existing group takes the leaf at its end, so leaves drawn one after another keep
        // their order; only a gap without a group gets a new one.
        if (!group || !group->has(kGroupItem))
            link(after, group = new GsNodeInstance(m_node, this, kGroupItem));
        // A group item has no children, so this call puts the leaf straight into the group's own
        // list.
        group->insertLeaf(leaf, nullptr);
        return;
    }
    set(kHasLeaves);
    leaf->owner = this;
    leaf->prevLeaf = m_lastLeaf;
    leaf->nextLeaf = nullptr;
    (m_lastLeaf ? m_lastLeaf->nextLeaf : m_firstLeaf) = leaf;
    m_lastLeaf = leaf;
    ++m_count;
}

// Has to be called on the leaf's owner, which can be a group item, since the ends of the list and
// the count are changed here.
void GsNodeInstance::unlinkLeaf(GsInstance* leaf) {
    (leaf->prevLeaf ? leaf->prevLeaf->nextLeaf : m_firstLeaf) = leaf->nextLeaf;
    (leaf->nextLeaf ? leaf->nextLeaf->prevLeaf : m_lastLeaf) = leaf->prevLeaf;
    leaf->prevLeaf = leaf->nextLeaf = nullptr;
    // A group item that runs empty stays in its parent's list, which is why firstLeaf also checks
    // that a group has a leaf.
    if (--m_count == 0)
        set(kHasLeaves, false);
}

void GsNodeInstance::removeLeaves() {
    forEachLeaf([](GsInstance* leaf) {
        if (leaf->producer)
            leaf->producer->eraseInstance(leaf);
        // The owner may be a group item instead of this instance. The release is queued last, once
        // neither the producer nor a list refers to the leaf.
        leaf->owner->unlinkLeaf(leaf);
        leaf->queueRelease();
    });
}

void GsNodeInstance::removeLeavesOfSubtree() {
    for (GsNodeInstance* child = firstChildItem(); child; child = child->nextChildItem())
        child->removeLeavesOfSubtree();
    removeLeaves();
}

GsInstance* GsNodeInstance::firstLeaf() const {
    // Only the instance's own leaves count here, so real children are passed over. The fallback
    // serves an instance that has no children and holds its leaves itself.
    for (const GsNodeInstance* item = m_firstChild; item; item = item->m_nextSibling)
        if (item->has(kGroupItem) && item->m_firstLeaf)
            return item->m_firstLeaf;
    return m_firstLeaf;
}

GsInstance* GsNodeInstance::outermostLeaf(bool last) const {
    // Group items and children are searched alike, from the wanted end inwards, and a subtree
    // without leaves gives way to the next one.
    for (const GsNodeInstance* child = last ? m_lastChild : m_firstChild; child;
         child = last ? child->m_prevSibling : child->m_nextSibling)
        if (GsInstance* leaf = child->outermostLeaf(last))
            return leaf;
    return last ? m_lastLeaf : m_firstLeaf;
}

GsInstance* GsNodeInstance::adjacentLeaf(bool before) const {
    // Starts with the siblings, not with this instance's own leaves, and goes one level up when
    // they yield nothing. Going backwards, the nearest leaf of a sibling is its last one, hence
    // the same flag for outermostLeaf.
    for (const GsNodeInstance* step = this; step; step = step->m_parent)
        for (const GsNodeInstance* sibling = before ? step->m_prevSibling : step->m_nextSibling; sibling;
             sibling = before ? sibling->m_prevSibling : sibling->m_nextSibling)
            if (GsInstance* leaf = sibling->outermostLeaf(before))
                return leaf;
    // The tree is used up, so the search moves on to the trees of the neighbouring entries, of
    // which some may have no leaves.
    for (const GsViewModelEntry* entry = before ? m_entry.prevEntry() : m_entry.nextEntry(); entry;
         entry = before ? entry->prevEntry() : entry->nextEntry())
        if (GsInstance* leaf = entry->root() ? entry->root()->outermostLeaf(before) : nullptr)
            return leaf;
    return nullptr;
}

void GsNodeInstance::markLeavesStale() {
    forEachLeaf([](GsInstance* leaf) { leaf->markStale(false); });
}

void GsNodeInstance::attachDeferredLeaves(VYR::Graphics::ARenderList* collector) {
    forEachLeaf([&](GsInstance* leaf) {
        if (!leaf->has(GsInstance::kAttachDeferred))
            return;
        if (collector) {
            // Leaves only this one leaf out: its deferred flag stays set, so a later call without
            // a collector still attaches it.
            if (leaf->has(GsInstance::kLevelOfDetail))
                return;
            leaf->set(GsInstance::kHandedToCollector);
            // Only leaves with a geometry node are added to the list; the others are marked as
            // handed over all the same, and all of them are attached below.
            if (leaf->nodeMode() == GsInstance::kGeometryNode)
                collector->Add(leaf->renderNode.Get());
        }
        leaf->set(GsInstance::kAttachDeferred, false);
        leaf->attachToWorld();
    });
}

void GsNodeInstance::readdInteractionHidden() {
    forEachLeaf([](GsInstance* leaf) { leaf->readdToParentGroup(); });
    for (GsNodeInstance* child = firstChildItem(); child; child = child->nextChildItem())
        child->readdInteractionHidden();
}

// Entries and paths

GsViewModelEntry::GsViewModelEntry(GsViewState* view, GsSceneModel* model, GsNode* node, GsViewModelEntry* prevEntry,
                                   GsViewModelEntry* nextEntry)
    : m_view(view), m_model(model), m_node(node), m_prevEntry(prevEntry), m_nextEntry(nextEntry),
      m_root(std::make_unique<GsNodeInstance>(*this)) {
    // The entry puts itself between its two neighbours, which have to be adjacent; null stands for
    // an end of the chain.
    if (prevEntry)
        prevEntry->m_nextEntry = this;
    if (nextEntry)
        nextEntry->m_prevEntry = this;
}

GsViewModelEntry::~GsViewModelEntry() {
    // Done by hand at the start, because instances that end still ask the entry for its view and
    // model and lower its sum of depths.
    companion.reset();
    m_root.reset();
    if (m_prevEntry)
        m_prevEntry->m_nextEntry = m_nextEntry;
    if (m_nextEntry)
        m_nextEntry->m_prevEntry = m_prevEntry;
}

void buildDrawableLinkPath(const GsNodeInstance& instance, ZxArray<ZxGsDrawableLink>& path) {
    std::vector<GsNode*> nodes;
    // Stops below the root, which has no node. Group items are left out because they repeat the
    // node of their parent and would name it twice.
    for (const GsNodeInstance* step = &instance; step && step->parent(); step = step->parent())
        if (!step->has(GsNodeInstance::kGroupItem))
            nodes.push_back(step->node());
    std::reverse(nodes.begin(), nodes.end());
    appendDrawableLinks(nodes, path);
}

void appendDrawableLinks(const std::vector<GsNode*>& nodes, ZxArray<ZxGsDrawableLink>& path) {
    for (GsNode* node : nodes) {
        const bool isPlace = !node->objectId().isNull();
        // Nodes without an id are left out unless they are the last: A, x, B gives links for A and
        // B, while A, x gives both.
        if (isPlace || node == nodes.back())
            path.append(ZxGsDrawableLink{node->objectId(), node->drawable(), node});
        // A node that takes no children ends the path, even if more nodes follow in the list.
        if (!node->canHaveChildren())
            break;
    }
}
