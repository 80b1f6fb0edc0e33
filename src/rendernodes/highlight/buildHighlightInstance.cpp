/*
 * Adds the highlight of one leaf of the scene to its owner. It first finds out whether the leaf is
 * meant at all and which of its segments, then picks the passes, the effect for areas, the world
 * and the flags that hide it, all from the view's draw mode and the kind of geometry. Leaves whose
 * render node is shared, and parts of merged shapes, go through the view's highlight pools, where
 * equal looks can be joined. Others get a GsHighlightRenderNode of their own, or a group of them.
 * Throughout, an empty list of segments stands for the whole leaf, until a shared node makes it
 * necessary to write the numbers out.
 */
#include "rendernodes/highlight/buildHighlightInstance.h"

#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "drawables/attributes/findOuterMarker.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "frame/GsFrameOptions.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "render/device/AVirtualDevice.h"
#include "render/lines/StyleParameters.h"
#include "render/scene/GroupNode.h"
#include "render/scene/SpatialCells.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "rendernodes/highlight/GsHighlightRenderNode.h"
#include "rendernodes/styles/GsLinePatterns.h"
#include "rendernodes/styles/GsLineStrokes.h"
#include "rendernodes/styles/GsStockEffects.h"
#include "scene/GsGeometry.h"
#include "scene/GsHighlightInstancePool.h"
#include "scene/GsInstance.h"
#include "scene/GsInstancePool.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsViewState.h"
#include "worlds/GsWorldTypes.h"

#include <algorithm>
#include <bit>
#include <memory>
#include <numeric>

using VYR::Graphics::ARenderNode;
using VYR::Objects::AutoPtr;

namespace {

/// The host's ways of highlighting. The first six restyle lines, in the scene's own colours or those of the device.
enum Style : uint32_t { kDashed = 0, kThick = 1, kPlainDashes = 2, kOnTop = 3, kPattern = 4, kGlow = 5, kHalo = 6 };
using Passes = std::vector<GsHighlightRenderNode::Pass>;

/// A plain colour has to do where the device is no hardware: halos are drawn over the whole picture.
bool usesPlainColors() {
    constexpr int kHardware = 1;
    VYR::Devices::AVirtualDevice* device = GsGlobals::get().virtualDevice;
    // Without a device the answer is no. The option alone isn't enough either.
    return frameOptions.simpleHighlight && device && device->CreationParameters().DeviceType != kHardware;
}

// What is drawn as a surface and so can't take a line style. The passes, the effect for areas and
// the world all depend on this answer.
bool isFlat(const GsGeometry& geometry) {
    const GsShapeKind kind = shapeKindOf(geometry);
    return GsInstanceProducer::isFaceOrTextKind(geometry) || kind == GsShapeKind::kAreas ||
           kind == GsShapeKind::kBodies || geometry.drawableType() == GsDrawableType::OwnerDraw2d;
}

/// Of a font of strokes. Edges of faces are outlines, too, but there for picks only.
bool isLetter(const GsGeometry& geometry) {
    // Both flags are masked, but only the outline may be set; with the selection flag as well it
    // is an edge for picks.
    return shapeKindOf(geometry) == GsShapeKind::kLines &&
           (geometry.primitiveFlags & (GsGeometry::kOutline | GsGeometry::kSelectionOnly)) == GsGeometry::kOutline;
}

// Styles below 6 restyle lines and need only two worlds; the rollover matters for style 6 alone.
// There the plain colours are asked about first, so they win over both the rollover and the kind
// of geometry.
uint32_t worldFor(uint32_t style, const GsGeometry& geometry, bool rollover) {
    const bool flat = isFlat(geometry);
    if (style < kHalo)
        return flat ? GsWorldType::SelectionHighlightFace : GsWorldType::HighlightLegacy;
    if (style > kHalo)
        return GsWorldType::SelectionHighlightFace;
    if (usesPlainColors())
        return GsWorldType::HighlightLegacy;
    if (!rollover)
        return flat ? GsWorldType::SelectionHighlightFace : GsWorldType::SelectionHighlightEdge;
    if (flat)
        return GsWorldType::RolloverHighlightFace;
    return shapeKindOf(geometry) == GsShapeKind::kPoints ? GsWorldType::RolloverHighlightVertex
                                                         : GsWorldType::RolloverHighlightEdge;
}

/// Lines in a pattern on the screen, whatever they look like themselves. Each highlight sets its own pen.
AutoPtr<VYR::Graphics::StyleGraph> lineGraph(GsAttributeContext& context, const std::wstring& pattern) {
    using namespace VYR::Graphics;
    // The key holds the pattern but neither width nor colour, so all highlights with the same
    // pattern get the same graph. That is why the pen can't be fixed here.
    GsStyleGraphKey key;
    key.style = VYR::Objects::Intern(pattern);
    key.second = GsName::QUOR_BaseHighlightStyleGraph;
    return findOrBuildStyleGraph(nodeBuilderContext(context.drawContext()).styleGraphs, styleGraphKey(key), [&] {
        const AutoPtr<VYR::Devices::AFragment> loaded =
            GsFragmentsLibrary::createFragment(StyleGraphs::ScreenSymbolizationGraph);
        const AutoPtr<StyleGraph> graph = dynamic_cast<StyleGraph*>(loaded.Get());
        // If the fragment is no style graph, the result is null, and the pass then takes the items
        // as they are drawn.
        if (graph)
            applyScreenLineStroke(context, *graph, pattern, 0);
        return graph;
    });
}

// The passes are listed from the bottom up. One without an effect is drawn in the source's own
// colour, and one without a style takes the source's lines unchanged.
Passes passesFor(GsAttributeContext& context, const GsGeometry& geometry) {
    static const std::wstring kSolid;
    using Pass = GsHighlightRenderNode::Pass;
    // Takes pattern and width from the device. The ownWidth stays 0, so the line is equally wide
    // whatever the source's width.
    const auto deviceLine = [&](const GsEffect& effect) {
        return Pass{effect, lineGraph(context, linePatternOf(context.deviceSettingB()).name),
                    float(context.deviceSettingC())};
    };
    const auto dashes = [&](const GsEffect& effect) { return Pass{effect, lineGraph(context, kPixelDashPattern)}; };
    // Adds the pixels to the source's own width: 2 around a line of 3 gives 5.
    const auto wider = [&](const GsEffect& effect, float pixels, float ownColor = 1) {
        return Pass{effect, lineGraph(context, kSolid), pixels, 1, ownColor};
    };
    constexpr float kFaint = 0.3f;
    const auto solid = [&](const GsRgb& color) { return acquireSolidColorEffect(context, 0, color, 1); };
    // A local copy, which is changed below for points and letters. The world and the effect for
    // areas are chosen from the context's own value.
    uint32_t style = context.viewDrawMode();
    const bool flat = isFlat(geometry);
    if (flat || style >= kHalo) // where the pane doesn't bring the colour
        return {{acquireHighlightEffect(context, context.deviceSettingFlag(), flat), nullptr}};
    const bool arePoints =
        geometry.drawableType() == GsDrawableType::Point || shapeKindOf(geometry) == GsShapeKind::kPoints;
    if (arePoints && style != kGlow)
        style = kThick; // they have no room for dashes
    if (isLetter(geometry) && (style == kDashed || style == kPlainDashes || style == kPattern))
        style = kOnTop; // nor have letters, and wider ones couldn't be read
    const bool asDevice = context.usesDeviceColor();
    const GsRgb foreground = unpackRgb(context.drawContext().frameColors().foreground.value);
    // Null when the scene's colours are wanted, which makes the passes below use the source's own
    // colour.
    const GsEffect own = asDevice ? solid(context.deviceColor()) : nullptr;
    switch (style) {
    case kDashed:
        // The line itself steps back first, or its dashes wouldn't show. What lies below it isn't known here.
        return {wider(nullptr, 0, kFaint), asDevice ? deviceLine(own) : dashes(own)};
    case kThick:
        // One and a half times the line and 1.5 pixels more: a line of 1 pixel becomes 3 wide, one
        // of 4 becomes 7.5.
        return {{own, lineGraph(context, kSolid), 1.5f, 1.5f}};
    case kPlainDashes:
        return {wider(nullptr, 2, kFaint), dashes(solid(foreground))};
    case kGlow:
        // The widest comes first, or it would cover the others. Around a line of 2 pixels lie 6,
        // then 4, and the empty last pass draws the line itself on top.
        return {wider(nullptr, 4, context.constantFactorA()), wider(nullptr, 2, context.constantFactorB()), {}};
    case kPattern:
        // Without a device colour the pattern falls through to the plain effect after the switch.
        if (asDevice)
            return {deviceLine(own)};
        break;
    default:
        break;
    }
    // Lines on top end up here, and so do patterns in the scene's colours: one pass, with the
    // lines as they are.
    return {{asDevice ? own : acquireHighlightEffect(context, false, false), nullptr}};
}

/// Where lines are restyled: what marks the areas among them.
GsEffect areaEffectFor(GsAttributeContext& context, bool flat) {
    constexpr float kOpacity = 0.5f;
    // Null lets the areas go through the passes like everything else. For flat geometry and for
    // style 6 or above, the single pass already has the right effect.
    if (flat || context.viewDrawMode() >= kHalo)
        return nullptr;
    return context.usesDeviceColor() ? acquireSolidColorEffect(context, 0, context.deviceColor(), kOpacity)
                                     : acquireHighlightEffect(context, false, true);
}

/// The flags of a node that hide its highlight. Some things are in the scene for picks and highlights only.
uint32_t hidingFlagsFor(const GsGeometry& geometry) {
    // With one of these two values in either word the mask is 0, so no flag of the source can hide
    // the highlight.
    const auto isMarker = [](uint32_t flags) { return flags == 2 || flags == 3; };
    if (isMarker(geometry.selectionWordB) || isMarker(geometry.selectionWordC))
        return 0;
    // Geometry for picks only isn't drawn anyway, so NotDrawn would hide its highlight for good.
    // It is tied to whether the source can be picked instead.
    return geometry.primitiveFlags & GsGeometry::kSelectionOnly ? VYR::Graphics::NotSelectable
                                                                : VYR::Graphics::NotDrawn;
}

/// False when none of the leaf is meant. Without any segments it is all of it.
bool chooseSegments(const GsInstance& leaf, const GsGeometry& geometry, const GsMarkerList* markers,
                    std::vector<int32_t>& segments) {
    // No markers and an empty list mean the same: the whole leaf is asked for.
    const bool some = markers && !markers->empty();
    if (!some) {
        // Where edges have names, the faces show them as they should look. Letters are outlines, too, but seen.
        constexpr uint32_t kNamedEdge = GsGeometry::kOutline | GsGeometry::kSelectionOnly;
        // A named edge is left out unless it has a single marker. Leaves with kPassDrawn are left
        // out in any case.
        return !leaf.has(GsInstance::kPassDrawn) &&
               (geometry.hasSingleMarker() || (geometry.primitiveFlags & kNamedEdge) != kNamedEdge);
    }
    if (!leaf.has(GsInstance::kSubEntityHighlight))
        return false;
    // With one marker for everything it is all or nothing, so the segments stay empty, which
    // stands for all of them.
    if (geometry.hasSingleMarker())
        return std::ranges::find(*markers, geometry.gsMarker(0)) != markers->end();
    // If segmentsForMarkers returns false, the leaf counts as meant. If it returns true, at least
    // one segment must have been found.
    return !geometry.segmentsForMarkers(*markers, segments) || !segments.empty();
}

/// The same of lines that several entities share. Each has its own markers.
bool chooseSegments(const GsInstance& leaf, const GsMergedShapes& lines, const GsMarkerList* markers,
                    std::vector<int32_t>& segments) {
    if (!markers || markers->empty())
        return chooseSegments(leaf, static_cast<const GsGeometry&>(lines), markers, segments);
    for (const GsMergedShapes::Part& part : lines.parts()) {
        // Filled with numbers that count from the start of this part, not of the merged shape.
        std::vector<int32_t> own;
        if (!part.entity || !chooseSegments(leaf, *part.shape, markers, own))
            continue;
        // Empty means the whole part here, but in the joint list that would be lost, so its
        // numbers are written out: a part of 3 segments gives 0, 1, 2.
        if (own.empty()) {
            own.resize(size_t(part.segmentCount));
            std::iota(own.begin(), own.end(), 0);
        }
        // Moves the numbers to the part's place in the merged shape: 0 and 2 of a part that starts
        // at 10 become 10 and 12.
        for (const int32_t segment : own)
            segments.push_back(part.firstSegment + segment);
    }
    // With every part written out, an empty list really means that nothing was chosen.
    return !segments.empty();
}

} // namespace

// Does nothing for a leaf that isn't meant or has no geometry node. With an entity, only that
// entity's part of a merged shape is highlighted.
void buildHighlightInstance(GsInstance& leaf, GsNodeInstance& owner, GsViewState& view, const GsMarkerList* markers,
                            const GsNode* entity, uint32_t looksBelow) {
    if (leaf.nodeMode() != GsInstance::kGeometryNode || !leaf.renderNode || !leaf.producer ||
        !leaf.producer->isKindOf(GsDrawableType::Geometry) ||
        leaf.producer->drawableType() == GsDrawableType::Symbol) // its parts are leaves, too
        return;
    // The cast relies on the check for the kind Geometry above.
    const auto& geometry = static_cast<const GsGeometry&>(*leaf.producer);
    std::vector<int32_t> segments;
    if (markers && !markers->empty())
        if (const std::optional<int64_t> outer = findOuterMarker(*leaf.resolvedOwner())) {
            // The outer marker speaks for the whole leaf: either it is among those wanted, or
            // nothing of the leaf is.
            if (std::ranges::find(*markers, *outer) == markers->end())
                return;
            markers = nullptr; // all of it has that one
        }
    const auto* merged = geometry.drawableType() == GsDrawableType::MergedShapes
                             ? static_cast<const GsMergedShapes*>(&geometry)
                             : nullptr;
    const GsMergedShapes::Part* part = merged && entity ? merged->partOf(*entity) : nullptr;
    // A single part is judged by its own shape, so its segments count from 0 and are moved into
    // place further down. Without a part, the merged shape asks each of its parts and returns
    // numbers that are already in place.
    const bool isMeant = merged && !part ? chooseSegments(leaf, *merged, markers, segments)
                                         : chooseSegments(leaf, part ? *part->shape : geometry, markers, segments);
    if (!isMeant)
        return;
    // Of a node that others share, only what the leaf or the entity has of it.
    const GsInstancePool* pool = GsInstancePool::of(leaf.renderNode.Get());
    const GsInstancePool::Entry* own = pool ? &pool->entries()[leaf.poolSlot] : nullptr;
    if (part || own) {
        // Empty would mean all of the shared node, and so the segments of others as well. The
        // part's count goes first, being the smaller piece.
        if (segments.empty()) {
            segments.resize(part ? size_t(part->segmentCount) : own->segmentCount);
            std::iota(segments.begin(), segments.end(), 0);
        }
        // Both offsets may apply: the part lies within the leaf, and the leaf within the pool.
        // Segment 2 of a part at 4, in a leaf at 100, becomes 106.
        for (int32_t& segment : segments)
            segment += (part ? part->firstSegment : 0) + int32_t(own ? own->firstSegment : 0);
    }
    if (frameOptions.simpleHighlight && geometry.drawableType() == GsDrawableType::RasterImage)
        return; // its border is enough
    // The render node keeps them ascending and cutMesh searches them by halves, while markers and
    // parts may yield them in any order.
    std::ranges::sort(segments);

    GsAttributeContext context(view);
    // The passes follow the shape of the part, since letters and plain lines can be merged. World
    // and areas follow the whole geometry.
    const Passes passes = passesFor(context, part ? *part->shape : geometry);
    const GsEffect areas = areaEffectFor(context, isFlat(geometry));
    const uint32_t worldType = worldFor(context.viewDrawMode(), geometry, context.deviceSettingFlag());
    const auto style = uint8_t(view.walk().highlightStyle);
    const uint32_t hidingFlags = hidingFlagsFor(geometry);
    auto instance = std::make_unique<GsInstance>(nullptr, &owner, worldType, 0);
    instance->set(GsInstance::kNoBackPointer);
    if (part || own) {
        // Everything that makes two highlights look different or draw from different nodes has to
        // be in the key; what is missing would let them share one node with the wrong look. The
        // segments are left out, since they are what gets joined.
        GsHighlightInstancePools::Key key{std::bit_cast<uintptr_t>(leaf.renderNode.Get()),
                                          worldType,
                                          style,
                                          hidingFlags,
                                          looksBelow,
                                          std::bit_cast<uintptr_t>(areas.Get())};
        // Each pass adds five values. The floats go in bit for bit, so only exactly equal widths
        // and shares match.
        for (const GsHighlightRenderNode::Pass& pass : passes)
            key.insert(key.end(), {std::bit_cast<uintptr_t>(pass.effect.Get()),
                                   std::bit_cast<uintptr_t>(pass.style.Get()), std::bit_cast<uint32_t>(pass.ownColor),
                                   std::bit_cast<uint32_t>(pass.width), std::bit_cast<uint32_t>(pass.ownWidth)});
        // The function captures copies and its own reference to the source, so it can be called
        // after this one has returned. It gets the joined list of segments rather than those of
        // this leaf.
        view.highlightPools().add(key, *instance, std::move(segments),
                                  [=, source = leaf.renderNode](std::vector<int32_t> all) -> AutoPtr<ARenderNode> {
                                      return new GsHighlightRenderNode(source.Get(), passes, areas, std::move(all),
                                                                       style, hidingFlags, looksBelow);
                                  });
        // The pool provides the render node, so this branch returns without setting one or calling
        // attachToWorld.
        instance->set(GsInstance::kHighlightPooled | GsInstance::kAttached);
        owner.appendLeaf(instance.release());
        return;
    }
    const auto make = [&](ARenderNode* source) -> AutoPtr<ARenderNode> {
        return new GsHighlightRenderNode(source, passes, areas, segments, style, hidingFlags, looksBelow);
    };
    AutoPtr<ARenderNode> node;
    // The leaf's node has children here, and each gets a highlight node of its own with the same
    // passes and segments.
    if (leaf.has(GsInstance::kPassMapped)) {
        const AutoPtr<VYR::Graphics::GroupNode> group = new VYR::Graphics::GroupNode;
        const VYR::Graphics::IteratorPtr children = leaf.renderNode->GetIterator(VYR::Graphics::AllNodes);
        while (ARenderNode* child = children ? children->Next() : nullptr)
            group->AddChild(make(child).Get());
        // The group takes the order of the leaf's node, as it replaces that as a whole.
        VYR::Graphics::ASpatialCell::SetOrder(*group, VYR::Graphics::ASpatialCell::Order(*leaf.renderNode));
        node = group.Get();
    } else {
        node = make(leaf.renderNode.Get());
    }
    instance->setRenderNode(node.Get(), context.reads());
    // The pointer is kept because the instance is attached only after the owner has taken it over.
    GsInstance* added = instance.release();
    owner.appendLeaf(added);
    added->attachToWorld();
}
