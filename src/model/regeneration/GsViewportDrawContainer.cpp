/*
 * Keeps a separate drawn result for each view, and for nodes flagged per block also for each path
 * of inserts leading to the node, in the map m_results. Drawing goes through drawChildren, which
 * drops a stale result, draws the one that is left or has the entity draw itself anew through
 * regenerateForViewport and regenerate. Two stamps stored with each result, one of the view's
 * parameters and one of the inserts on the path, decide staleness. Questions about children,
 * bounds and flags are answered over all stored results together, while drawing and traversal use
 * only the result whose key fits the current view and path.
 */
#include "model/regeneration/GsViewportDrawContainer.h"

#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"
#include "common/GsGlobals.h"
#include "common/GsHostQueries.h"
#include "drawables/containers/GsStdContainer.h"
#include "host/ZxGiDrawable.h"
#include "model/GsModel.h"
#include "model/regeneration/GsRegenPacket.h"
#include "model/regeneration/GsRegenTypesContainer.h"
#include "scene/GsNode.h"
#include "scene/GsTraversalRequest.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

using Common = GsAttributeBundle::CommonAttributes;
// Looked for both in drawFlags and in the entity's viewport flags; where it is set, regenerate
// makes a kShaded result first and then may make a kPlain one.
constexpr uint32_t drawTwice = 0x40;
/// What an entity is asked to draw: its look under lights, or as lines.
enum RegenType : uint32_t { kPlain = 2, kShaded = 4 };
constexpr uint32_t oneTessellation = 0x20000000; // node flag

// Views with the same owner view get the same key and so share results. The path stays empty
// unless the node has kViewportDrawPerBlock, so other nodes have one result per view, wherever
// they are inserted.
GsViewportDrawContainer::Key keyFor(const GsViewState& view, const GsNode* node) {
    GsViewportDrawContainer::Key key{view.ownerView() ? view.ownerView() : &view, {}};
    if (node && node->hasFlag(GsNodeFlag::kViewportDrawPerBlock))
        for (const TraitsStateRecord& record : view.traits().records())
            if (record.currentDrawable && record.currentDrawable->isKindOf(GsDrawableType::Node)) {
                const auto* step = static_cast<const GsNode*>(record.currentDrawable);
                const ZxDbObjectId id = step->objectId();
                // A node without an object id is named by its address, which tells it apart only
                // while it lives.
                const uint64_t name = id.isNull() ? reinterpret_cast<uintptr_t>(step) : id.value();
                // Only neighbours are merged: records A, A, B give the path {A, B}, but A, B, A
                // stays as it is.
                if (key.path.empty() || key.path.back() != name) // some walks push a node's record twice
                    key.path.push_back(name);
            }
    return key;
}

/// When one of the inserts on the way to the node has last changed: what it draws may depend on them.
uint64_t pathStamp(const GsViewState& view, const GsNode* node) {
    // Zero is returned for nodes without the per-block flag, and since no stored stamp is below
    // zero, such results never go stale through their path. The node's own stamp is left out; only
    // the inserts around it count.
    uint64_t newest = 0;
    if (node && node->hasFlag(GsNodeFlag::kViewportDrawPerBlock))
        for (const TraitsStateRecord& record : view.traits().records())
            if (record.currentDrawable && record.currentDrawable != node &&
                record.currentDrawable->isKindOf(GsDrawableType::Node))
                newest = std::max(newest, static_cast<const GsNode*>(record.currentDrawable)->changeStamp());
    return newest;
}

bool isHighlight(const GsViewState& view) {
    const GsSceneModel* model = view.walk().model;
    return model && model->renderType() == GsModel::kHighlight;
}

} // namespace

// Orders by view, then by path length, then by the path's names. std::less is used because a plain
// < on unrelated pointers has no guaranteed order, which the map needs.
bool GsViewportDrawContainer::Key::operator<(const Key& other) const noexcept {
    if (view != other.view)
        return std::less<>()(view, other.view);
    if (path.size() != other.path.size())
        return path.size() < other.path.size();
    return path < other.path;
}

void GsViewportDrawContainer::accept(GsVisitor& visitor) { visitor.visitViewportDrawContainer(*this); }

void GsViewportDrawContainer::addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const {
    for (const auto& [key, result] : m_results)
        result.content->addTransformedBounds(bounds, stack);
}
void GsViewportDrawContainer::addBounds(GsBounds& bounds) const {
    for (const auto& [key, result] : m_results)
        result.content->addBounds(bounds);
}
GsBounds GsViewportDrawContainer::bounds() const {
    GsBounds box;
    addBounds(box);
    return box;
}

// Replaces each content by what its own optimized() returns, which may be another object, and
// keeps the container itself with its keys and stamps.
GsPtr<GsContainer> GsViewportDrawContainer::optimized(GsViewState* view, uint32_t options, GsNode* node) {
    for (auto& [key, result] : m_results)
        result.content = result.content->optimized(view, options, node);
    return this;
}
void GsViewportDrawContainer::removeChild(GsDrawable* child) {
    for (const auto& [key, result] : m_results)
        result.content->removeChild(child);
}
void GsViewportDrawContainer::removeAllChildren() {
    for (const auto& [key, result] : m_results)
        result.content->removeAllChildren();
}
// Also true when no view has a result yet.
bool GsViewportDrawContainer::isEmpty() const {
    return std::all_of(m_results.begin(), m_results.end(),
                       [](const auto& entry) { return entry.second.content->isEmpty(); });
}
// Adds up the children of all results, so content made for three views counts three times.
size_t GsViewportDrawContainer::childCount() const {
    size_t count = 0;
    for (const auto& [key, result] : m_results)
        count += result.content->childCount();
    return count;
}
bool GsViewportDrawContainer::containsChild(const GsDrawable* child) const {
    return std::any_of(m_results.begin(), m_results.end(),
                       [&](const auto& entry) { return entry.second.content->containsChild(child); });
}
GsDrawable* GsViewportDrawContainer::findChildOfType(uint32_t code) const {
    for (const auto& [key, result] : m_results)
        if (GsDrawable* found = result.content->findChildOfType(code))
            return found;
    return nullptr;
}
bool GsViewportDrawContainer::testFlags(uint32_t bits) const {
    return std::any_of(m_results.begin(), m_results.end(),
                       [&](const auto& entry) { return entry.second.content->testFlags(bits); });
}
void GsViewportDrawContainer::visitChildren(GsVisitor& visitor) {
    for (const auto& [key, result] : m_results)
        result.content->visitChildren(visitor);
}

// Kind 2 removes whole entries, so the next draw makes them again; other kinds are passed on to
// each content. A null key means every view. Otherwise the key is compared with the view stored in
// the entry, which is the owner view where there is one. Returns whether anything was affected.
bool GsViewportDrawContainer::invalidateRegenType(uint32_t kind, const GsViewState* key) {
    if (kind != 2) {
        bool any = false;
        for (const auto& [resultKey, result] : m_results)
            any |= result.content->invalidateRegenType(kind, key);
        return any;
    }
    std::vector<GsPtr<GsContainer>> dropped; // let go of when the map is whole again
    std::erase_if(m_results, [&](auto& entry) {
        if (key && entry.first.view != key)
            return false;
        dropped.push_back(std::move(entry.second.content));
        return true;
    });
    return !dropped.empty();
}

// Copies the stamps along with each part, so a cloned part is as fresh or stale as its source.
// Results without a matching part are left out, and null is returned when none remains.
GsPtr<GsContainer> GsViewportDrawContainer::cloneForSubHighlight(const GsMarkerList& markers) const {
    GsPtr<GsViewportDrawContainer> clone = new GsViewportDrawContainer();
    clone->setInheritedFlag(inheritedFlag());
    for (const auto& [key, result] : m_results)
        if (GsPtr<GsContainer> part = result.content->cloneForSubHighlight(markers))
            clone->m_results.emplace(key, Result{std::move(part), result.viewStamp, result.pathStamp});
    return clone->m_results.empty() ? nullptr : GsPtr<GsContainer>(clone);
}

// The pointer is borrowed from the map; a caller that may cause the entry to be replaced or
// dropped must hold a reference of its own, as drawChildren does.
GsContainer* GsViewportDrawContainer::findViewportResult(const GsViewState& view, const GsNode* node) const {
    const auto found = m_results.find(keyFor(view, node));
    return found != m_results.end() ? found->second.content.get() : nullptr;
}

// A missing result is not stale, merely absent. The view's stamp counts only with the per-view
// flag: a result stamped 7 is stale once the view's parameters are at 9, and current again if
// setViewStamp sets it to 9.
bool GsViewportDrawContainer::isStale(const GsViewState& view, const GsNode* node) const {
    if (!node || !(node->hasFlag(GsNodeFlag::kViewportDrawPerView) || node->hasFlag(GsNodeFlag::kViewportDrawPerBlock)))
        return false;
    const auto found = m_results.find(keyFor(view, node));
    if (found == m_results.end())
        return false;
    return (node->hasFlag(GsNodeFlag::kViewportDrawPerView) && found->second.viewStamp < view.parameters().stamp()) ||
           found->second.pathStamp < pathStamp(view, node);
}

void GsViewportDrawContainer::setViewStamp(const GsViewState& view, const GsNode* node, uint64_t stamp) {
    if (const auto found = m_results.find(keyFor(view, node)); found != m_results.end())
        found->second.viewStamp = stamp;
}

// Highlight views keep even a stale result, since regenerateForViewport makes nothing for them.
// extract() takes the entry out of the map before its content is released, so anything that the
// release sets off finds the map whole.
GsContainer* GsViewportDrawContainer::regenerateIfStale(GsViewState& view, GsNode* node) {
    // The results for other inserts are still shown, and stay until they are drawn again themselves.
    if (!isHighlight(view) && isStale(view, node))
        m_results.extract(keyFor(view, node));
    return findViewportResult(view, node);
}

void GsViewportDrawContainer::drawChildren(GsViewState& view, GsNode* node) {
    // Drawing can run code that lets go of this container or of the result, so both are held until
    // the end.
    const GsPtr<GsViewportDrawContainer> kept(this);
    ++view.walk().nestedDraws;
    if (const GsPtr<GsContainer> result = regenerateIfStale(view, node))
        result->drawChildren(view, node);
    else if (node)
        regenerateForViewport(view, node, true);
    --view.walk().nestedDraws;
}

// Works with what was last drawn, stale or not, and does nothing where the view has no result yet.
void GsViewportDrawContainer::traverseChildren(GsTraversalRequest& request, uint8_t flags, GsNode* node) {
    if (GsContainer* result = findViewportResult(*request.view, node))
        result->traverseChildren(request, flags, node);
}

// With draw false, an empty container is stored, so that later draws find a result and don't ask
// the entity until it goes stale or is invalidated.
GsContainer* GsViewportDrawContainer::regenerateForViewport(GsViewState& view, GsNode* node, bool draw) {
    if (isHighlight(view))
        return nullptr;
    const Key key = keyFor(view, node);
    // A changed count after drawing means that it was interrupted; the partial content is then
    // discarded instead of being stored as complete.
    const uint64_t breaks = GsGlobals::get().breaks();
    GsPtr<GsContainer> result;
    if (draw) {
        // The former flag is put back rather than cleared, because the node may already be
        // regenerating further out.
        const bool regenerating = node->hasFlag(GsNodeFlag::kRegenerating);
        node->setFlag(GsNodeFlag::kRegenerating);
        result = regenerate(view, *node);
        node->setFlag(GsNodeFlag::kRegenerating, regenerating);
    } else {
        result = GsStdContainer::acquire();
    }
    if (GsGlobals::get().breaks() != breaks)
        return nullptr; // the next frame asks for all of it
    // A null result is not stored, so the next draw tries again. Entries are added only with
    // content, here and in the clone, which lets the other methods use it unchecked.
    return result
               ? (m_results[key] = {std::move(result), view.parameters().stamp(), pathStamp(view, node)}).content.get()
               : nullptr;
}

GsPtr<GsContainer> GsViewportDrawContainer::regenerate(GsViewState& view, GsNode& node) {
    GsModel* model = toGsModel(view.walk().model);
    QorWorldDraw* worldDraw = view.worldDraw();
    QorViewportDraw* viewportDraw = view.viewportDraw();
    // Only a drawable opened here is closed again below; one that was already open belongs to an
    // outer caller.
    const bool wasOpen = node.hasFlag(GsNodeFlag::kOpen);
    if (!worldDraw || !viewportDraw || (!wasOpen && !node.openDrawable(model, 0)))
        return nullptr;
    ZxGiDrawable& entity = *node.drawable();
    GsAttributeBundle& bundle = view.traits().bundle();
    uint32_t regenType = worldDrawToo ? kShaded : kPlain;

    // Points an adapter at the node and the target for one call, then restores both, so that
    // nested draws through the same adapter don't disturb the outer one. regenType is captured by
    // reference: the value at the time of the call counts, and it must be set before drawPass.
    const auto drawInto = [&](auto& adapter, GsContainer& target, auto call) {
        GsNode* formerNode = std::exchange(adapter.node, &node);
        GsContainer* formerTarget = adapter.setTraitsDrawable(&target, true);
        adapter.setRegenType(regenType);
        bundle.setCommon(&Common::regenType, regenType);
        call(adapter);
        adapter.setRegenType(kPlain);
        bundle.setCommon(&Common::regenType, kPlain);
        adapter.restoreTraitsDrawable(formerTarget);
        adapter.node = formerNode;
    };
    bool worldPass = drawFlags & drawTwice;
    bool viewportPass = callViewportDrawLogicalFlags(entity, *viewportDraw) & drawTwice;
    // The world draw goes first, and when it reports that it is complete the viewport draw is
    // skipped. Only a target that the viewport draw was called for gets kFromViewportDraw.
    const auto drawPass = [&](GsStdContainer& target, bool world, bool viewport) {
        bool complete = false;
        if (world)
            drawInto(*worldDraw, target, [&](QorWorldDraw& adapter) { complete = callWorldDraw(entity, adapter); });
        if (viewport && !complete) {
            drawInto(*viewportDraw, target, [&](QorViewportDraw& adapter) { callViewportDraw(entity, adapter); });
            target.setFlags(kFromViewportDraw);
        }
    };

    auto& regeneration = view.walk().regeneration;
    const auto exchangePasses = [&](bool world, bool viewport) {
        const std::lock_guard lock(regeneration.mutex);
        return std::pair(std::exchange(regeneration.worldPass, world),
                         std::exchange(regeneration.viewportPass, viewport));
    };
    // The wishes for a second pass are put where code running during the first draw can reach
    // them, and are read back afterwards. What they hold then decides, not what was set here.
    exchangePasses(worldPass, viewportPass);
    // Both marks are cleared for this entity and put back at the end, so that an entity drawn
    // inside another doesn't change the outer one's answer.
    const bool worldPending = std::exchange(worldDraw->noViewportDraw, false);
    const bool viewportPending = std::exchange(viewportDraw->noViewportDraw, false);

    const ScopedWorkingDatabase database(entity);
    std::optional<TraitsRecordScope> traits(std::in_place, view.traits());
    GsPtr<GsStdContainer> first = GsStdContainer::acquire();
    first->setInheritedFlag(inheritedFlag());
    if (worldPass || viewportPass)
        regenType = kShaded;
    // With worldDrawToo off and drawTwice set only in the viewport flags, this pass runs as
    // kShaded (4) and the second as kPlain (2). With no drawTwice at all, it is the only pass, and
    // worldDrawToo alone picks the type.
    drawPass(*first, worldDrawToo, true);
    GsPtr<GsContainer> result = first;
    std::tie(worldPass, viewportPass) = exchangePasses(false, false);
    if (worldPass || viewportPass) {
        // The entity draws differently for shaded and for plain display.
        GsPtr<GsStdContainer> second = GsStdContainer::acquire();
        second->setInheritedFlag(inheritedFlag());
        regenType = kPlain;
        drawPass(*second, worldDrawToo && worldPass, viewportPass);
        result = new GsRegenTypesContainer(first, second);
    }
    // Must come before the marks are restored, as it reads what this entity's own draws left in
    // them.
    node.setNeedsViewportDraw(!worldDraw->noViewportDraw && !viewportDraw->noViewportDraw &&
                              !node.viewportDrawSuppressed());
    worldDraw->noViewportDraw = worldPending;
    viewportDraw->noViewportDraw = viewportPending;
    if (!wasOpen)
        node.closeDrawable(model);
    result->compactAttributes();
    const uint32_t options =
        node.isKindOf(GsDrawableType::StdNode) && node.hasFlag(oneTessellation) ? uint32_t(kNoTessellationSet) : 0u;
    traits.reset(); // what is cut for the view is found again by the traits that it began with
    return result->optimized(&view, options, &node);
}
