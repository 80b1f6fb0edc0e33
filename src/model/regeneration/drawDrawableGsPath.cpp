/*
 * Runs the host calls by which an object describes or draws itself, and sorts what they record
 * into the lists of a GsRegenStream. There are three routes: layer nodes, entities whose job asks
 * for attributes or a draw, and otherwise things that others refer to, such as a linetype or
 * material, which become one drawable in the attribute list. The layer and entity routes point the
 * context at a list before each host call, so the order of the steps decides where the output
 * lands. drawObjectNow takes the same path at once, with a job of its own for an object that it
 * opens.
 */
#include "model/regeneration/drawDrawableGsPath.h"

#include "capture/jobs/GsDrawContext.h"
#include "capture/objects/GsBackgroundTraits.h"
#include "capture/objects/GsLightTraits.h"
#include "capture/objects/GsViewportTraits.h"
#include "capture/objects/QorMaterialTraits.h"
#include "capture/objects/VisualStyleTraits.h"
#include "common/GsChangeCounter.h"
#include "common/GsHostQueries.h"
#include "drawables/attributes/GsZxGiVisualStyleWrapper.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGiEnums.h"
#include "host/ZxGiLinetypeEngine.h"
#include "model/attributes/GsMaterialNode.h"
#include "model/regeneration/GsRegenPacket.h"
#include "render/objects/UString.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsViewportSnapshot.h"
#include "shading/GsBackground.h"
#include "shading/GsLight.h"
#include "worlds/GsRecordKey.h"

#include <cmath>
#include <vector>

namespace {

using Job = GsCaptureJob;

// Flattens the dashes into one row of numbers that serves as key, and sums up lengths and points
// on the way. A dash of 2 and a gap of -1 that carries one stroke of three points give 2, -1, 3,
// x, y, x, y, x, y with a period of 3 and one shape point per unit of length.
void describePattern(const ZxDbLinetypeTableRecord& record, GsLinetypeRecord& linetype) {
    static const VYR::Objects::UString* const kind = VYR::Objects::Intern(L"linetype dashes");
    std::vector<double> pattern;
    double period = 0, points = 0;
    for (int dash = 0; dash < record.numDashes(); ++dash) {
        pattern.push_back(record.dashLengthAt(dash));
        period += std::abs(pattern.back());
        for (const std::vector<ZxGePoint2d>& stroke : ZxGiLinetypeEngine::strokesOf(record.symbolAt(dash))) {
            points += double(stroke.size());
            // The count goes ahead of the points, so that one stroke of three points and two
            // strokes of one and two points give different keys.
            pattern.push_back(double(stroke.size()));
            for (const ZxGePoint2d& p : stroke)
                pattern.insert(pattern.end(), {p.x, p.y});
        }
    }
    linetype.dashesKey =
        reinterpret_cast<uint64_t>(internBinaryKey(kind, pattern.data(), pattern.size() * sizeof(double)));
    // A pattern without length gets 0 instead of a division by zero.
    linetype.shapePoints = period > 0 ? points / period : 0;
}

GsLinetypeRecord describeLinetype(const ZxGiDrawable& object, ZxDbObjectId id) {
    using Node = GsLinetypeNode;
    GsLinetypeRecord linetype;
    if (const auto* named = dynamic_cast<const ZxDbSymbolTableRecord*>(&object))
        named->getName(linetype.name);
    const ZxDbDatabase* const database = id.database();
    if (const auto* record = dynamic_cast<const ZxDbLinetypeTableRecord*>(&object)) {
        describePattern(*record, linetype);
        linetype.flags |= record->isScaledToFit() ? Node::kScaledToFit : 0;
        linetype.flags |= database && hasExtLineStyleDef(*record) ? Node::kComplex : 0;
    }
    // The order matters: without a database the first test already decides for continuous, so the
    // later ones may use the pointer.
    linetype.flags |= !database || id == database->continuousLinetype() ? Node::kContinuous
                      : id == database->byLayerLinetype()               ? Node::kByLayer
                      : id == database->byBlockLinetype()               ? Node::kByBlock
                                                                        : 0;
    return linetype;
}

/// What an object says it is that others refer to; null when it is no such thing.
GsPtr<GsDrawable> describe(ZxGiDrawable& object, uint32_t request, ZxDbObjectId id) {
    // The request is compared as a whole, not bit by bit: a job that combines two of these kinds
    // falls through to the default and yields nothing.
    switch (request) {
    case Job::kLinetype:
        return new GsLinetype(describeLinetype(object, id));
    case Job::kMaterial: {
        const GsPtr<GsMaterial> material(new GsMaterial(GsMaterialNode::kindOf(id) == GsMaterialNode::kGlobal));
        QorMaterialTraits traits(*material);
        callSetAttributes(object, traits);
        return material.get();
    }
    case Job::kBackground: {
        // An object type that create doesn't know leaves this null, and the caller then stores
        // nothing.
        const GsPtr<GsBackground> background = GsBackground::create(object.drawableType());
        if (background)
            readBackground(object, *background);
        return background.get();
    }
    case Job::kVisualStyle: {
        VisualStyleTraits traits;
        callSetAttributes(object, traits);
        return new GsZxGiVisualStyleWrapper(traits.style());
    }
    case Job::kSun:
        return makeLight(object, kDistantLight).get();
    case Job::kViewport: {
        GsViewportTraits traits;
        callSetAttributes(object, traits);
        return new GsViewportAttribute(traits.record());
    }
    default:
        return nullptr;
    }
}

/// Layers, also hidden ones, always tell all that is asked. What they draw for the viewport are its own attributes.
void drawLayer(GsDrawContext& context, ZxGiDrawable& layer) {
    GsRegenStream& stream = context.stream;
    const uint32_t requests = context.job.requests;
    if ((requests & Job::kSetAttributes) != 0) {
        context.recordInto(&stream.lists[GsRegenStream::kAttributes]);
        stream.attributeFlags = callSetAttributes(layer, context.traits);
    }
    context.recordInto(&stream.lists[GsRegenStream::kWorld]);
    // Also true when the job asks for no world draw, since then there is no answer that the world
    // part is all there is.
    stream.hasViewportDraw = (requests & Job::kWorldDraw) == 0 || !callWorldDraw(layer, context.worldDraw);
    if (stream.hasViewportDraw && (requests & Job::kViewportDraw) != 0) {
        context.recordInto(&stream.lists[GsRegenStream::kViewport]);
        callViewportDraw(layer, context.viewportDraw);
    }
    context.recordInto(nullptr);
}

// Asks for the attributes first, in every job, because their flags decide whether anything is
// drawn here at all. The world draw then decides whether a viewport draw follows.
void drawEntity(GsDrawContext& context, ZxGiDrawable& drawable) {
    GsRegenStream& stream = context.stream;
    const uint32_t requests = context.job.requests;
    // A job for the viewport alone needs to know what the entity says about itself, too, but doesn't keep it.
    GsRegenStream::Drawables known;
    const bool keeps = (requests & Job::kSetAttributes) != 0;
    context.recordInto(keeps ? &stream.lists[GsRegenStream::kAttributes] : &known);
    context.traits.describesEntity = true;
    const uint32_t flags = callSetAttributes(drawable, context.traits);
    context.traits.describesEntity = false;
    // A copy, since the world draw may change the traits; it is put back afterwards so that the
    // viewport draw starts from the entity's own values.
    const GsDrawableTraits::Values attributes = context.traits.values();
    stream.selectionFlags = context.traits.selectionFlags();
    stream.selectionMarker = context.traits.selectionMarker();
    stream.selectionGeom = context.traits.selectionGeom();
    if (keeps) {
        stream.attributeFlags = flags;
        if (!stream.lightIds.empty())
            if (const GsPtr<GsLight> light = makeLight(drawable, drawable.drawableType()))
                context.record(GsPtr<GsDrawable>(light.get()));
    }
    // Invisible entities drop out only if they don't use nesting: kInvisible alone gives false
    // here, kInvisible together with kUsesNesting gives true.
    bool draws = (flags & (kInvisible | kUsesNesting)) != kInvisible;
    // Several looks, or dashes that the host must cut, are a matter of the place.
    stream.drawsInPlace = draws && ((flags & (kRegenTypeDependent | kViewIndependentViewportDraw)) != 0 ||
                                    context.node.hasFlag2(GsNodeFlag2::kSuppressibleReplay));
    // An entity that must be drawn in place leaves its world and viewport lists empty here; the
    // stream only carries the mark.
    draws = draws && !stream.drawsInPlace;
    bool wantsViewportDraw = draws && (requests & Job::kViewportDraw) != 0;
    if (draws && (requests & Job::kWorldDraw) != 0) {
        context.recordInto(&stream.lists[GsRegenStream::kWorld]);
        // The answer replaces what was asked for: an entity that returns false gets its viewport
        // draw even in a job for the world part alone, and one that returns true gets none.
        wantsViewportDraw = !callWorldDraw(drawable, context.worldDraw);
        context.traits.setValues(attributes);
    }
    stream.hasViewportDraw = wantsViewportDraw;
    if (wantsViewportDraw) {
        // Shaded and plain display of one viewport look different.
        stream.drawsInPlace |= (callViewportDrawLogicalFlags(drawable, context.viewportDraw) & 0x40) != 0;
        context.recordInto(&stream.lists[GsRegenStream::kViewport]);
        if (!stream.drawsInPlace)
            callViewportDraw(drawable, context.viewportDraw);
    }
    // The list for attributes that aren't kept is a local of this function, so the context must
    // not point at it after the return.
    context.recordInto(nullptr);
}

} // namespace

void drawDrawableGsPath(GsDrawContext& context, ZxGiDrawable& drawable) {
    constexpr uint32_t kEntityRequests = Job::kSetAttributes | Job::kWorldDraw | Job::kViewportDraw;
    const ScopedWorkingDatabase database(drawable);
    GsRegenStream& stream = context.stream;
    stream.entityClass = GsEntityClass::of(drawable);
    stream.changeStamp = GsChangeCounter::next();
    // The node type is tested before the requests, as a layer's job can carry the same request
    // bits. In drawEntity an invisible layer would draw nothing.
    if (context.node.drawableType() == GsDrawableType::LayerNode)
        drawLayer(context, drawable);
    else if ((context.job.requests & kEntityRequests) != 0)
        drawEntity(context, drawable);
    else if (GsPtr<GsDrawable> made = describe(drawable, context.job.requests, context.node.objectId()))
        stream.lists[GsRegenStream::kAttributes].items.push_back(std::move(made));
}

bool drawObjectNow(GsNode& node, GsViewState& view, uint32_t requests, GsRegenStream& stream) {
    // Keeps the host object open until the function returns, thus for the whole draw.
    const GsOpenObjectScope object(node, view);
    if (!object)
        return false;
    GsCaptureJob job;
    job.requests = requests;
    // The view's walk must have its model set when this is called.
    GsSceneModel& model = *view.walk().model;
    {
        // The view may have come to another viewport since it was last brought up to date.
        const std::lock_guard lock(view.snapshot().mutex);
        view.snapshot().viewportObjectId = view.viewportObjectId();
    }
    // The mutex is free again from here on, so the host's code doesn't run under the lock taken
    // above.
    GsDrawContext context(job, stream, model, node, view.snapshot());
    context.database = model.database();
    drawDrawableGsPath(context, *object.get());
    return true;
}
