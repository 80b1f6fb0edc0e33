/*
 * Guards the one word in which a node keeps its drawable: an object id at rest for nodes held by
 * id, a pointer while open. Opening, lending, letting go and closing all change that word together
 * with the flags that say how to read it. Invalidation takes a new change stamp, tells the views
 * of the node's models and clears the valid flag. The node also keeps the set of its instances,
 * takes them out of running walks before they end, and picks one by view, parent or path. For a
 * host that walks the scene it reports itself and then its content between matching enter and
 * leave calls.
 */
#include "scene/GsNode.h"

#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "common/GsHostQueries.h"
#include "host/ZxDbExtents.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGsModel.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsSceneModel.h"
#include "scene/GsTraversalRequest.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"

#include <unordered_map>
#include <utility>

namespace {

ZxGiDrawable* asDrawable(uint64_t word) { return reinterpret_cast<ZxGiDrawable*>(word); }

/// The model that can open objects for a node: the given one, else the one bound to the object's database.
GsSceneModel* openingModel(GsSceneModel* model, ZxDbObjectId id) {
    if (model && model->canOpenDrawables())
        return model;
    ZxQorIntGraphicsKernel* kernel = GsGlobals::get().kernel;
    ZxDbDatabase* database = id.database();
    model = kernel && database ? static_cast<GsSceneModel*>(kernel->modelForKey(database, 0)) : nullptr;
    // The model found through the database has to pass the same test as the given one, so callers
    // get either a model that can open or null.
    return model && model->canOpenDrawables() ? model : nullptr;
}

// Written when an open node loses its word, read back when it closes. The id is copied while the
// pointer is still good, because the pointer must not be followed later until the id has been
// checked.
struct Leftover {
    ZxGiDrawable* drawable;
    ZxDbObjectId id; // tells whether the drawable still exists
};

/// Drawables that nodes let go of while they were open, until the node closes them.
std::unordered_map<const GsNode*, Leftover>& openLeftovers() {
    static std::unordered_map<const GsNode*, Leftover> drawables;
    return drawables;
}

/// A walk that is just past the instance goes on from the one before.
void forgetInWalk(GsNodeInstance& instance) {
    if (!instance.view())
        return;
    for (GsInstanceStackEntry& entry : instance.view()->traits().instances()) {
        if (entry.lastChild != &instance)
            continue;
        // This has to run while the instance is still linked: unlinkChild clears the sibling
        // pointer that prevChildItem starts from.
        entry.lastChild = instance.prevChildItem();
        // The decrement comes first: with three children visited, visited becomes 2 and lastIndex
        // 1, the index of the child before.
        entry.lastIndex = --entry.visited - 1;
    }
}

} // namespace

GsNode::GsNode(ZxDbObjectId id) : GsNode(std::make_unique<GsNodeImp>(id.value(), GsNodeFlag::kHeldById)) {}

GsNode::~GsNode() {
    GsHandle::end(this);
    // Instances hold a plain pointer to the node and call back into it when they detach, so they
    // end while the node's record still exists.
    releaseInstances();
    eraseRegistryNode(this);
    if (hasFlag(GsNodeFlag::kOpen))
        GsNode::closeDrawable(nullptr);
}

void GsNode::accept(GsVisitor& visitor) { visitor.visitNode(*this); }

ZxGiDrawable* GsNode::drawable() const {
    // Only held by id and not open means an id. With kHeldById 4 and kOpen 2, the masked value 4
    // gives null, while 0, 2 and 6 all mean the word is a pointer.
    const bool isId = (m_imp->flags & (GsNodeFlag::kHeldById | GsNodeFlag::kOpen)) == GsNodeFlag::kHeldById;
    return isId ? nullptr : asDrawable(m_imp->drawableWord);
}

void GsNode::detachDrawable() {
    // The word is 0 when this returns, even if the rest has to wait. The later detach lets go
    // again, finds 0 and records nothing twice.
    letGoOfDrawable();
    if (GsDoor::isInCallback()) // what it has drawn may be what is being drawn
        GsDoor::afterwards([gone = GsPtr<GsNode>(this)] { gone->detach(); });
    else
        detach();
}

void GsNode::letGoOfDrawable() {
    // Only a drawable that this node opened itself has to be closed later. A lent one carries
    // kKeepOpen and belongs to whoever lent it, so nothing is recorded.
    if (hasFlag(GsNodeFlag::kHeldById) && hasFlag(GsNodeFlag::kOpen) && !hasFlag2(GsNodeFlag2::kKeepOpen) &&
        m_imp->drawableWord) {
        ZxGiDrawable* open = asDrawable(m_imp->drawableWord);
        openLeftovers()[this] = {open, open->id()};
    }
    // kOpen stays as it is. A node that was open now counts as open without a drawable:
    // openDrawable answers false, and closeDrawable must still be called to settle the leftover.
    m_imp->drawableWord = 0;
}

void GsNode::detach() { letGoOfDrawable(); }

void GsNode::setValid() { setFlag(GsNodeFlag::kValid); }

void GsNode::clearValid() { setFlag(GsNodeFlag::kValid, false); }

void GsNode::touch() {
    takeNewStamp();
    invalidateModelViews();
}

bool GsNode::invalidateForModelHint(uint32_t hint, void* argument, bool) { return invalidateForHint(hint, argument); }

bool GsNode::invalidateForHint(uint32_t hint, void*) {
    if (hint != ZxGsModel::kHintAll)
        return false;
    invalidateSelf(0);
    return true;
}

void GsNode::invalidateForNodeHint(InvalidationHint hint, void*) {
    if (hint == kHintAll)
        invalidateSelf(0);
}

void GsNode::invalidateSelf(uint32_t) {
    // With kKeepStamp the views are not told either, because touch does both; validity is cleared
    // in either case.
    if (!hasFlag2(GsNodeFlag2::kKeepStamp))
        touch();
    clearValid();
}

// Opening is a flag and not a count: a second call changes nothing, and a single close ends it.
// When opening fails, the word and the flags stay as they were.
bool GsNode::openDrawable(GsSceneModel* model, uint8_t mode) {
    if (hasFlag(GsNodeFlag::kOpen))
        return m_imp->drawableWord != 0;
    if (hasFlag(GsNodeFlag::kHeldById)) {
        const ZxDbObjectId id(m_imp->drawableWord);
        // Mode 0 turns away erased objects before a model is looked for; other modes leave the
        // decision to openObject.
        if (!id.isValid() || (mode == 0 && id.isEffectivelyErased()))
            return false;
        model = openingModel(model, id);
        ZxGiDrawable* drawable = model ? model->openObject(id, mode) : nullptr;
        if (!drawable)
            return false;
        // From here until closeDrawable the id is no longer stored and has to be read from the
        // drawable itself.
        m_imp->drawableWord = reinterpret_cast<uint64_t>(drawable);
    } else if (!m_imp->drawableWord) {
        return false;
    }
    setFlag(GsNodeFlag::kOpen);
    return true;
}

void GsNode::closeDrawable(GsSceneModel* model) {
    if (hasFlag2(GsNodeFlag2::kKeepOpen) || !hasFlag(GsNodeFlag::kOpen))
        return;
    setFlag(GsNodeFlag::kOpen, false);
    // A node that is not held by id keeps its pointer; for it, opening and closing only switch the
    // flag.
    if (!hasFlag(GsNodeFlag::kHeldById))
        return;
    ZxGiDrawable* drawable = asDrawable(m_imp->drawableWord);
    if (drawable) {
        // The id comes from the drawable, as the word held the pointer meanwhile. It has to be
        // back once kOpen is off, since objectId now reads the word as an id.
        m_imp->drawableWord = drawable->id().value();
    } else if (const auto leftover = openLeftovers().find(this); leftover != openLeftovers().end()) {
        // An invalid id means that the saved pointer may dangle, so it is dropped without being
        // followed. The entry goes in both cases.
        if (leftover->second.id.isValid())
            drawable = leftover->second.drawable;
        openLeftovers().erase(leftover);
    }
    if (!drawable)
        return;
    if (GsSceneModel* opener = openingModel(model, drawable->id()))
        opener->closeObject(drawable);
}

GsNode::LentDrawable::LentDrawable(GsNode& node, ZxGiDrawable& drawable) : m_node(node) {
    // A node that is valid, open already, held by pointer or erased is left alone. m_formerWord
    // then stays 0, which tells the destructor that there is nothing to take back.
    if (node.isValid() || !node.hasFlag(GsNodeFlag::kHeldById) || node.hasFlag(GsNodeFlag::kOpen) ||
        ZxDbObjectId(node.m_imp->drawableWord).isEffectivelyErased())
        return;
    m_formerWord = std::exchange(node.m_imp->drawableWord, reinterpret_cast<uint64_t>(&drawable));
    node.setFlag(GsNodeFlag::kOpen);
    // Keeps closeDrawable from closing the borrowed drawable if the node is told to close during
    // the scope.
    node.setFlag2(GsNodeFlag2::kKeepOpen);
}

GsNode::LentDrawable::~LentDrawable() {
    if (m_formerWord == 0)
        return;
    if (m_node.m_imp->drawableWord != 0) // else it has been let go of
        m_node.m_imp->drawableWord = m_formerWord;
    m_node.setFlag(GsNodeFlag::kOpen, false);
    m_node.setFlag2(GsNodeFlag2::kKeepOpen, false);
}

ZxDbObjectId GsNode::objectId() const {
    // At rest, a node held by pointer answers a null id even if its drawable has one; takeObjectId
    // has to be called before it is known by id.
    if (!hasFlag(GsNodeFlag::kOpen))
        return ZxDbObjectId(hasFlag(GsNodeFlag::kHeldById) ? m_imp->drawableWord : 0);
    const ZxGiDrawable* open = drawable();
    return open ? open->id() : ZxDbObjectId();
}

void GsNode::takeObjectId(bool keepPointer) {
    const ZxGiDrawable* held = drawable();
    const ZxDbObjectId id = held && held->isPersistent() ? held->id() : ZxDbObjectId();
    if (id.isNull())
        return;
    setFlag(GsNodeFlag::kHeldById);
    // The word has to agree with kOpen afterwards: keeping the pointer suits a node that is open,
    // storing the id suits one at rest.
    if (!keepPointer)
        m_imp->drawableWord = id.value();
}

void GsNode::refreshDrawableId(const ZxGiDrawable& drawable) {
    // While the node is open the word is a pointer, which an id must not overwrite; closing
    // fetches the current id anyway.
    if (hasFlag(GsNodeFlag::kHeldById) && !hasFlag(GsNodeFlag::kOpen) && drawable.isPersistent() &&
        !drawable.id().isNull())
        m_imp->drawableWord = drawable.id().value();
}

void GsNode::addModel(GsSceneModel* model) {
    if (model)
        m_imp->models.insert(model);
}

void GsNode::removeModel(GsSceneModel* model) { m_imp->models.erase(model); }

bool GsNode::hasModel(const GsSceneModel* model) const { return m_imp->models.contains(model); }

bool GsNode::belongsOnlyTo(const GsSceneModel* model) const { return hasModel(model) && m_imp->models.size() == 1; }

void GsNode::collectModels(std::vector<GsSceneModel*>& models) const {
    // Without models the vector keeps what it held; otherwise its former content is replaced, not
    // added to.
    if (!m_imp->models.empty())
        models.assign(m_imp->models.begin(), m_imp->models.end());
}

void GsNode::invalidateModelViews() {
    if (!hasFlag(GsNodeFlag::kHeldById))
        return;
    for (GsSceneModel* model : m_imp->models)
        model->invalidateViews();
}

void GsNode::onErased() {
    // A model that goes away has to be removed from the set first. With two models showing the
    // node, the first one's leaving ends here and the second one's goes on.
    if (!m_imp->models.empty())
        return;
    setFlag(GsNodeFlag::kErased);
    eraseRegistryNode(this);
    detachDrawable();
}

void GsNode::addInstance(GsNodeInstance* instance) { m_imp->instances.append(instance); }

void GsNode::removeInstance(GsNodeInstance* instance) { m_imp->instances.erase(instance); }

bool GsNode::hasInstance(const GsNodeInstance* instance) const {
    return m_imp->instances.contains(const_cast<GsNodeInstance*>(instance));
}

void GsNode::releaseInstances() {
    // The set is read afresh each round, because ending one instance also destroys those below it,
    // which take themselves out of their nodes' sets.
    while (!m_imp->instances.empty()) {
        GsNodeInstance* instance = *m_imp->instances.begin();
        m_imp->instances.erase(instance);
        forgetInWalk(*instance);
        instance->removeChildren();
        if (GsNodeInstance* parent = instance->parent())
            parent->unlinkChild(*instance)->detach();
    }
}

GsNodeInstance* GsNode::findInstance(const GsViewState& view) const {
    // A node can stand in several places of a view; this gives the first one met, in the order of
    // the set.
    for (GsNodeInstance* instance : m_imp->instances)
        if (instance->view() == &view)
            return instance;
    return nullptr;
}

GsNodeInstance* GsNode::findInstance(const GsNodeInstance& parent) const {
    for (GsNodeInstance* instance : m_imp->instances)
        if (instance->parent() == &parent)
            return instance;
    return nullptr;
}

GsNodeInstance* GsNode::findInstanceForPath(const GsViewState& view, const std::vector<GsNode*>& path) const {
    const auto isUnnamed = [](const GsNodeInstance* step) {
        return step && step->node() && step->node()->objectId().isNull();
    };
    // Paths name no drawables of the host's own. Answers how many of them the way passes; -1: it is another one.
    const auto follow = [&](const GsNodeInstance* step) {
        int unnamed = 0;
        // Both are followed from the leaf up. For the path A, B and the instances A > x > B, where
        // x has no id, B matches, x is counted and A matches, so the answer is 1.
        for (auto node = path.rbegin(); node != path.rend(); ++node, step = step->parent()) {
            for (; isUnnamed(step) && step->node() != *node; step = step->parent())
                ++unnamed;
            if (!step || step->node() != *node)
                return -1;
        }
        for (; isUnnamed(step); step = step->parent())
            ++unnamed;
        // Hosts may name what stands in a root without naming the root.
        const bool isWhole = path.empty() || !step || !step->node() ||
                             (path.size() == 1 && (!step->parent() || !step->parent()->node()));
        // The way must be used up at the top, with one exception: the path B also fits R > B if R
        // stands directly below the view's own root, while A, B does not fit R > A > B.
        return isWhole ? unnamed : -1;
    };
    GsNodeInstance* found = nullptr;
    int fewest = 0;
    for (GsNodeInstance* instance : m_imp->instances) {
        const int unnamed = instance->view() == &view ? follow(instance) : -1;
        // The way with the fewest unnamed steps wins, and the first one found wins a tie; 0 cannot
        // be beaten and ends the search.
        if (unnamed < 0 || (found && unnamed >= fewest))
            continue;
        found = instance;
        fewest = unnamed;
        if (unnamed == 0)
            break;
    }
    return found;
}

void GsNode::reportTo(GsTraversalRequest& request, uint8_t inside) {
    GsViewState& view = *request.view;
    const uint32_t layerState = view.traits().bundle().common().layerState.value;
    if (!isValid() || hasFlag(GsNodeFlag::kInvisible) || (layerState & GsAttributeBundle::kShown2) == 0)
        return;
    constexpr uint32_t kEntities = 1; // below the root
    if (request.depth <= kEntities)
        request.expansion.beginEntity();
    else if (!request.expansion.goesOn(request.depth))
        return;
    const GsBounds box = bounds();
    const int place = view.testBounds(box);
    // The early returns all come before the traits are pushed and the depth is raised, so both
    // stay balanced.
    if (place == 1)
        return;
    // Once inside is 1 it is handed down to the content; other results leave what the caller
    // passed.
    if (place == 0)
        inside = 1;
    pushTraitsState(view);
    if (hasFlag(GsNodeFlag::kUsesNesting))
        applyTraitsState(view);

    enum Flag : uint32_t { kNeedsViewportDraw = 2, kWordIsId = 4 };
    const bool isId = hasFlag(GsNodeFlag::kHeldById) && !hasFlag(GsNodeFlag::kOpen);
    // The inside value takes the lowest bit, so it has to be 0 or 1. A node inside, held by id at
    // rest and needing a viewport draw gives 1 + 4 + 2 = 7.
    const uint32_t flags = (needsViewportDraw() ? kNeedsViewportDraw : 0u) | inside | (isId ? kWordIsId : 0u);
    ZxDbExtents extents;
    if (!box.isEmpty())
        extents.set({box.min[0], box.min[1], box.min[2]}, {box.max[0], box.max[1], box.max[2]});
    if (!request.isIdentity)
        extents.transformBy(request.transforms.back());
    // Read once, so that enter and leave name the node by the same word even if its drawable is
    // opened or closed in between.
    const uint64_t word = drawableWord();
    ++request.depth;
    GsDoor::callHost([&] { request.enter(request.userValue, word, extents, flags); });
    traverseContent(request, inside);
    GsDoor::callHost([&] { request.leave(request.userValue, word); });
    --request.depth;
    popTraitsState(view);
}

bool GsNode::isInWorkingDatabase() const {
    const ZxDbDatabase* working = hostGlobals().workingDatabase(); // a host with one drawing may never name it
    // False needs proof: a known working database and a valid id that lies in another one.
    // Whatever cannot be decided counts as belonging.
    return !working || !hasFlag(GsNodeFlag::kHeldById) || !objectId().isValid() || objectId().database() == working;
}
