// How an entity's node lets the entity draw again: at once, or through packets that the main thread runs later.

#include "capture/GsEntityTraits.h"
#include "capture/GsGeometryCollector.h"
#include "capture/GsPrimitiveBatcher.h"
#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"
#include "common/GsGlobals.h"
#include "common/GsHostQueries.h"
#include "drawables/attributes/GsPartialVisualStyle.h"
#include "drawables/containers/GsAttributeContainer.h"
#include "drawables/containers/GsStdContainer.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "drawables/primitives/GsPolyline.h"
#include "host/Spanlet.h"
#include "host/ZxDbEntity.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGiDrawableEvent.h"
#include "model/GsModel.h"
#include "model/GsModelObserver.h"
#include "model/GsNodeDrawScope.h"
#include "model/GsStdGenericNode.h"
#include "model/attributes/GsLayerNode.h"
#include "model/regeneration/GsRegenPacket.h"
#include "model/regeneration/GsRegenThread.h"
#include "model/regeneration/GsRegenTypesContainer.h"
#include "model/regeneration/GsViewportDrawContainer.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <optional>
#include <utility>

/// Has the node's drawable open, marks the node as regenerating, and tells the host; all of it ends with the scope,
/// also when the entity has erased itself meanwhile.
class GsStdGenericNode::OpenScope {
public:
    // Whether the node was open is read before openDrawable, so that of two nested scopes the one
    // that opened it closes it. If opening fails, m_drawable stays null: the destructor then
    // undoes nothing, and callers must test drawable() before they go on.
    OpenScope(GsStdGenericNode& node, GsSceneModel* model) : m_node(node), m_model(model) {
        const bool wasOpen = node.hasFlag(GsNodeFlag::kOpen);
        if (!node.openDrawable(model, 0))
            return;
        m_opened = !wasOpen;
        m_drawable = node.drawable();
        // The database is fetched while the drawable is surely there, as callers still need it for
        // their ScopedWorkingDatabase.
        m_database = m_drawable->id().database();
        node.setFlag(GsNodeFlag::kRegenerating);
        m_events = ZxGiDrawableEvent::instance();
        m_events->beginRegen(m_drawable, 1);
    }
    ~OpenScope() {
        if (!m_drawable)
            return;
        // The steps of the constructor are undone in reverse: the host hears of the end while the
        // drawable is still open, and the regenerating flag falls last, so that closing can't
        // start a nested regeneration.
        m_events->endRegen(m_drawable);
        if (m_opened)
            m_node.closeDrawable(m_model);
        m_node.setFlag(GsNodeFlag::kRegenerating, false);
    }
    OpenScope(const OpenScope&) = delete;

    ZxGiDrawable* drawable() const { return m_drawable; }
    ZxDbDatabase* database() const { return m_database; }

private:
    GsStdGenericNode& m_node;
    GsSceneModel* m_model;
    ZxGiDrawable* m_drawable = nullptr;
    ZxGiDrawableEvent* m_events = nullptr;
    ZxDbDatabase* m_database = nullptr; ///< the drawable's; null without one
    bool m_opened = false;
};

namespace {

/// What is found while the node draws belongs to the view's model, and so must the node: when the model goes, it is
/// told that its results are incomplete.
void joinModel(GsNode& node, GsSceneModel* model) {
    // Without a model there is nothing to join, and a node that has the model already is left
    // alone, so callers may call this before each recording.
    if (!model || node.hasModel(model))
        return;
    node.addModel(model);
    model->addNodeToCache(node);
}

/// Recording has applied the attributes already. Those of most entities would change nothing a second time; what is
/// given by layer would, when the layer comes after it.
bool areInForce(const GsContainer& attributes) {
    // The order decides: a layer followed by a colour is in force, while a colour followed by a
    // layer isn't, since the layer at index 1 could change what by-layer values mean. A kind that
    // isn't listed here also answers false, and the caller then draws the attributes in full.
    for (size_t i = 0; i < attributes.childCount(); ++i)
        switch (attributes.childAt(i)->drawableType()) {
        case GsDrawableType::LayerNode:
            if (i > 0)
                return false;
            break;
        case GsDrawableType::ColorAttribute:
        case GsDrawableType::LinetypeNode:
        case GsDrawableType::LinetypeScale:
        case GsDrawableType::LineWeight:
        case GsDrawableType::Transparency:
            break;
        default:
            return false;
        }
    return true;
}

/// Jobs without a view record piece by piece: only here the pieces are merged as those of other entities are while they
/// draw.
void addRecorded(GsViewState& view, const GsDrawableList& recorded, GsContainer& container) {
    // With gsPath off the recorded drawables go into the container one by one, in their order and
    // unmerged.
    if (!Spanlet::global()->config()->gsPath) {
        for (const GsPtr<GsDrawable>& drawable : recorded)
            container.addChild(drawable.get());
        return;
    }
    const TraitsRecordScope traits(view.traits());
    GsPrimitiveBatcher batcher(view);
    batcher.target = &container;
    batcher.drawImmediately = false;
    for (const GsPtr<GsDrawable>& drawable : recorded) {
        const auto* line = drawable->drawableType() == GsDrawableType::PolylineWithMarkers
                               ? static_cast<const GsPolylineWithMarkers*>(drawable.get())
                               : nullptr;
        // A line that was recorded undashed is cut here, where the view's traits tell whether
        // dashes apply. Its pieces go to the batcher in its place, so the whole line must not be
        // added as well.
        if (line && (line->primitiveFlags & GsGeometry::kUndashed) && hasDashes(view.traits().top())) {
            for (const GsPtr<GsPolyline>& piece : line->dashedPieces())
                batcher.addDrawableBatched(GsPtr<GsDrawable>(piece.get()));
            continue;
        }
        batcher.addDrawableBatched(drawable);
        const uint32_t type = drawable->drawableType();
        // Drawing these two kinds changes the top of the traits, which the hasDashes test above
        // reads for the lines that follow. Without it a line after a linetype would be judged by
        // the linetype before it.
        if (type == GsDrawableType::LinetypeNode || type == GsDrawableType::LayerNode)
            drawable->draw(view); // dashed lines that run on stay apart
        // After something that is neither geometry, a colour nor a material, the batcher may not
        // rely on the attributes that it knew before.
        if (!drawable->isKindOf(GsDrawableType::Geometry) && type != GsDrawableType::ColorAttribute &&
            type != GsDrawableType::MaterialNode)
            batcher.forgetAttributes();
    }
    batcher.finish();
}

} // namespace

// Lets the entity state its attributes and looks for a former entity that stated the same. A
// result other than null means that the caller can take over that entity's finished attributes;
// with null, those collected in traits are to be finished. The flags and selection values of the
// node are set either way.
const GsFormerEntity* GsStdGenericNode::recordAttributes(const OpenScope& open, GsViewState& view,
                                                         GsEntityTraits& traits, const GsFormerEntity* neighbour) {
    ZxGiDrawable& drawable = *open.drawable();
    QorWorldDraw& draw = *view.walk().adapters->worldDraw;
    // The world draw writes into the caller's traits just for this call. The former ones are put
    // back before anything else is drawn.
    ZxGiDrawableTraits* formerTraits = std::exchange(draw.traits, &traits);
    genericImp().attributeFlags = callSetAttributes(drawable, traits);
    draw.traits = formerTraits;
    const GsFormerEntity* former = nullptr;
    // A neighbour that is out of date rules out the search among the other former entities too. If
    // the calls repeat the neighbour's, the neighbour itself is the match and no lookup is needed.
    if (neighbour && neighbour->isUpToDate())
        former = traits.repeatsNeighbour() ? neighbour : view.walk().siblings->formerEntities.find(traits.calls());
    // Equal calls aren't enough: the flags that the entity returned must agree as well, and traits
    // must not have made attributes of its own, since those would be lost with the former entity's
    // container.
    if (former && (genericImp().attributeFlags != former->attributeFlags || traits.attributes()))
        former = nullptr;
    if (!former) {
        traits.finish();
        traits.buildLightsOfCurrentNode(drawable);
    } else if (former != neighbour) {
        // A match found further back has another state than the one in force, so its state is
        // copied over that part of the top traits. For the neighbour this is left out.
        static_cast<GsAttributeState&>(view.traits().top()) = former->state;
    }
    const GsOwnTraits& values = former ? former->values : traits.ownValues();
    // The collector needs the entity's values before its geometry arrives, and ownValues() may be
    // read here because finish() has run when there is no former entity.
    draw.collector().startEntity(values);
    genericImp().selectionMarker = values.selectionMarker;
    genericImp().selectionGeom = values.selectionGeom;
    return former;
}

bool GsStdGenericNode::regenerate(GsViewState& view) {
    // The host's code runs while the node draws and may let go of the node, so a reference of its
    // own keeps it until regenerateNow has returned.
    const GsPtr<GsNode> alive(this);
    regenerateNow(view);
    return true;
}

void GsStdGenericNode::regenerateNow(GsViewState& view) {
    // Records the node in a fixed order: attributes, flags, world geometry, viewport results,
    // bounds. Each step reads what the one before has left in the node or in the view's traits.
    const ViewWorldDrawPair* adapters = view.walk().adapters;
    GsGlobals& globals = GsGlobals::get();
    // An entity that leads back to its own node while it draws is turned away by the regenerating
    // flag. After a user break nothing is begun either, and the node keeps what it had.
    if (!adapters || hasFlag(GsNodeFlag::kRegenerating) || globals.pollUserBreak(view.isDrawing()))
        return;
    // The count is taken before the entity draws and compared at the end: if it went from 4 to 5
    // meanwhile, the recording may have gaps.
    const uint64_t breaks = globals.breaks();
    GsNodeDrawScope scope(*this, view, GsNodeDrawScope::kDescribesItself);
    forgetCameraDependence(view);
    const OpenScope open(*this, view.walk().model);
    ZxGiDrawable* drawable = open.drawable();
    if (!drawable)
        return;
    GsNodeConsolidation* siblings = view.walk().siblings;
    const GsEntityClass entityClass = siblings ? siblings->classOf(*drawable) : GsEntityClass::of(*drawable);
    // The cast to ZxDbEntity is allowed just for drawables that are classed as entities; for
    // others the host is told null.
    zxdbSetCurrentRegenEntity(entityClass.isEntity ? static_cast<ZxDbEntity*>(drawable) : nullptr);
    const GsFormerEntity* neighbour = scope.formerEntity();
    // A block definition doesn't take part in the comparison with neighbours. If one was offered,
    // the traits are first set apart from it, and then the state that the definition starts from
    // is applied.
    if (!(entityClass.flags & GsNodeFlag::kNotBlockDefinition)) {
        if (std::exchange(neighbour, nullptr))
            view.traits().beginUnlikeOthers();
        applyTraitsState(view);
    }

    joinModel(*this, view.walk().model);
    releaseResults();
    const ScopedWorkingDatabase database(open.database());
    GsEntityTraits traits(view, neighbour ? &neighbour->calls : nullptr);
    const GsFormerEntity* former = recordAttributes(open, view, traits, neighbour);
    setEntityClass(entityClass);
    // An invisible entity is finished at this point. It counts as valid without geometry, so it
    // isn't asked again until something invalidates it.
    if (!applyAttributeFlags(genericImp().attributeFlags, view)) {
        setValid();
        return;
    }
    const GsAttributeState* known = nullptr;
    // The container is shared with the former entity, not copied. Its state goes on to
    // recordGeometry as the one to record with.
    if (former) {
        genericImp().worldResults = former->attributes;
        known = &former->state;
    } else {
        if (hasFlag(GsNodeFlag::kUsesNesting)) {
            // By block is what stands around it, not what it has just said it is.
            scope.beginAgain();
            applyTraitsState(view);
        }
        finishWorldResults(view, traits.attributes());
        // If recording has left the attributes in force, settling the layer's visibility is
        // enough; otherwise drawWorldResults draws them and settles afterwards. Nodes that use
        // nesting take the second way because their scope has begun again.
        if (!hasFlag(GsNodeFlag::kUsesNesting) && areInForce(*worldResults())) {
            settleWorldResults(view);
            // The entry is kept for later siblings only if its calls are complete; an incomplete
            // one could match an entity that differs in what is missing. The pointer leads into
            // the entry that formerEntities now holds.
            if (siblings && traits.calls().areAll)
                known = &siblings->formerEntities
                             .add(std::make_unique<GsFormerEntity>(view, traits.calls(), traits.ownValues(),
                                                                   genericImp().attributeFlags, worldResults()))
                             .state;
        } else {
            drawWorldResults(view);
        }
    }
    if (hasFlag(GsNodeFlag::kEntity))
        scope.enterEntity();

    bool isHeldBack = false;
    // An aborted recording drops its results and leaves before setValid, so that a part of the
    // entity isn't taken for the whole.
    if (!recordGeometry(view, open, known, isHeldBack)) {
        releaseResults();
        return;
    }
    setValid();
    // A shape that was held back can still be merged with those of siblings, and this is decided
    // when it is drawn. Its bounds must therefore be known before, not after as with other nodes.
    if (isHeldBack) {
        measureResults(); // lines that are merged must lie near each other
        drawWorldChildren(view, true);
    }
    if (hasViewportDraw())
        drawViewportResults(view);
    // Either container may be null. A modifier set that was made for one draw concerns just its
    // place, so the node itself stays; with other containers the whole node has to be recorded at
    // each draw.
    for (const GsContainer* container : {childContainer(), static_cast<GsContainer*>(viewportResults())})
        if (container && container->testFlags(GsContainer::kMadeForOneDraw)) {
            if (container->testFlags(GsContainer::kAsModifierSet))
                s_someFollowViews = true; // each place has its own
            else
                setRegenEveryDraw();
        }
    // A held-back shape was measured above. A second measurement is needed there just when
    // viewport results have come on top.
    if (!isHeldBack || hasViewportDraw())
        measureResults(true);
    outdateBoundsAbove(view);
    if (globals.breaks() != breaks)
        invalidateSelf(0); // what the user's break has left out comes with the next frame
}

bool GsStdGenericNode::applyAttributeFlags(uint32_t attributeFlags, GsViewState& view) {
    // Turns the flags that the entity returned into node flags. The answer is false when the node
    // is invisible as a whole, and the callers then record no geometry.
    genericImp().attributeFlags = attributeFlags;
    const auto has = [&](uint32_t bits) { return (attributeFlags & bits) != 0; };
    const GsModel* model = toGsModel(view.walk().model);
    const auto flagIf = [](uint32_t flag, bool on) { return on ? flag : 0u; };
    constexpr uint32_t concerned = GsNodeFlag::kEntity | GsNodeFlag::kUsesNesting | GsNodeFlag::kCompound |
                                   GsNodeFlag::kRegenEveryDraw | GsNodeFlag::kViewportDrawPerView |
                                   GsNodeFlag::kViewportDrawPerBlock | GsNodeFlag::kExternalReference |
                                   GsNodeFlag::kNotPlottable | GsNodeFlag::kInvisible | GsNodeFlag::kForOtherModel;
    // Clearing comes first because the next call only adds bits: an entity that was invisible at
    // its last recording would otherwise stay so.
    setFlag(concerned, false);
    // Invisible together with nesting doesn't set kInvisible. Such a node returns true here and is
    // recorded in full, and settleWorldResults, which reads the raw attribute flags, hides it
    // through the layer state.
    setFlag(flagIf(GsNodeFlag::kEntity, has(kEntity)) | flagIf(GsNodeFlag::kUsesNesting, has(kUsesNesting)) |
            flagIf(GsNodeFlag::kCompound, has(kEntity | kFlag4 | kFlag80)) |
            flagIf(GsNodeFlag::kViewportDrawPerView, has(kViewportDrawPerView)) |
            flagIf(GsNodeFlag::kViewportDrawPerBlock, has(kViewportDrawPerBlock)) |
            flagIf(GsNodeFlag::kExternalReference, has(kExternalReference)) |
            flagIf(GsNodeFlag::kNotPlottable, has(kNotPlottable)) |
            flagIf(GsNodeFlag::kInvisible, has(kInvisible) && !has(kUsesNesting)) |
            flagIf(GsNodeFlag::kForOtherModel, model && model != view.mainModel() && model->marksViewsOnChange() != 0));
    if (has(kRegenEveryDraw))
        setRegenEveryDraw();
    if (has(kViewportDrawPerView))
        s_someFollowViews = true;
    if (!hasFlag(GsNodeFlag::kInvisible))
        return true;
    // Both callers return at once on false and don't reach their own call of this, so the bounds
    // above are outdated here.
    outdateBoundsAbove(view);
    return false;
}

void GsStdGenericNode::setRegenEveryDraw() {
    setFlag(GsNodeFlag::kRegenEveryDraw);
    takeNewStamp(); // its other places in this frame show the same
    s_someFollowViews = true;
}

void GsStdGenericNode::setEntityClass(const GsEntityClass& entityClass) {
    constexpr uint32_t first = GsNodeFlag::kNotBlockDefinition | GsNodeFlag::kBlockReference | GsNodeFlag::kHatch;
    constexpr uint32_t second = GsNodeFlag2::kSolid3d | GsNodeFlag2::kOleFrame | GsNodeFlag2::kRasterImage |
                                GsNodeFlag2::kSolid2d | GsNodeFlag2::kUnderlay | GsNodeFlag2::kSubDMesh |
                                GsNodeFlag2::kLeaderEntity;
    // The class bits are replaced, not added to: each group is cleared before the new class is
    // set, while the node's other flags stay untouched.
    setFlag(first, false);
    setFlag(entityClass.flags);
    setFlag2(second, false);
    setFlag2(entityClass.flags2);
}

void GsStdGenericNode::finishWorldResults(GsViewState& view, GsPtr<GsAttributeContainer> results) {
    // Extras join the entity's own attributes before optimizing, so that they become part of the
    // container that is shared. The style override comes last, after what the entity has set.
    if (hasFlag(GsNodeFlag::kExternalReference))
        results->addChild(GsPtr<GsDrawable>(new GsXRefAttribute).get());
    const GsModel* model = toGsModel(view.walk().model);
    if (model && hasFlag(GsNodeFlag::kHeldById))
        if (GsPartialVisualStyle* style = model->objectVisualStyleOverride(objectId()))
            results->addChild(style);
    // A node that gives light has no viewport draw. The suppressing flag is set besides the need
    // itself, since recordGeometry works out the need anew after the world draw.
    for (size_t i = 0; i < results->childCount(); ++i)
        if (const GsDrawable* child = results->childAt(i); child && child->isKindOf(GsDrawableType::Light)) {
            setFlag(GsNodeFlag::kViewportDrawSuppressed);
            setNeedsViewportDraw(false);
        }
    const GsPtr<GsContainer> optimized = results->optimized(&view, 0, nullptr);
    // The cast relies on an attribute container staying one when it is optimized. The result may
    // be shared with other nodes, so it must not be changed in place; holdOnlyChild builds a new
    // one for that reason.
    genericImp().worldResults = shareAttributeContainer(static_cast<GsAttributeContainer*>(optimized.get()));
}

void GsStdGenericNode::drawWorldResults(GsViewState& view) {
    // The rebuild can turn back, for example while the node is regenerating, so the results are
    // tested once more. Settling follows even without them.
    if (!worldResults())
        rebuildWorldResults(view);
    if (worldResults())
        worldResults()->drawChildren(view, this);
    settleWorldResults(view);
}

void GsStdGenericNode::settleWorldResults(GsViewState& view) {
    using Common = GsAttributeBundle::CommonAttributes;
    view.traits().keepEntityMaterial();
    // On a layer that isn't shown the node's own geometry is hidden; nested nodes may lie on others.
    GsTraitsStack& traits = view.traits();
    // This is a reference into the bundle that is changed below. State, stamp and lock are
    // therefore worked out into locals before the first setCommon.
    const Common& common = traits.bundle().common();
    const GsNode* layer = common.layer.value;
    // What isn't plotted is recorded all the same when it is first drawn for a plot, and so is the content of what is
    // invisible as a whole.
    const bool notShown = (layer && layer->hasFlag(GsLayerNode::kNotShown)) || isLeftOutOfPlot(view) ||
                          (genericImp().attributeFlags & kInvisible) != 0;
    // An exclusion by the view hides the geometry too but doesn't lock: on that way isLocked keeps
    // the layer's own value, and nested parts on other layers can still show.
    if (!notShown && !view.isLayerExcluded(ZxDbObjectId(common.layerId)))
        return;
    const uint32_t state = (common.layerState.value & ~GsAttributeBundle::kShown) | GsAttributeBundle::kShown2 |
                           GsAttributeBundle::kHidden;
    // The layer may have been hidden since the node last changed.
    const uint64_t stamp = std::max(traits.nodeStamp(), common.layerState.stamp);
    // The layers of its parts don't bring them back.
    const bool isLocked = notShown || common.layerLocked;
    traits.bundle().setCommon(&Common::layerLocked, isLocked);
    traits.bundle().setCommon(&Common::entityLocked, isLocked);
    traits.bundle().setCommon(&Common::layerState, state, stamp);
}

void GsStdGenericNode::rebuildWorldResults(GsViewState& view) {
    // Asks the entity for its attributes again and leaves its geometry alone. No neighbour is
    // passed, so recordAttributes finds no former entity and the traits hold the complete
    // attributes.
    const ViewWorldDrawPair* adapters = view.walk().adapters;
    if (!adapters || hasFlag(GsNodeFlag::kRegenerating))
        return;
    const OpenScope open(*this, view.walk().model);
    if (!open.drawable())
        return;
    const ScopedWorkingDatabase database(open.database());
    GsEntityTraits traits(view, nullptr);
    recordAttributes(open, view, traits, nullptr);
    finishWorldResults(view, traits.attributes());
}

bool GsStdGenericNode::recordGeometry(GsViewState& view, const OpenScope& open, const GsAttributeState* known,
                                      bool& isHeldBack) {
    const ViewWorldDrawPair& adapters = *view.walk().adapters;
    QorWorldDraw& worldDraw = *adapters.worldDraw;
    const uint32_t attributeFlags = genericImp().attributeFlags;
    // Here the viewport draw replaces the world draw. The container draws its children itself, and
    // hasViewportDraw is set to false so that regenerateNow doesn't draw viewport results on top.
    if ((attributeFlags & kViewIndependentViewportDraw) != 0) {
        const GsPtr<GsViewportDrawContainer> container(new GsViewportDrawContainer);
        genericImp().children = container;
        container->drawChildren(view, this);
        setHasViewportDraw(false);
        setFlag(GsNodeFlag::kBeenDrawn);
        return true;
    }

    // The scope is optional so that it can be ended by hand before finishChildren, yet still ends
    // by itself on other ways out.
    std::optional<TraitsRecordScope> traits;
    known ? traits.emplace(view.traits(), *known) : traits.emplace(view.traits());
    const uint32_t formerType = worldDraw.regenType();
    if (hasFlag(GsNodeFlag::kRegenEveryDraw))
        worldDraw.setRegenType(3);
    // Reset before the entity draws, as the entity can set it during the draw; it is read again
    // below.
    worldDraw.noViewportDraw = false;
    bool complete = false;
    GsContainer* container = nullptr; // held by the node, which keeps it as long as it draws
    GsPtr<GsDrawable> heldBack;
    if ((attributeFlags & kRegenTypeDependent) != 0) {
        auto* types = new GsRegenTypesContainer;
        genericImp().children = container = types;
        complete = types->regenerate(view, *this, worldDraw);
    } else {
        GsPtr<GsStdContainer> recorded = GsStdContainer::acquire();
        container = recorded.get();
        // The raw pointer was taken before the move, and from here the node's own reference keeps
        // the container while the entity draws into it.
        genericImp().children = std::move(recorded);
        GsContainer* former = worldDraw.setTraitsDrawable(container, true);
        complete = callWorldDrawUnmeasured(*open.drawable(), worldDraw);
        GsPrimitiveBatcher& batcher = worldDraw.collector().batcher();
        // Whether the shape can be consolidated is asked after the entity has drawn. The batcher
        // must know it during restoreTraitsDrawable, and the switch is off again before the next
        // entity uses the same batcher.
        batcher.holdsBackShape = canConsolidate(*this, view);
        worldDraw.restoreTraitsDrawable(former);
        batcher.holdsBackShape = false;
        heldBack = std::move(batcher.heldBack);
    }
    worldDraw.regenTypeWord = formerType;
    traits.reset(); // what is cut for the view is found again by the traits that it began with
    setNeedsViewportDraw(!worldDraw.noViewportDraw && !viewportDrawSuppressed());
    // A world draw that reports itself incomplete is what calls for viewport results. This must be
    // known before finishChildren, since holdOnlyChild asks for it.
    setHasViewportDraw(!complete);
    // The abort is looked at after the regen type, the drawable and the traits were put back, so
    // the shared world draw is left in order for the next node.
    if (worldDraw.regenAbort()) {
        setFlag2(GsNodeFlag2::kBoundsStale);
        return false;
    }
    isHeldBack = heldBack.get() != nullptr;
    // The shape goes in last, behind the settings that were recorded before it, so that
    // holdOnlyChild can find it as the last child.
    if (isHeldBack)
        container->addChild(std::move(heldBack));
    finishChildren(view, GsPtr<GsContainer>(container));
    return true;
}

bool GsStdGenericNode::holdOnlyChild(GsViewState& view, const GsContainer& container) {
    // Saves the container when it holds one geometry, with nothing but settings before it. With a
    // colour and then a polyline, settings is 1: the colour moves to the node's attributes and the
    // polyline becomes the child. False means that the container is needed.
    GsDrawable* const only = container.lastChild();
    if (!only || !only->isKindOf(GsDrawableType::Geometry) || !worldResults() ||
        container.drawableType() != GsDrawableType::StdContainer || container.testFlags(GsContainer::kAsModifierSet))
        return false;
    if (const size_t settings = container.childCount() - 1) {
        // What else the entity draws doesn't look like that.
        if (hasViewportDraw() || hasFlag(GsNodeFlag::kUsesNesting))
            return false;
        for (size_t i = 0; i < settings; ++i)
            if (!isPlainSetting(*container.childAt(i)))
                return false;
        // The present attributes may be shared with other nodes, so a new container takes them
        // over and the settings follow in their recorded order.
        const GsPtr<GsAttributeContainer> all = GsAttributeContainer::acquire();
        for (size_t i = 0; i < worldResults()->childCount(); ++i)
            all->addChild(worldResults()->childAt(i));
        for (size_t i = 0; i < settings; ++i) {
            all->addChild(container.childAt(i));
            // The recording scope has ended by now, so the setting is drawn once more to be in
            // force for the child that is drawn next.
            container.childAt(i)->draw(view);
        }
        genericImp().worldResults = shareAttributeContainer(all);
    }
    // The flag would be lost with the container, so its effect passes to the node first.
    if (container.testFlags(GsContainer::kMadeForOneDraw))
        setRegenEveryDraw();
    // The caller still holds the container, and with it the child, while the node's own reference
    // changes from one to the other.
    genericImp().children = only;
    setFlag(GsNodeFlag::kSingleChild);
    return true;
}

void GsStdGenericNode::finishChildren(GsViewState& view, GsPtr<GsContainer> container) {
    const GsModel* model = toGsModel(view.walk().model);
    GsPtr<GsDrawable>& children = genericImp().children;
    if (model && !model->storedFlag())
        container->compactAttributes();
    if (holdOnlyChild(view, *container))
        return;
    children = nullptr; // the container gives its children away only when nobody else holds it
    container = container->optimized(&view, 0, this);
    children = container;
    // The need is taken back after optimizing, as the flags of the optimized container count.
    if (needsViewportDraw() && container->testFlags(GsContainer::kNeedsNoViewportDraw | GsContainer::kAsModifierSet))
        setNeedsViewportDraw(false);
    if (container->testFlags(GsContainer::kPartialInvalidation))
        setFlag(GsNodeFlag::kPartialInvalidation);
}

// Packets

void GsStdGenericNode::regenerateByPacket(GsViewState& view) {
    const GsModel* model = toGsModel(view.walk().model);
    // A node that isn't valid needs everything recorded. A valid one may lack just this view's
    // viewport results, namely when regenerateIfStale couldn't renew them itself.
    const bool all = !isValid();
    bool viewportOnly = false;
    if (!all && hasViewportDraw() && !hasFlag(GsNodeFlag::kViewportDrawPerBlock) && model &&
        model->renderType() != ZxGsModel::kHighlight)
        viewportOnly = !viewportResultsForWrite().regenerateIfStale(view, this);
    if (!all && !viewportOnly) {
        drawResults(view);
        return;
    }
    // With a model go the nodes that were found while it had something drawn; what was broken off comes anew.
    std::erase_if(packets(),
                  [](const auto& packet) { return !packet->model() || packet->state() == GsRegenPacket::kAbandoned; });
    // One packet at a time is enough: while one waits, further draws of the node add none.
    if (packets().empty())
        queueNodeRegen(view, all ? GsRegenPacket::kAllResults : GsRegenPacket::kViewportResults);
    if (std::ranges::any_of(packets(), [](const auto& packet) {
            return packet->state() == GsRegenPacket::kFinished && packet->stream().drawsInPlace;
        })) {
        // A finished packet whose stream must be drawn in place can't be consumed. The packets are
        // dropped and the node draws itself now, under a new stamp.
        dropPackets();
        takeNewStamp();
        isValid() ? drawResults(view) : regenerateNow(view);
        return;
    }
    GsPtr<GsRegenPacket> finished;
    // Nothing is finished yet. Packets that other views have asked for are handed to the walk,
    // which can't count on its own view to see to them.
    if (!pruneFinishedRegenPackets(packets(), finished)) {
        std::ranges::copy_if(packets(), std::back_inserter(view.walk().packetsOfOthers),
                             [&](const auto& packet) { return packet->view() != &view; });
        // Of a block's entities most will be drawn by others: those that show nothing yet need no place.
        const GsNodeInstance* above = view.traits().currentInstance();
        if (!above || !isBlock(above->node()) || findInstance(*above))
            view.traits().keepChildInstance(this);
        return;
    }
    GsNodeDrawScope scope(*this, view);
    // The first finished packet was fetched by the test above. The loop goes on until none is
    // left, so later results replace earlier ones within the same draw.
    do
        consume(view, *finished, scope);
    while (pruneFinishedRegenPackets(packets(), finished));
}

bool GsStdGenericNode::recordForWalk(GsViewState& view) {
    // Queues a recording just where nothing is valid, waiting or under way. The answer is false if
    // a packet has to be drawn in place.
    if (!isValid() && packets().empty() && !hasFlag(GsNodeFlag::kRegenerating))
        queueNodeRegen(view, GsRegenPacket::kAllResults);
    return std::ranges::none_of(packets(), [](const auto& packet) { return packet->stream().drawsInPlace; });
}

void GsStdGenericNode::queueNodeRegen(GsViewState& view, uint32_t kind) {
    const GsPtr<GsRegenPacket> packet = makeRegenPacket(*this, view);
    if (!packet)
        return;
    joinModel(*this, packet->model());
    Spanlet::global()->noteRegeneration();
    packet->kind = kind;
    packet->stream().attributeFlags = genericImp().attributeFlags; // what holds unless it is asked again
    // For viewport results the attributes and the world draw are not asked for again; consume then
    // draws the ones that the node has.
    packet->requests = kind == GsRegenPacket::kAllResults
                           ? GsRegenPacket::kSetAttributes | GsRegenPacket::kWorldDraw | GsRegenPacket::kViewportDraw
                           : GsRegenPacket::kViewportDraw;
    // A node that isn't held by an id gets a synchronous packet. The walk remembers the last of
    // the others.
    packet->setOption(GsRegenPacket::kSynchronous, !hasFlag(GsNodeFlag::kHeldById));
    if (!packet->isSynchronous())
        view.walk().lastPacket = packet;
    // The packet joins the node's list before it is dispatched, so the list is complete should it
    // run at once.
    packets().push_back(packet);
    dispatchRegenPacket(*packet);
}

void GsStdGenericNode::consume(GsViewState& view, GsRegenPacket& packet, GsNodeDrawScope& scope) {
    const GsRegenStream& stream = packet.stream();
    takeNewStamp();
    // The world results are still good here, but they are drawn first, because the viewport
    // results build on the traits that they leave.
    if (packet.kind == GsRegenPacket::kViewportResults) {
        if (hasFlag(GsNodeFlag::kUsesNesting))
            applyTraitsState(view);
        drawWorldResults(view);
        if (hasFlag(GsNodeFlag::kEntity))
            scope.enterEntity();
        drawWorldChildren(view);
        consumeViewportList(view, packet);
        computeBounds();
        return;
    }

    // From here on this follows regenerateNow, with the values that the stream has brought in
    // place of the host's answers.
    releaseResults();
    setEntityClass(stream.entityClass);
    genericImp().selectionMarker = stream.selectionMarker;
    genericImp().selectionGeom = stream.selectionGeom;
    // Set before the flags are applied, so that a node that turns out invisible counts as done as
    // well.
    setValid();
    if (!applyAttributeFlags(stream.attributeFlags, view))
        return;
    if (hasFlag(GsNodeFlag::kUsesNesting) || !hasFlag(GsNodeFlag::kNotBlockDefinition))
        applyTraitsState(view);
    const GsPtr<GsAttributeContainer> results = GsAttributeContainer::acquire();
    for (const GsPtr<GsDrawable>& attribute : stream.lists[GsRegenStream::kAttributes].items)
        results->addChild(attribute.get());
    finishWorldResults(view, results);
    // The attributes were recorded apart from this view's traits, so they are drawn here without
    // asking areInForce.
    drawWorldResults(view);
    if (hasFlag(GsNodeFlag::kEntity))
        scope.enterEntity();
    GsPtr<GsContainer> container = GsStdContainer::acquire();
    addRecorded(view, stream.lists[GsRegenStream::kWorld].items, *container);
    // Must stand before finishChildren: holdOnlyChild won't move settings into the attributes of a
    // node that also has a viewport draw.
    setHasViewportDraw(stream.hasViewportDraw);
    finishChildren(view, std::move(container));
    drawWorldChildren(view);
    if (hasViewportDraw())
        consumeViewportList(view, packet);
    measureResults();
    outdateBoundsAbove(view);
}

void GsStdGenericNode::consumeViewportList(GsViewState& view, const GsRegenPacket& packet) {
    // A packet doesn't know the insert that it was made for: such parts are drawn in place, for each insert.
    if (hasFlag(GsNodeFlag::kViewportDrawPerBlock)) {
        drawViewportResults(view);
        return;
    }
    const GsPtr<GsViewportDrawContainer> results(&viewportResultsForWrite());
    // The view that asked isn't always the one that draws first, and may be gone.
    const GsModel* model = toGsModel(view.walk().model);
    GsViewState* asking = packet.view();
    // The view that asked is looked up by its address among the model's views before it is used.
    // One that has been detached gets no results.
    const bool isShown = model && asking && model->findViewEntry(*asking);
    if (asking == &view || isShown) {
        // Results that this view had before are emptied and filled again; otherwise a container is
        // made, which may fail and is then skipped.
        GsContainer* made = results->findViewportResult(*asking, this);
        if (made)
            made->removeAllChildren();
        else
            made = results->regenerateForViewport(*asking, this, false);
        if (made)
            addRecorded(view, packet.stream().lists[GsRegenStream::kViewport].items, *made);
        // The stamp is the one from when the packet was recorded, not today's. If the view has
        // moved since, isStale below finds out and asks for new results.
        results->setViewStamp(*asking, this, packet.stream().viewStamp);
    }
    const GsPtr<GsContainer> own(results->findViewportResult(view, this));
    if (own)
        own->drawChildren(view, this);
    // Another view's results, or those of a view that has moved since. What was drawn for this view just now can't
    // become any newer.
    const bool isNewest = packet.isSynchronous() && packet.kind == GsRegenPacket::kViewportResults && asking == &view;
    // If view A asked and view B draws first, A's results are stored, B finds none of its own and
    // a packet for B is queued. A packet that is still waiting prevents a second one.
    if ((!own || results->isStale(view, this)) && packets().empty() && !isNewest)
        queueNodeRegen(view, GsRegenPacket::kViewportResults);
}
