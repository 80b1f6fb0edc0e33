/*
 * Draws the object of one packet into the packet's stream, in one of two ways. drawThroughAdapters
 * makes the view look as it would at the node's place, by swapping the walk's model and adapters,
 * pushing traits and entering a transform, then lets the host draw through the adapters and undoes
 * it all. Each phase there records into a StreamTarget, which hands its catch to the matching list
 * when its block closes. drawThroughContext sets up the view's snapshot, turns the packet's
 * options into a GsDrawContext and leaves the calls to drawDrawableGsPath.
 */
#include "model/regeneration/drawForPacket.h"

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"
#include "capture/jobs/GsDrawContext.h"
#include "common/GsChangeCounter.h"
#include "common/GsHostQueries.h"
#include "common/GsMatrixHelpers.h"
#include "drawables/containers/GsAttributeContainer.h"
#include "drawables/containers/GsStdContainer.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGiDrawableTraits.h"
#include "host/ZxGiEnums.h"
#include "model/GsModel.h"
#include "model/GsStdGenericNode.h"
#include "model/regeneration/GsRegenPacket.h"
#include "model/regeneration/drawDrawableGsPath.h"
#include "scene/GsNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsMarkerOverrideStack.h"
#include "scene/state/GsTraitsStack.h"
#include "scene/state/GsViewportSnapshot.h"

#include <utility>

namespace {

/// Collects what a draw records, for one list of a packet's stream.
class StreamTarget {
public:
    // Members are initialised in the order of their declaration, so the container exists before it
    // is given to the adapter, and m_former gets the one that it replaces. Moving the declarations
    // would break this.
    StreamTarget(QorDrawState& draw, GsRegenStream& stream, GsRegenStream::List list)
        : m_draw(draw), m_stream(stream), m_list(stream.lists[list]), m_container(GsStdContainer::acquire()),
          m_former(draw.setTraitsDrawable(m_container.get(), false)) {}
    // The adapter gets its former target back first; then the children go over to the list, which
    // takes its own references before the container lets go of them.
    ~StreamTarget() {
        m_draw.restoreTraitsDrawable(m_former);
        // Dashes that the host has cut fit one place of one view, which only a walk can find again.
        if (m_container->testFlags(GsContainer::kAsModifierSet))
            m_stream.drawsInPlace = true;
        for (size_t i = 0; i < m_container->childCount(); ++i) {
            GsDrawable* const child = m_container->childAt(i);
            // One proxy is enough to mark the list. A null child counts as no proxy but is still
            // passed on.
            m_list.hasProxies |= child && child->isKindOf(GsDrawableType::RegenProxy);
            m_list.items.emplace_back(child);
        }
    }
    StreamTarget(const StreamTarget&) = delete;

private:
    QorDrawState& m_draw;
    GsRegenStream& m_stream;
    GsRegenStream::Drawables& m_list;
    GsPtr<GsStdContainer> m_container;
    GsContainer* m_former;
};

/// What the entity has said about itself before holds again.
void applyAttributes(const GsStdGenericNode& node, GsViewState& view) {
    // Without stored results there is nothing to apply. Lights stand in the same list but aren't
    // attributes to be set, so they are passed over.
    const GsContainer* attributes = node.worldResults();
    for (size_t i = 0; attributes && i < attributes->childCount(); ++i)
        if (GsDrawable* attribute = attributes->childAt(i); attribute && !attribute->isKindOf(GsDrawableType::Light))
            attribute->draw(view);
}

} // namespace

void drawThroughAdapters(GsRegenPacket& packet, ZxGiDrawable& drawable) {
    // Keeps the node alive to the end, as host code runs in between.
    const GsPtr<GsNode> node(packet.node());
    GsModel* model = packet.model();
    if (!node || !model)
        return;
    const ScopedWorkingDatabase database(drawable);
    GsRegenStream& stream = packet.stream();
    stream.entityClass = GsEntityClass::of(drawable);
    stream.changeStamp = GsChangeCounter::next();
    // Layers, linetypes and the like are looked up through the model that the view walks; mostly none is on its way
    // now.
    GsViewWalk& walk = packet.view()->walk();
    GsSceneModel* const formerModel = std::exchange(walk.model, model);
    const ViewWorldDrawPair* const formerAdapters = std::exchange(walk.adapters, model->findViewEntry(*packet.view()));
    // What holds at once for the view must not outlast the drawing.
    GsTraitsStack& traits = packet.view()->traits();
    // push and pop are given this same object, so it has to live until the traits are popped at
    // the end.
    GsRendition rendition;
    traits.push(rendition);
    traits.startEntity(node->changeStamp());
    traits.top().byBlockLinetypeNode.value = packet.byBlockLinetype.get();
    // Entities may ask where they are; the walk that met this one may be over.
    GsViewState& view = *packet.view();
    view.transforms().enter(multiplyKvMatrix(toKvMatrix(packet.modelToWorld), view.parameters().mirrorMatrix()),
                            view.parameters());
    // Marker overrides that a walk has in force belong to that walk, so they are put aside while
    // the entity is recorded.
    GsPtr<GsMarkerOverrideStack> formerMarkers = traits.saveMarkerOverrides();
    traits.restoreMarkerOverrides(nullptr);
    const int32_t formerRolloverOff = walk.rolloverOff;
    QorWorldDraw worldDraw(*model, *packet.view());
    QorViewportDraw viewportDraw(*model, *packet.view());
    worldDraw.node = viewportDraw.node = node.get();
    worldDraw.recordOnly = viewportDraw.recordOnly = true;
    worldDraw.expandsProxies = viewportDraw.expandsProxies = true;
    worldDraw.nesting = viewportDraw.nesting = packet.hasOption(GsRegenPacket::kNested) ? 2 : 1;

    if ((packet.requests & GsRegenPacket::kSetAttributes) == 0 && node->isKindOf(GsDrawableType::StdGenericNode))
        applyAttributes(static_cast<const GsStdGenericNode&>(*node), *packet.view());
    if ((packet.requests & GsRegenPacket::kSetAttributes) != 0) {
        // The lights built at the end of this block have to be recorded before it closes, or they
        // would miss the attribute list.
        const StreamTarget target(worldDraw, stream, GsRegenStream::kAttributes);
        worldDraw.captureTraits().describesEntity = true;
        stream.attributeFlags = callSetAttributes(drawable, *worldDraw.traits);
        worldDraw.captureTraits().describesEntity = false;
        stream.selectionFlags = worldDraw.traits->selectionFlags();
        stream.selectionMarker = worldDraw.captureTraits().ownValues().selectionMarker;
        stream.selectionGeom = worldDraw.captureTraits().ownValues().selectionGeom;
        worldDraw.captureTraits().buildLightsOfCurrentNode(drawable);
    }
    // Without a request for attributes the flags aren't set above, and those that the stream came
    // with decide.
    bool draws = (stream.attributeFlags & (kInvisible | kUsesNesting)) != kInvisible;
    stream.drawsInPlace = draws && (stream.attributeFlags & (kRegenTypeDependent | kViewIndependentViewportDraw)) != 0;
    draws = draws && !stream.drawsInPlace;
    traits.keepEntityMaterial();
    // The values are copied here, after the attributes and before the world draw can change them,
    // so both draws start from the same state.
    const auto startEntity = [&, attributes = worldDraw.captureTraits().ownValues()](QorDrawState& draw) {
        if ((packet.requests & GsRegenPacket::kSetAttributes) != 0)
            draw.collector().startEntity(attributes);
    };
    bool wantsViewportDraw = draws && (packet.requests & GsRegenPacket::kViewportDraw) != 0;
    if (draws && (packet.requests & GsRegenPacket::kWorldDraw) != 0) {
        startEntity(worldDraw);
        // Declared before the target and therefore closed after it: the world list is filled
        // before this scope ends.
        const TraitsRecordScope former(traits);
        const StreamTarget target(worldDraw, stream, GsRegenStream::kWorld);
        worldDraw.regenTypeWord = stream.regenType(*node);
        // As on the other route, the answer overrides the request: false brings on the viewport
        // draw even if the packet asked only for the world part.
        wantsViewportDraw = !callWorldDraw(drawable, worldDraw);
    }
    stream.hasViewportDraw = wantsViewportDraw;
    if (wantsViewportDraw) {
        startEntity(viewportDraw);
        const StreamTarget target(viewportDraw, stream, GsRegenStream::kViewport);
        // On this route the stream gets a view stamp only if a viewport draw is wanted.
        stream.viewStamp = packet.view()->parameters().stamp();
        // Shaded and plain display of one viewport look different.
        stream.drawsInPlace |= (callViewportDrawLogicalFlags(drawable, viewportDraw) & 0x40) != 0;
        // The mark may also come from the world target, which sets it on closing when the host has
        // cut dashes. In both cases the viewport list stays empty.
        if (!stream.drawsInPlace)
            callViewportDraw(drawable, viewportDraw);
    }
    // Whether the host cuts dashes inside a block depends on the linetype that the insert gives.
    if (packet.hasOption(GsRegenPacket::kNested) && node->hasFlag2(GsNodeFlag2::kRefreshScaleDependent))
        stream.drawsInPlace = true;
    // From here on the view's state is put back by hand, not by guards, so a return added further
    // up would leave the view with this entity's transform, traits and model.
    view.transforms().leave();
    traits.pop(rendition);
    traits.restoreMarkerOverrides(std::move(formerMarkers));
    walk.rolloverOff = formerRolloverOff;
    walk.model = formerModel;
    walk.adapters = formerAdapters;
}

void drawThroughContext(GsRegenPacket& packet, ZxGiDrawable& drawable) {
    using Packet = GsRegenPacket;
    const GsPtr<GsNode> node(packet.node());
    GsModel* model = packet.model();
    if (!node || !model)
        return;
    GsViewState& view = *packet.view();
    {
        const std::lock_guard lock(view.snapshot().mutex);
        // Leaves exactly one transform, whatever nesting the snapshot held before.
        view.snapshot().modelTransforms.assign(1, packet.modelToWorld);
    }
    GsDrawContext context(packet, packet.stream(), *model, *node, view.snapshot());
    context.database = packet.database();
    context.modelFlag = packet.storedFlag;
    context.worldPass = packet.hasOption(Packet::kWorldPass);
    context.viewportPass = packet.hasOption(Packet::kViewportPass);
    context.nested = packet.hasOption(Packet::kNested);
    context.viewportNested = packet.hasOption(Packet::kViewportNested);
    context.skipsGeometry = packet.hasOption(Packet::kAppend);
    // Captures the locals by reference, so it may be called only while this function runs. Parts
    // must be GsStdGenericNode objects, since the cast doesn't check.
    context.recordPart = [&](GsNode& part) {
        // The part is recorded through the view's walk, which has to name the packet's model for
        // that time and gets its own back afterwards.
        GsSceneModel* const formerModel = std::exchange(view.walk().model, model);
        const bool recorded = static_cast<GsStdGenericNode&>(part).recordForWalk(view);
        view.walk().model = formerModel;
        return recorded;
    };
    packet.stream().viewStamp = view.parameters().stamp();
    drawDrawableGsPath(context, drawable);
}
