/*
 * Keeps what a drawable has drawn as results (world results, children and viewport results) and
 * shows them in views, or has them made anew when they are no longer valid. draw decides whether
 * the node is shown at all, regenerateOrDraw picks the way, and drawResults either keeps the place
 * of the last walk or replays the results in order. Invalidation drops results and renews the
 * change stamp that the walks compare; stale bounds are passed up to the parents. Entities may
 * also share merged shapes, which break up when one of them leaves and are merged again at the
 * next draw.
 */
#include "model/GsStdGenericNode.h"

#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"
#include "common/GsDoor.h"
#include "common/MatrixStack.h"
#include "drawables/containers/GsAttributeContainer.h"
#include "drawables/containers/GsIndexedGeomContainer.h"
#include "host/Spanlet.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGiDrawable.h"
#include "model/GsModel.h"
#include "model/GsModelObserver.h"
#include "model/GsNodeDrawScope.h"
#include "model/GsShapeOrder.h"
#include "model/regeneration/GsRegenPacket.h"
#include "model/regeneration/GsRegenTypesContainer.h"
#include "model/regeneration/GsViewportDrawContainer.h"
#include "render/traversal/Pipeline.h"
#include "scene/GsChangeRecord.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsRenderPass.h"
#include "scene/GsViewModelEntry.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <utility>

namespace {

bool isContainerOf(const GsDrawable* drawable, uint32_t type) { return drawable && drawable->drawableType() == type; }

/// Nodes inside each other; an insert and its block are two. What lies deeper isn't drawn: the stack has an end, and
/// picks go no deeper, where a node may have a group and a cell.
constexpr size_t kDeepest = VYR::Graphics::Pipeline::kDeepest / 2;
/// Packets that come back show the next level only, so that each costs a round. What lies deeper than drawings usually
/// nest is drawn at once.
constexpr size_t kDeepestByPacket = 32;

/// The next place that the walk has had before; null behind the last one.
GsNodeInstance* nextPlace(GsInstanceStackEntry& entry) {
    // With a last child the next place is its sibling; with nothing visited it is the first child.
    // An entry that has visited something but knows no last child gives null. drawInPlaceOf relies
    // on these two starts when it sets up an entry by hand.
    entry.checkHint();
    if (entry.lastChild)
        return entry.lastChild->nextChildItem();
    return entry.visited == 0 && entry.instance ? entry.instance->firstChildItem() : nullptr;
}

/// Whether the walk may still go into the node, after all that the entity around it has shown.
bool hasRoom(const GsNode& node, GsViewState& view) {
    std::vector<GsInstanceStackEntry>& around = view.traits().instances();
    if (around.empty())
        return true;
    const GsNodeInstance& above = *around.back().instance;
    GsViewModelEntry& entry = above.entry();
    constexpr uint32_t kBlock = 1; // the one that the view shows
    // A node at the top, or one directly within the shown block, starts a new count for its
    // expansion. With a place above of depth 2 and two entries on the stack, the checks below
    // apply instead.
    if (above.depth() <= kBlock || around.size() == 1) {
        entry.expansion.beginEntity();
        return true;
    }
    // Deeper nodes are asked for one by one, and a no leaves out this node with all that lies in
    // it.
    if (!entry.expansion.goesOn(above.depth()))
        return false;
    if (!entry.isFull() || entry.expansion.isSmall())
        return true;
    // A full entry takes no new places, but a node that had the next place in the last walk needs
    // none and may still be shown. So what was visible before doesn't vanish when the limit is
    // reached.
    const GsNodeInstance* place = nextPlace(around.back());
    return place && place->node() == &node;
}

/// The host has the view drawn while the node draws for another one: it shows the node the next time.
void showLater(GsStdGenericNode& drawing, GsViewState& view) {
    const auto isIt = [&](const GsInstanceStackEntry& entry) {
        return entry.instance && entry.instance->node() == &drawing;
    };
    if (!view.walk().model || std::ranges::any_of(view.traits().instances(), isIt))
        return; // a block that inserts itself
    GsDoor::afterwards([node = GsPtr<GsStdGenericNode>(&drawing), model = GsPtr<GsModel>(toGsModel(view.walk().model)),
                        host = GsHandle(&view.host())] {
        // Node and model are held until then, the view is not. It is looked up again by its host,
        // and if no entry has that host any more nothing happens.
        for (const auto& entry : model->viewEntries())
            if (&entry->view->host() == host.get()) {
                entry->view->noteRegenerated(*node, *model);
                entry->view->jobFinished(true);
            }
    });
}

} // namespace

GsPtr<GsStdGenericNode> GsStdGenericNode::create(ZxGiDrawable& drawable) {
    auto node = GsPtr<GsStdGenericNode>::first(new GsStdGenericNode(drawable, GsNodeFlag::kNeedsViewportDraw));
    node->takeObjectId(false);
    return node;
}

GsStdGenericNodeImp::GsStdGenericNodeImp(uint64_t word, uint32_t flags) : GsStdNodeImp(word, flags) {}
GsStdGenericNodeImp::~GsStdGenericNodeImp() = default;

GsStdGenericNode::GsStdGenericNode(ZxGiDrawable& drawable, uint32_t flags)
    : GsStdNode(std::make_unique<GsStdGenericNodeImp>(reinterpret_cast<uint64_t>(&drawable), flags)) {}

GsStdGenericNode::~GsStdGenericNode() {
    // The merged shapes may live on with the other entities, so this one has to be taken out of
    // them before it is gone.
    if (mergedShapes())
        mergedShapes()->forget(*this);
}

// Merged lines

GsNode& GsStdGenericNode::shownBy() {
    // The entity of the first part draws for the whole run. When the shapes are broken, or the
    // first entity has left and its part is empty, each entity stands for itself.
    GsMergedShapes* const merged = mergedShapes();
    GsNode* const first = merged && !merged->isBroken() ? merged->parts().front().entity : nullptr;
    return first ? *first : *this;
}

void GsStdGenericNode::mergeShapes(std::vector<std::vector<GsMergedShapes::Part>> kinds) {
    // Kinds without parts would yield shapes with no first part, which much of the code here reads
    // without asking.
    std::erase_if(kinds, [](const auto& parts) { return parts.empty(); });
    // One part alone has nobody to share with: it loses its merged shapes and draws its own
    // children again.
    if (kinds.size() == 1 && kinds.front().size() == 1) {
        static_cast<GsStdGenericNode*>(kinds.front().front().entity)->genericImp().mergedShapes = nullptr;
        return;
    }
    std::vector<GsMergedShapes*> together;
    for (std::vector<GsMergedShapes::Part>& parts : kinds) {
        // One object for each kind, owned by the entities of its parts through their pointers. The
        // list handed to drawTogether below holds plain pointers, so the entities must have taken
        // theirs before this reference ends.
        const GsPtr<GsMergedShapes> shapes(new GsMergedShapes(std::move(parts)));
        for (const GsMergedShapes::Part& part : shapes->parts())
            static_cast<GsStdGenericNode*>(part.entity)->genericImp().mergedShapes = shapes;
        together.push_back(shapes.get());
    }
    GsMergedShapes::drawTogether(std::move(together));
}

void GsStdGenericNode::leaveMergedShapes(bool isChanging) {
    // Taken out before anything else, so that a call coming back here through the redrawing below
    // finds null and returns at once.
    const GsPtr<GsMergedShapes> merged = std::exchange(genericImp().mergedShapes, nullptr);
    if (!merged)
        return;
    // The others are merged when they are drawn, however many leave until then. Their first ones have to be told.
    const auto redraw = [&](GsNode* entity) {
        // An entity that has left is null here. This entity is skipped when it is changing by
        // itself; draw passes false, and then it is stamped and redrawn like the others.
        if (!entity || (entity == this && isChanging))
            return;
        static_cast<GsStdGenericNode*>(entity)->takeNewStamp();
        std::vector<GsSceneModel*> models;
        entity->collectModels(models);
        for (GsSceneModel* model : models)
            if (merged->parent())
                toGsModel(model)->redrawChild(*merged->parent(), *entity);
            else // merged for a window that is gone, while others wait to show them
                for (const auto& entry : toGsModel(model)->viewEntries())
                    entry->view->noteRegenerated(*entity, *toGsModel(model));
    };
    // Marks one run as broken and has its first entity, which drew for all, drawn anew. A run that
    // is broken already is passed over, so however many entities leave, the first one is told only
    // once.
    const auto breakUp = [&](GsMergedShapes& shapes) {
        GsNode* const first = shapes.parts().front().entity;
        if (shapes.isBroken())
            return;
        // The node that holds the first entity is found through its places, the last one with a
        // parent counting. It may stay null, which redraw handles by telling the views of the
        // models instead.
        GsNode* parent = nullptr;
        if (first)
            for (const GsNodeInstance* instance : static_cast<GsStdGenericNode*>(first)->instances())
                if (instance->parent() && instance->parent()->node())
                    parent = instance->parent()->node();
        shapes.breakUp(parent);
        if (first)
            first->releaseInstances();
        redraw(first);
    };
    // Read before forget takes this entity out, or the comparison below would fail for a first one
    // that leaves.
    GsNode* const first = merged->parts().front().entity;
    // The runs of the other kinds are drawn in one order with this one, so they are broken with
    // it: the gap that this entity leaves may part them, too.
    const std::vector<GsPtr<GsMergedShapes>> all = merged->allTogether();
    breakUp(*merged);
    for (const GsPtr<GsMergedShapes>& shapes : all)
        breakUp(*shapes);
    const size_t index = merged->forget(*this);
    // The first one was redrawn when its run broke up; another one has to be told here that it now
    // draws for itself.
    if (first != this)
        redraw(this);
    // An index at the end means that this entity had no part, and so it leaves no gap behind.
    if (index == merged->parts().size())
        return;
    // What comes behind it is led by others.
    for (const GsPtr<GsMergedShapes>& shapes : all)
        if (const auto next = std::ranges::upper_bound(shapes->parts(), merged->parts()[index].place, {},
                                                       &GsMergedShapes::Part::place);
            next != shapes->parts().end())
            redraw(next->entity);
}

void GsStdGenericNode::splitMergedShapes() {
    // Held here because the loop clears the very pointers that keep the shapes alive. Unlike
    // leaveMergedShapes this ends the sharing for the entities of all kinds at once, without
    // breaking up runs for a later merge; new stamps keep the walks from reusing their old places.
    if (const GsPtr<GsMergedShapes> merged(mergedShapes()); merged)
        for (const GsPtr<GsMergedShapes>& shapes : merged->allTogether())
            for (const GsMergedShapes::Part& part : shapes->parts())
                if (auto* entity = static_cast<GsStdGenericNode*>(part.entity)) {
                    entity->genericImp().mergedShapes = nullptr;
                    entity->takeNewStamp();
                }
}

void GsStdGenericNode::mergeBrokenShapes(GsViewState& view) {
    if (!mergedShapes() || !mergedShapes()->isBroken())
        return;
    const std::vector<GsPtr<GsMergedShapes>> all = mergedShapes()->allTogether();
    // These point into the shapes held by the list above. mergeShapes gives the entities other
    // shapes while the loop still reads the parts, so that list has to stay until the end.
    std::vector<const GsMergedShapes::Part*> parts;
    for (const GsPtr<GsMergedShapes>& shapes : all)
        for (const GsMergedShapes::Part& part : shapes->parts())
            if (part.entity)
                parts.push_back(&part);
    // The parts of one run lie in order of their place already; those of several kinds have to be
    // brought into one sequence.
    if (all.size() > 1)
        std::ranges::sort(parts, {}, &GsMergedShapes::Part::place);
    std::vector<uint32_t> gaps = mergedShapes()->gaps();
    std::ranges::sort(gaps);
    auto gap = gaps.begin();
    std::vector<std::vector<GsMergedShapes::Part>> kinds(kShapeKinds);
    GsShapeOrder order;
    // Ends the runs of all kinds together. mergeShapes gets a copy, so the outer list keeps its
    // entry for each kind and only the runs in it are emptied. Without parts it does nothing, as
    // happens when two gaps follow each other.
    const auto merge = [&] {
        if (std::ranges::any_of(kinds, [](const auto& run) { return !run.empty(); }))
            mergeShapes(kinds);
        for (auto& run : kinds)
            run.clear();
        order.clear();
    };
    bool isSplit = false;
    for (const GsMergedShapes::Part* part : parts) {
        // Shapes may not be merged across a place that something has left. With parts at 2, 3, 5
        // and 6 and a gap at 4, the runs of 2 and 3 are ended when 5 comes up, and 5 begins new
        // ones.
        for (; gap != gaps.end() && *gap < part->place; ++gap) {
            merge();
            isSplit = false;
        }
        const GsShapeKind kind = shapeKindOf(*part->shape);
        const GsBounds box = part->entity->bounds();
        std::vector<GsMergedShapes::Part>& run = kinds[size_t(kind)];
        // They all fitted the first one, and the order in which the kinds began; both may be others now.
        const bool isOutOfOrder = !order.canJoin(kind, box);
        // A part is compared with the first one of its run only. When it doesn't fit, the runs of
        // the other kinds end with it, since a kind that went on would be drawn before shapes that
        // came earlier than its next part.
        if (isOutOfOrder || (!run.empty() && !fitTogether(*run.front().shape, *part->shape, box))) {
            merge();
            isSplit = true;
        }
        // A part that begins a run after such a split becomes the one that draws, though its place
        // may look unchanged. The new stamp prevents reuse, and the walk is repeated in case it
        // has passed that place.
        if (isSplit && run.empty()) { // nobody has told it that it draws the others
            static_cast<GsStdGenericNode*>(part->entity)->takeNewStamp();
            view.walk().mustRepeat = true;
            redrawOtherPlaces(view);
        }
        run.push_back(*part);
        order.add(kind, box);
        // It stays alone. Where each line has a mask, all would part if the next ones began with a mask again.
        if (isOutOfOrder)
            merge();
    }
    // The last runs have no gap or misfit behind them that would end them.
    merge();
}

void GsStdGenericNode::redrawOtherPlaces(GsViewState& view) {
    const GsNodeInstance* place = view.traits().currentInstance();
    // draw comes here before the node is on the stack, so the current place is that of the block;
    // drawWorldChildren comes with the node itself on it, and then the block is one above. There
    // must be a current place either way.
    const GsNode& block = *(place->node() == this ? place->parent() : place)->node();
    // The block is redrawn wherever it is shown, except in this view for the model of this walk,
    // which is being drawn right now.
    for (const GsNodeInstance* shown : block.instances())
        if (GsModel* model = toGsModel(shown->model()); shown->view() != &view || model != view.walk().model) {
            auto* const other = static_cast<GsModelObserver*>(shown->view());
            other->noteRegenerated(block, *model);
            other->setInvalid(true); // until its next walk picks miss them
        }
}

void GsStdGenericNode::drawInPlaceOf(GsViewState& view) {
    std::vector<GsInstanceStackEntry>& instances = view.traits().instances();
    if (instances.empty())
        return;
    // A copy, because the entry on the stack is changed below and has to be put back whole: the
    // walk around goes on from where it was.
    const GsInstanceStackEntry place = instances.back();
    if (GsNodeInstance* own = findInstance(*place.instance)) {
        GsNodeInstance* before = own->prevChildItem();
        // Makes the walk look as if it stood just before this entity, so that its own place is the
        // next one. Behind a sibling that is one visited place with the sibling as last child; for
        // a first child it is none and null.
        instances.back() = {place.instance, place.key, before ? 1u : 0u, before ? 0u : size_t(-1), before};
    }
    {
        GsNodeDrawScope scope(*this, view);
        if (hasFlag(GsNodeFlag::kEntity))
            scope.enterEntity();
        replayResults(view);
    }
    instances.back() = place;
}

GsContainer* GsStdGenericNode::childContainer() const {
    // With kSingleChild set, children holds a single drawable that is no container, and casting it
    // would be wrong. Callers get null for it as for a node without content, and have to look at
    // children themselves if the difference matters.
    return hasFlag(GsNodeFlag::kSingleChild) ? nullptr : static_cast<GsContainer*>(children());
}

bool GsStdGenericNode::holdsNodeOnlyOf(const GsModel& model) const {
    const GsContainer* container = childContainer();
    for (size_t i = 0; container && i < container->childCount(); ++i) {
        const GsDrawable* child = container->childAt(i);
        if (child && child->isKindOf(GsDrawableType::Node) && static_cast<const GsNode*>(child)->belongsOnlyTo(&model))
            return true;
    }
    return false;
}

void GsStdGenericNode::accept(GsVisitor& visitor) { visitor.visitStdGenericNode(*this); }

void GsStdGenericNode::acceptViewportResults(GsVisitor& visitor) {
    if (viewportResults())
        viewportResults()->accept(visitor);
}

// Children

bool GsStdGenericNode::canHaveChildren() const { return childContainer() != nullptr; }

// While the node's children are being drawn their list must not change: the node is drawn anew afterwards instead.

void GsStdGenericNode::addChild(GsNode& node) {
    if (hasFlag2(GsNodeFlag2::kDrawing)) {
        invalidateSelf(0);
    } else if (GsContainer* container = childContainer()) {
        container->addChild(&node);
        outdateBounds();
    }
}

void GsStdGenericNode::removeChild(GsNode& node) {
    if (hasFlag2(GsNodeFlag2::kDrawing))
        invalidateSelf(0);
    else if (GsContainer* container = childContainer()) {
        container->removeChild(&node);
        outdateBounds();
    }
}

bool GsStdGenericNode::moveChild(GsNode& node, GsNode* anchor, uint32_t position) {
    GsContainer* container = childContainer();
    if (container && hasFlag2(GsNodeFlag2::kDrawing)) {
        invalidateSelf(0);
        // The list stays as it is, but the move counts as done, because the node is drawn anew and
        // brings its children in their order. Otherwise a move changes the order only, so the
        // bounds aren't outdated as they are in addChild.
        return true;
    }
    return container && container->moveChild(node, anchor, position);
}

bool GsStdGenericNode::queryChildren() const {
    const GsContainer* container = childContainer();
    return container && container->reservedQuery();
}

void GsStdGenericNode::selectTristrips(GsDrawableList& found) const {
    if (const GsContainer* container = childContainer())
        container->selectTristrips(found);
    else if (isContainerOf(children(), GsDrawableType::Tristrip))
        found.emplace_back(children());
    if (viewportResults())
        viewportResults()->selectTristrips(found);
}

void GsStdGenericNode::selectRenderBuffers(GsDrawableList& found) const {
    if (const GsContainer* container = childContainer())
        container->selectRenderBuffers(found);
    else if (isContainerOf(children(), GsDrawableType::RenderBuffer))
        found.emplace_back(children());
    if (viewportResults())
        viewportResults()->selectRenderBuffers(found);
}

bool GsStdGenericNode::referencesDrawable(const GsDrawable& drawable) const {
    if (!isValid())
        return false;
    if (worldResults() && worldResults()->containsChild(&drawable))
        return true;
    if (hasFlag(GsNodeFlag::kSingleChild))
        return children() == &drawable;
    return (childContainer() && childContainer()->containsChild(&drawable)) ||
           (viewportResults() && viewportResults()->containsChild(&drawable));
}

GsDrawable* GsStdGenericNode::findChildByType(uint32_t code) const {
    if (!isValid())
        return nullptr;
    // The first match wins: world results, then the children, then the viewport results.
    GsDrawable* found = worldResults() ? worldResults()->findChildOfType(code) : nullptr;
    if (!found && children()) {
        if (const GsContainer* container = childContainer())
            found = container->findChildOfType(code);
        else if (GsDrawableType::matches(children()->drawableType(), code))
            found = children();
    }
    return found || !viewportResults() ? found : viewportResults()->findChildOfType(code);
}

void GsStdGenericNode::addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const {
    stack.addTo(bounds, this->bounds());
}

void GsStdGenericNode::computeBounds() {
    const GsBounds former = m_bounds;
    measureResults();
    // Parents are told only if the box is another one; measuring the same again would otherwise
    // make all nodes above measure themselves for nothing.
    if (!(m_bounds == former))
        outdateBoundsOfParents();
}

void GsStdGenericNode::measureResults(bool areJustRecorded) {
    setFlag2(GsNodeFlag2::kBoundsStale, false);
    m_bounds.clear();
    // Right after recording, an indexed container already knows the box of what it took in, which
    // spares going through its content. A node that isn't valid ends with empty bounds.
    if (areJustRecorded && isValid() && isContainerOf(children(), GsDrawableType::IndexedGeomContainer))
        m_bounds.add(static_cast<const GsIndexedGeomContainer*>(children())->recordedBounds());
    else if (isValid() && children())
        children()->addBounds(m_bounds);
    if (isValid() && viewportResults())
        viewportResults()->addBounds(m_bounds);
}

void GsStdGenericNode::outdateBoundsOfParents() {
    if (!hasInstances())
        return;
    for (const GsNodeInstance* instance : instances()) {
        GsNode* parent = instance->parent() ? instance->parent()->node() : nullptr;
        if (parent && parent->isKindOf(GsDrawableType::StdGenericNode))
            static_cast<GsStdGenericNode*>(parent)->outdateBounds();
    }
}

/// What has no place in the view, or none any more, knows by the walk alone who holds it.
void GsStdGenericNode::outdateBoundsAbove(const GsViewState& view) {
    outdateBoundsOfParents();
    const GsNodeInstance* above = view.traits().instanceAboveNew(*this);
    if (above && above->node() && above->node()->isKindOf(GsDrawableType::StdGenericNode))
        static_cast<GsStdGenericNode*>(above->node())->outdateBounds();
}

void GsStdGenericNode::outdateBounds() {
    // A stale node has passed this on before, so the climb ends here. As the flag is set before
    // the parents are told, it ends for nodes that hold each other, too.
    if (hasFlag2(GsNodeFlag2::kBoundsStale))
        return;
    setFlag2(GsNodeFlag2::kBoundsStale);
    outdateBoundsOfParents();
}

// Invalidation

bool GsStdGenericNode::outlivesDrawable() const {
    // Such a part has lost its drawable, so nobody could make its results again. invalidateSelf
    // and invalidateForHint therefore leave it as it is until it is detached.
    return hasFlag2(GsNodeFlag2::kPart) && !drawableWord() && !hasFlag(GsNodeFlag::kDetached);
}

void GsStdGenericNode::detachDrawable() {
    // What an entity drew with the help of a short-lived drawable stays until the entity itself draws again.
    if (hasFlag2(GsNodeFlag2::kPart) && !hasFlag(GsNodeFlag::kErased))
        GsNode::detach();
    else
        GsNode::detachDrawable();
}

void GsStdGenericNode::invalidateSelf(uint32_t mode) {
    if (!outlivesDrawable())
        GsStdNode::invalidateSelf(mode);
}

void GsStdGenericNode::detach() {
    // Set before the base class does its part: from here on outlivesDrawable is false, so an
    // invalidation is no longer held off, and draw leaves the node out.
    setFlag(GsNodeFlag::kDetached);
    GsStdNode::detach();
}

void GsStdGenericNode::setHasViewportDraw(bool on) {
    setFlag(GsNodeFlag::kHasViewportDraw, on);
    // create sets kNeedsViewportDraw; it goes once viewport drawing is known to exist, except for
    // a node held by id. Switching viewport drawing off doesn't set it again.
    if (on && !hasFlag(GsNodeFlag::kHeldById))
        setFlag(GsNodeFlag::kNeedsViewportDraw, false);
}

void GsStdGenericNode::releaseResults() {
    if (mergedShapes())
        leaveMergedShapes();
    // A block that draws itself anew may have others among them, or another order.
    if (const GsContainer* entities = isBlock(this) ? childContainer() : nullptr)
        for (size_t i = 0; i < entities->childCount(); ++i)
            if (GsDrawable* child = entities->childAt(i); child && child->isKindOf(GsDrawableType::StdGenericNode))
                static_cast<GsStdGenericNode*>(child)->splitMergedShapes();
    // Taken out first: what ends with them may come back here.
    const GsPtr<GsAttributeContainer> world = std::exchange(genericImp().worldResults, nullptr);
    const GsPtr<GsDrawable> children = std::exchange(genericImp().children, nullptr);
    const GsPtr<GsViewportDrawContainer> viewport = std::exchange(genericImp().viewportResults, nullptr);
    // Belongs to the content just taken out. If it stayed, childContainer would return null for a
    // container that comes next.
    setFlag(GsNodeFlag::kSingleChild, false);
    m_bounds.clear();
}

bool GsStdGenericNode::invalidateForModelHint(uint32_t hint, void* argument, bool groupMembersToo) {
    return invalidateForHint(hint, argument);
}

// Returns whether anything had to go. Depending on the hint that is the whole node, its world
// results alone, or just what the containers drop by themselves.
bool GsStdGenericNode::invalidateForHint(uint32_t hint, void* argument) {
    if (outlivesDrawable())
        return false;
    struct Rule {
        uint32_t hint;
        bool concerned;
    };
    // A hint takes the whole node only if the node has the matching flag. The hint for hatches
    // invalidates a node with kHatch entirely, while one without it passes the hint on to its
    // containers below, which may still drop something.
    const Rule rules[] = {
        {ZxGsModel::kHintAll, true},
        {ZxGsModel::kHintHatches, hasFlag(GsNodeFlag::kHatch)},
        {ZxGsModel::kHintExternalReferences, hasFlag(GsNodeFlag::kExternalReference)},
        {ZxGsModel::kHintRasterImages, hasFlag2(GsNodeFlag2::kRasterImage)},
        {ZxGsModel::kHintUnderlays, hasFlag2(GsNodeFlag2::kUnderlay)},
        {ZxGsModel::kHint14, hasFlag2(GsNodeFlag2::kRefreshScaleDependent)},
        // Its attributes may hold what the entity has said while it drew.
        {ZxGsModel::kHintWorldResults, hasFlag(GsNodeFlag::kSingleChild)},
    };
    const bool all = std::ranges::any_of(rules, [&](const Rule& rule) { return rule.hint == hint && rule.concerned; });
    // Results that are being drawn can't be taken apart: all of them go afterwards.
    if (all || hasFlag2(GsNodeFlag2::kDrawing)) {
        invalidateSelf(0);
        return true;
    }

    if (hint == ZxGsModel::kHintWorldResults) {
        if (hasFlag2(GsNodeFlag2::kKeepWorldResults))
            return false;
        // Merged shapes hold attribute containers too, so the entity has to leave them before its
        // own attributes go.
        leaveMergedShapes();
        // The caller may pass a bool to learn whether there were world results. It has to be
        // written before they are dropped, and stays untouched when the argument is null or
        // kKeepWorldResults has returned already.
        if (argument)
            *static_cast<bool*>(argument) = worldResults() != nullptr;
        genericImp().worldResults = nullptr;
        if (!hasFlag2(GsNodeFlag2::kKeepStamp))
            touch();
        return true;
    }
    GsContainer* container = childContainer();
    if (hint == ZxGsModel::kHint15 && isContainerOf(container, GsDrawableType::RegenTypesContainer)) {
        container->transformChildren(ZxGeMatrix3d::kIdentity);
        for (GsNodeInstance* instance : instances())
            instance->markLeavesStale();
        return true;
    }

    // The containers make anew what they drop; the node itself stays valid. A view that changed keeps the others'
    // drawings.
    const auto* changedView = hint == ZxGsModel::kHintPerView ? static_cast<const GsViewState*>(argument) : nullptr;
    // A view with an owner is replaced by it, so that the containers are asked for the owner's
    // drawings. One step is taken, not a chain.
    if (changedView && changedView->ownerView())
        changedView = changedView->ownerView();
    bool changed = false;
    // Either may be null, for a node with a single drawable or one without viewport results. Only
    // a container that really dropped something leads to a new stamp.
    for (GsContainer* results : {container, static_cast<GsContainer*>(viewportResults())}) {
        if (!results || !results->invalidateRegenType(hint, changedView))
            continue;
        changed = true;
        takeNewStamp();
        invalidateModelViews();
    }
    return changed;
}

void GsStdGenericNode::dropResultsFor(const GsViewState& view) {
    // Drops the drawings of this one view only. Unlike invalidateForHint it gives no new stamp and
    // tells no views, which is left to the caller.
    for (GsContainer* results : {childContainer(), static_cast<GsContainer*>(viewportResults())})
        if (results)
            results->invalidateRegenType(ZxGsModel::kHintPerView, &view);
}

void GsStdGenericNode::drawAnew(const GsViewState* drawing) {
    // Other views would keep the node's places by their state alone; marked as having lost
    // content, they count as state 0 in drawResults and replay instead. The view passed in is
    // drawing already and is left out; null marks them all.
    for (const GsNodeInstance* instance : GsNode::instances())
        if (GsViewState* view = instance->view(); view && view != drawing && instance->model())
            view->invalidation().types[instance->model()->renderType()].hasLostContent = true;
    invalidateSelf(0);
}

void GsStdGenericNode::invalidateForNodeHint(InvalidationHint hint, void* argument) {
    // For a changed view the cheapest way that fits is taken: first the drawings of that view
    // alone, then a new drawing for nodes made for what was visible, then a new stamp with the
    // content kept. Other hints, and nodes that match none of these, lose all their results.
    if (hint == kHintViewChanged && hasFlag(GsNodeFlag::kViewportDrawPerView))
        invalidateForHint(ZxGsModel::kHintPerView, argument);
    else if (hint == kHintViewChanged && hasFlag(GsNodeFlag::kRegenEveryDraw))
        drawAnew(nullptr); // was made for what the view showed
    else if (const GsContainer* content = childContainer();
             hint == kHintViewChanged && content && content->testFlags(GsContainer::kMadeForOneDraw)) {
        takeNewStamp(); // its places look whether the view shows something else
        invalidateModelViews();
    } else
        invalidateSelf(hint);
}

void GsStdGenericNode::invalidateForViewHint(InvalidationHint hint, void* argument, GsModel* model) {
    const bool isOleFrame = hasFlag(GsNodeFlag::kViewportDrawPerView) && hasFlag2(GsNodeFlag2::kOleFrame);
    if (hint == kHintViewChanged && isOleFrame && model) {
        // The results stay, and the model is given the id to notify the object again later. A
        // frame without an id is left as it is.
        if (hasFlag(GsNodeFlag::kHeldById))
            model->renotificationQueue().push_back(objectId());
        return;
    }
    invalidateForNodeHint(hint, argument);
}

// Drawing

void GsStdGenericNode::draw(GsViewState& view) {
    GsTraitsStack& traits = view.traits();
    const GsNodeInstance* above = traits.currentInstance();
    // Outside of its block, as the ghost of what is dragged, it is shown without the others.
    if (mergedShapes() && !(above && isBlock(above->node()))) {
        leaveMergedShapes(false);
        view.walk().mustRepeat = true;
    }
    // Done before the checks below, so that they and the drawing find whole runs. It may leave
    // this entity with other merged shapes, or none.
    if (mergedShapes())
        mergeBrokenShapes(view);
    // The results are just being made for another view and can't be replayed half done.
    if (hasFlag2(GsNodeFlag2::kDrawing))
        return showLater(*this, view);
    // hasRoom has to come last: it may start a new count for the entity, which a node that is left
    // out for another reason must not do.
    if (view.shouldStopDrawing() || hasFlag(GsNodeFlag::kDetached) || traits.instances().size() > kDeepest ||
        (above && above->node() && view.showsOnItsOwn(*this)) || isDrawnByAnother() || !hasRoom(*this, view))
        return;
    const bool shown = (traits.bundle().common().layerState.value & GsAttributeBundle::kShown2) != 0;
    // On a hidden layer a valid node keeps its place without leaves, so its siblings still find
    // theirs in the same order. One that isn't valid goes on and is regenerated all the same.
    if (!shown && isValid()) {
        if (GsNodeInstance* instance = traits.pushChildInstance(this))
            instance->removeLeavesOfSubtree();
        traits.popChildInstance();
        return;
    }
    const GsSceneModel* model = view.walk().model;
    // A stamp older than the frame means that it hasn't been drawn anew in this one. At its second
    // place in the same frame the stamp is newer and the results are used again, or each place
    // would throw away what the one before has made.
    if (isValid() && hasFlag(GsNodeFlag::kRegenEveryDraw) && changeStamp() < view.walk().frameStamp &&
        !view.walk().collecting && model && model->renderType() != ZxGsModel::kHighlight) {
        const auto isHere = [&](const GsNodeInstance* instance) { return instance->view() == &view; };
        const bool hasOtherPlaces = std::ranges::count_if(GsNode::instances(), isHere) > 1;
        // Unless the walk leads through everything it may not come to them.
        if (hasOtherPlaces && (!view.walk().entry || view.invalidation().types[model->renderType()].state != 0))
            view.walk().mustRepeat = true;
        // With several places in this view the others need new content as well, so the view isn't
        // spared from the mark.
        drawAnew(hasOtherPlaces ? nullptr : &view);
    }
    std::vector<GsInstanceStackEntry>& instances = traits.instances();
    // Copied before the first pass moves the entry on, for the case that a second pass follows.
    const GsInstanceStackEntry place = instances.empty() ? GsInstanceStackEntry() : instances.back();
    // What holds this one may have met some, too.
    const bool metAbove = std::exchange(view.walk().metElaborateLinetype, false);
    regenerateOrDraw(view);
    // Lines whose linetype only the host's engine can cut were left out: the entity draws them once more.
    if (std::exchange(view.walk().metElaborateLinetype, false) &&
        (!isValid() || hasFlag2(GsNodeFlag2::kInvalidateLater))) {
        // The flag belongs to a node whose results turned out valid but incomplete. They are
        // dropped for the second pass, which would only replay them otherwise.
        if (hasFlag2(GsNodeFlag2::kInvalidateLater)) {
            setFlag2(GsNodeFlag2::kInvalidateLater, false);
            // Other places had these lines, perhaps in other windows.
            view.walk().mustRepeat = GsNode::instances().size() > 1 || view.walk().mustRepeat;
            for (const GsNodeInstance* instance : GsNode::instances())
                if (GsViewState* other = instance->view(); other && other != &view)
                    other->host().invalidate();
            invalidateSelf(0);
        }
        if (!instances.empty()) {
            // The first pass has counted a place already. Going back to the entry from before
            // gives the second pass the same place instead of another one behind it.
            instances.back() = place;
            if (place.visited == 0)
                place.instance->childBefore(*this); // its own place is gone, and the first one is now another's
        }
        regenerateOrDraw(view);
    }
    // What this node met is settled by its second pass; the node around gets back only what it had
    // met before.
    view.walk().metElaborateLinetype = metAbove;
    if (GsNodeConsolidation* siblings = view.walk().children)
        siblings->drew(*this, view);
}

void GsStdGenericNode::regenerateOrDraw(GsViewState& view) {
    const Spanlet::Config& config = *Spanlet::global()->config();
    // Packets would cost a round for each level. With 33 nodes on the stack an invalid node
    // without packets is drawn at once; one that has packets goes on with them, and a valid one
    // isn't held up by its depth.
    const auto isDeep = [&] {
        return !isValid() && packets().empty() && view.traits().instances().size() > kDeepestByPacket;
    };
    // A walk that has to draw at once still goes by packet if the node has some already, since its
    // results are being made there.
    const bool drawsLater = config.threading && config.packets && (!view.walk().drawsAtOnce || !packets().empty());
    if ((drawsLater || config.gsPath) && !isDeep())
        regenerateByPacket(view);
    else if (isValid())
        drawResults(view);
    else
        regenerateNow(view);
}

bool GsStdGenericNode::isLeftOutOfPlot(const GsViewState& view) const {
    return hasFlag(GsNodeFlag::kNotPlottable) && view.renderPass().displayState.isPlotting();
}

void GsStdGenericNode::drawResults(GsViewState& view) {
    if (hasFlag(GsNodeFlag::kInvisible) || isLeftOutOfPlot(view))
        return;
    const GsViewWalk& walk = view.walk();
    std::vector<GsInstanceStackEntry>& instances = view.traits().instances();
    // Tries to keep the place from the last walk without replaying anything. That needs a node
    // unchanged since the view's last update and a walk that isn't inside a running world draw,
    // where the output goes to someone who records it.
    if (!isRoot() && walk.model && !instances.empty() && changeStamp() < view.updateStamp() &&
        (!walk.adapters || walk.adapters->worldDraw->nesting == 0)) {
        const GsViewInvalidation::RenderType& type = view.invalidation().types[walk.model->renderType()];
        const uint32_t state = type.hasLostContent ? 0 : type.state;
        GsInstanceStackEntry& entry = instances.back();
        // State 1 allows reuse for any node that came this far, state 2 only for those without
        // kNoPartialReuse. Lost content was turned into 0 above, which allows none.
        if (state == 1 || (state == 2 && !hasFlag2(GsNodeFlag2::kNoPartialReuse))) {
            GsNodeInstance* next = nextPlace(entry);
            // Places are matched in order, so only the very next one counts. The entry then moves
            // on as if the node had been drawn: with 2 visited, lastIndex becomes 2 and visited 3.
            // If another node has that place, this one is replayed.
            if (next && next->node() == this) {
                entry.lastChild = next;
                entry.lastIndex = entry.visited++;
                return;
            }
        }
    }

    // Nobody has told it of changes within while it had no place.
    if (!hasInstances())
        outdateBounds();
    GsNodeDrawScope scope(*this, view);
    if (hasFlag(GsNodeFlag::kUsesNesting))
        applyTraitsState(view);
    if (hasFlag(GsNodeFlag::kEntity))
        scope.enterEntity();
    replayResults(view);
    // Measured after the replay, which may have made viewport results that belong to the bounds.
    if (hasFlag2(GsNodeFlag2::kBoundsStale))
        computeBounds();
}

void GsStdGenericNode::replayResults(GsViewState& view) {
    // The order matters: the world results set the attributes with which the children are drawn,
    // and what depends on the viewport comes last.
    drawWorldResults(view);
    drawWorldChildren(view);
    if (hasViewportDraw())
        drawViewportResults(view);
}

/// All of the entity is drawn: what the view has recorded of it is recorded anew.
void GsStdGenericNode::forgetCameraDependence(GsViewState& view) {
    // Only the main walk records in the view's list, and a node that is still without a place has
    // nothing there to take out.
    if (!view.walk().mainWalkRunning || view.traits().instanceAboveNew(*this))
        return;
    if (GsNodeInstance* instance = view.traits().currentInstance(); instance && instance->node() == this)
        instance->leaveViewList();
}

void GsStdGenericNode::drawWorldChildren(GsViewState& view, bool areHeldBack) {
    forgetCameraDependence(view);
    // Held while it is drawn, because splitMergedShapes clears the pointers of the entities that
    // keep it.
    GsPtr<GsMergedShapes> merged(mergedShapes());
    // Lines that wait for the host's dashes, or whose looks no longer go together, can't be drawn
    // as one. The run is split for good, this entity goes on with its own children, and the other
    // places are told since they showed the run.
    if (merged && (waitsForHostsDashes(view) || !findLooks(*merged, view))) {
        splitMergedShapes();
        redrawOtherPlaces(view);
        merged = nullptr;
    }
    // The siblings may take the entity in to draw it together with others; then nothing is drawn
    // here. One that draws a merged run isn't offered to them.
    if (GsNodeConsolidation* siblings = view.walk().siblings;
        !merged && siblings && siblings->add(*this, view, areHeldBack))
        return;
    const TraitsRecordScope traits(view.traits(), hasViewportDraw());
    if (merged)
        merged->draw(view);
    else if (GsContainer* container = childContainer())
        container->drawChildren(view, this);
    else if (children())
        children()->draw(view);
}

bool GsStdGenericNode::findLooks(GsMergedShapes& merged, GsViewState& view) {
    const auto isUnlikeThis = [&, isUndimmed = isLeftUndimmed(*this, view)](const GsMergedShapes::Part& part) {
        return part.entity && isLeftUndimmed(*part.entity, view) != isUndimmed;
    };
    // A run is drawn in one go, so it can't be dimmed in part. If only some of its entities are
    // left undimmed, the walk is repeated with them on their own.
    if (view.isDimming() && std::ranges::any_of(merged.parts(), isUnlikeThis)) {
        view.walk().mustRepeat = true;
        return false;
    }
    // Lines that share one look and aren't mixed with other kinds have nothing to compare.
    if (!merged.haveManyLooks() && merged.kind() == GsShapeKind::kLines && !merged.isAmongOthers())
        return true;
    GsShapeLooks own(merged.kind()); // a change that is drawn alone has no neighbours
    GsShapeLooks& known = view.walk().siblings ? view.walk().siblings->looksFor(merged) : own;
    GsTraitsStack& traits = view.traits();
    const GsShapeLooks::Look *first = nullptr, *shown = nullptr;
    std::vector<GsMergedShapes::Look> looks;
    looks.reserve(merged.attributes().size());
    for (const GsPtr<GsAttributeContainer>& attributes : merged.attributes()) {
        const GsShapeLooks::Look* look = known.find(attributes.get(), view);
        // Looks are kept for each attribute container and view. If one is missing, the attributes
        // are replayed on fresh traits as for an entity of its own, with dimming, and the state
        // that results is stored.
        if (!look) {
            traits.beginUnlikeOthers();
            traits.startEntity(changeStamp());
            applyDimming(*this, view);
            attributes->drawChildren(view, this);
            settleWorldResults(view);
            look = &known.add(attributes.get(), view);
        }
        first = first ? first : look;
        // The loop ends early at a look of another kind, at one that must be drawn alone, or at a
        // pen with width in a run among other kinds. The list of looks then stays short, which is
        // how the code below notices: with three containers and a misfit at the second, it holds 1
        // of 3.
        if (look->kind != first->kind || look->kind == GsShapeLooks::kAlone ||
            (look->look.pen.width > 0 && merged.isAmongOthers()))
            break;
        shown = shown || !look->look.isShown ? shown : look;
        looks.push_back(look->look);
    }
    GsAttributeState& state = traits.top();
    if (looks.size() < merged.attributes().size()) {
        // From here on it draws itself alone, and other places had these lines.
        state = first->state;
        view.walk().mustRepeat = true;
        return false;
    }
    state = (shown ? shown : first)->state; // one that is hidden can't stand for the others
    merged.setLooks(std::move(looks));
    return true;
}

void GsStdGenericNode::drawViewportResults(GsViewState& view) {
    const GsSceneModel* model = view.walk().model;
    const ViewWorldDrawPair* adapters = view.walk().adapters;
    if (!model || !adapters)
        return;
    // Content that only passes by is drawn anew each time instead of being kept.
    constexpr uint32_t kOnTopOrder = 0x7FFFFFFD;
    const ZxGsModel::RenderType type = model->renderType();
    // All of these must hold for content to count as passing: among others no id, a type from
    // kDirect on that isn't the highlight, no special ordering, and no threading. A node held by
    // id keeps its viewport results whatever the model is.
    const bool passing = !hasFlag(GsNodeFlag::kHeldById) && type >= ZxGsModel::kDirect &&
                         type != ZxGsModel::kHighlight && !view.isInSpecialOrdering() &&
                         !(type == ZxGsModel::kTopDirect && model->orderValue() == kOnTopOrder) &&
                         !model->marksViewsOnChange() && !Spanlet::global()->config()->threading;
    if (!passing) {
        // Held by a reference of its own, as drawing may lead to releaseResults, which would end
        // the container while it is still at work.
        const GsPtr<GsViewportDrawContainer> results(&viewportResultsForWrite());
        results->drawChildren(view, this);
    } else if (ZxGiDrawable* held = drawable()) {
        callViewportDraw(*held, *adapters->viewportDraw);
    }
}

GsViewportDrawContainer& GsStdGenericNode::viewportResultsForWrite() {
    GsPtr<GsViewportDrawContainer>& results = genericImp().viewportResults;
    // Made when first needed, so nodes without viewport content have none. The attribute flags are
    // copied at that moment; a container that exists keeps those it has.
    if (!results) {
        results = new GsViewportDrawContainer;
        results->drawFlags = genericImp().attributeFlags;
    }
    return *results;
}

void GsStdGenericNode::drawPath(GsViewState& view, const GsChangeRecord& step) {
    // Drawing may drop the last reference to the node from outside, and the scope below still
    // needs it at its end.
    const GsPtr<GsNode> alive(this);
    // A path leads through existing results. A node without valid ones is drawn whole, which
    // covers whatever the path was leading to.
    if (step.kind == GsChangeRecord::kDrawNode || !isValid()) {
        draw(view);
        return;
    }
    if (hasFlag(GsNodeFlag::kInvisible))
        return;
    GsNodeDrawScope scope(*this, view);
    if (hasFlag(GsNodeFlag::kUsesNesting))
        applyTraitsState(view);
    if (hasFlag(GsNodeFlag::kEntity))
        scope.enterEntity();
    // On the way down the attributes are still needed, for what the path leads to takes them over.
    // Children beside the path and viewport results are left out.
    drawWorldResults(view);
    if (step.kind == GsChangeRecord::kDrawChildren) {
        if (GsContainer* container = childContainer())
            container->drawPath(view, step);
    } else if (step.next && step.next->node) {
        step.next->node->drawPath(view, *step.next);
    }
}

void GsStdGenericNode::traverseResults(GsTraversalRequest& request, uint8_t inside) {
    // What the host does meanwhile may have the entity draw anew.
    const GsPtr<GsContainer> attributes(worldResults());
    const GsPtr<GsDrawable> content(children());
    const GsPtr<GsContainer> container(childContainer());
    // All three were taken before the first callback, so the traversal ends with the content it
    // began with even if the node gets other results meanwhile. Attributes are passed 1, whereas
    // the content gets what the caller handed in.
    if (attributes)
        attributes->traverseChildren(request, 1, this);
    if (container)
        container->traverseChildren(request, inside, this);
    else if (content)
        content->traverse(request, inside);
}

void GsStdGenericNode::traverseViewportResults(GsTraversalRequest& request) {
    // The reference keeps the container through the callbacks, as above; its children are
    // traversed with 0.
    if (const GsPtr<GsContainer> results(viewportResults()); results)
        results->traverseChildren(request, 0, this);
}
