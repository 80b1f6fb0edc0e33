/*
 * Turns drawables such as polylines, shells, render buffers, merged shapes and curves into render
 * nodes, or into change packets for nodes that exist already. The usual path is to find out which
 * vertex colours there are, acquire an effect for them, get a mesh made for that effect, and then
 * add style, attachments, flags and clipping. All of these choices are read from the attribute
 * context, so it must already describe the entity being drawn. Node and packet builders share the
 * same helpers, which keeps an updated node looking like a new one.
 */
#include "rendernodes/GsPrimitiveNodes.h"

#include "common/GsNames.h"
#include "drawables/buffers/GsRenderBufferReader.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawables/primitives/GsRenderBuffer.h"
#include "drawables/primitives/GsTristrip.h"
#include "render/device/IRenderEffect.h"
#include "render/lines/StyleGraph.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/CurveNodes.h"
#include "render/scene/GeometryNode.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "rendernodes/GsNodeChangePackets.h"
#include "rendernodes/GsNodeConfiguration.h"
#include "rendernodes/GsRoundRenderNode.h"
#include "rendernodes/meshes/GsMeshConstruction.h"
#include "rendernodes/meshes/GsMeshTexturing.h"
#include "rendernodes/styles/GsClippingStyleGraph.h"
#include "rendernodes/styles/GsLineNodeAttributes.h"
#include "rendernodes/styles/GsLineStrokes.h"
#include "rendernodes/styles/GsNodeStyleId.h"
#include "rendernodes/styles/GsStockEffects.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <array>

using namespace VYR::Graphics;

namespace {

// The points supply only the origin that the mesh's vertices are relative to, so they must be the
// ones the mesh was built around. A simple mesh that has finer versions gets a GsRoundRenderNode;
// for other meshes null is passed and a plain node is made.
AutoPtr<GeometryNodeDouble> newNodeOfMesh(GsAttributeContext& context, EffectInstance* effect, IRenderGeom* mesh,
                                          const KV_Segment_Set& points) {
    const auto* own = InterfaceOf<SimpleMesh>(mesh);
    return newGeometryNodeWithMesh(mesh, context.worldMatrix(), effect, meshOrigin(points), localeStrategyOf(context),
                                   own && GsFinerMeshes::of(*own) ? new GsRoundRenderNode : nullptr);
}

// Common end of the polyline, linestrip and merged line builders, which differ only in how they
// get effect and mesh. The mesh must have been made for the effect passed with it.
AutoPtr<GeometryNodeDouble> createLineNode(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                           uint32_t lineOptions, const KV_Segment_Set& points, EffectInstance* effect,
                                           IRenderGeom* mesh) {
    AutoPtr<GeometryNodeDouble> node = newNodeOfMesh(context, effect, mesh, points);
    setNodeStyleId(*node, context);
    node->Style(selectNodeLineStyleGraph(builder, context, lineOptions).Get());
    // Kind 0 means there is nothing to mark, and no attachment is added.
    if (const uint32_t edgeKind = context.edgePrimitiveKind())
        node->AddVoidAttachment(GsName::kEdgePrimitive, std::intptr_t(edgeKind));
    applyThinLineWeight(*node, context);
    applyLineColorAttachments(*node, context);
    applyOccludedEdgeColor(*node, context);
    setLayerIdAttachment(*node, context.layerId());
    node->mFlags |= computeRenderFlags(context, true);
    applyClippingStyleGraph(*node, context);
    return node;
}

/// Without shading, or while the host has the lights off, colours show as they are; stripes need no light.
AutoPtr<EffectInstance> acquireSurfaceEffect(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                             uint32_t colors) {
    const bool isLit = context.visualStyleData().misc().prop1Level != 0 && context.lightSwitch() != 0;
    return isLit || context.isZebraShading() ? acquireStockEffect(builder, context, colors, false)
                                             : acquireTexturedSolidEffect(context, colors);
}

AutoPtr<EffectInstance> selectShellEffect(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                          const GsTristrip& shell) {
    // Letters leave before any colour or normal is looked at: they get a solid effect without
    // vertex colours, whatever the shell carries.
    if (shell.tristripFlags & GsTristrip::kLetters)
        return acquireVertexColorSolidEffect(context, 0, kNoVertexColors, context.usesDrawOrderZ());
    const KV_Segment_Set& points = shell.segmentSet();
    // When the faces share one colour, the vertex colours are ignored and the scan for alpha is
    // saved.
    const uint32_t colors = context.facesShareColor() ? uint32_t(kNoVertexColors) : vertexAlphaKind(points);
    // Normals per vertex or per segment will do. Null points count as having none, and without
    // normals there is nothing to shade by, so the effect is solid even with the lights on.
    const bool hasNormals = points && !(points->vertex_normals().empty() && points->segment_normals().empty());
    return hasNormals ? acquireSurfaceEffect(builder, context, colors) : acquireTexturedSolidEffect(context, colors);
}

/// The edges of a shell, and whether its faces are drawn with them. Null: just the faces.
AutoPtr<StyleGraph> selectEdgeStyleGraph(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                         const GsTristrip& shell) {
    // The edge graph also decides whether faces are drawn. In a style that hides faces it would
    // leave an always filled shell empty inside, so null is returned and the faces stay. In a
    // style that shows faces such a shell can still get its edges.
    const bool isAlwaysFilled = (shell.tristripFlags & GsTristrip::kAlwaysFilled) || context.nodeHasFlag8();
    if ((shell.tristripFlags & GsTristrip::kWithoutEdges) || (isAlwaysFilled && !context.showsFaces()))
        return nullptr;
    return builder.edgeStyles.graphFor(context);
}

// Takes any attachable target, so that new nodes and change packets get the same attachments. The
// two marks at the end exclude each other: faces hidden behind an edge graph are marked as hidden,
// and only otherwise is the background colour considered. The caller must have settled the edge
// graph first, since hasEdges comes from it.
void applyFaceAttachments(GsNodeBuilderContext& builder, AAttachable& target, GsAttributeContext& context,
                          bool hasEdges) {
    applyIntersectionEdgeProperties(target, context);
    applyOccludedEdgeColor(target, context);
    applyRasterizerStateOverride(builder, target, context, context.isWireSolid());
    // A pick finds what is drawn.
    if (!context.showsFaces() && hasEdges)
        target.SetVoidAttachment(GsName::kHiddenFace, 1);
    else if (context.facesTakeBackgroundColor())
        target.SetVoidAttachment(GsName::kSpecificColor, 1);
}

// Common end of the shell and merged face builders. Null edges draw just the faces, and the same
// pointer tells applyFaceAttachments whether there are edges.
AutoPtr<GeometryNodeDouble> createFaceNode(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                           EffectInstance* effect, IRenderGeom* mesh, const KV_Segment_Set& points,
                                           StyleGraph* edges) {
    AutoPtr<GeometryNodeDouble> node = newNodeOfMesh(context, effect, mesh, points);
    setNodeStyleId(*node, context);
    node->Style(edges);
    applyFaceAttachments(builder, *node, context, edges);
    node->mFlags |= computeRenderFlags(context, true);
    applyClippingStyleGraph(*node, context);
    setLayerIdAttachment(*node, context.layerId());
    return node;
}

/// The library makes the mesh when it is drawn.
void textureNode(APrimitiveNode& node, GsAttributeContext& context, const GsGeometry& geometry) {
    // The node must have its effect by now, because the mapping is worked out from it. The lambda
    // holds its own copy of the mapping, as it runs later, when this local is gone. Without a
    // mapping no callback is set.
    if (const auto mapping = GsTextureMapping::of(context, node.EffectInst(), geometry))
        node.TextureWith([mapping = *mapping](IConsolidateableGeom& mesh, const double3& origin) {
            mapping.apply(mesh, origin, true);
        });
}

template <typename Node, typename Model>
AutoPtr<Node> createCurveNode(GsNodeBuilderContext& builder, GsAttributeContext& context, uint32_t lineOptions,
                              Model& model, const GsGeometry& geometry) {
    // Circles and arcs come through here. The model itself says whether it is filled: if so it is
    // set up like a surface and lineOptions goes unused, otherwise like a line and geometry goes
    // unused. Flags and clipping follow for both, since configurePrimitiveNode does not set them.
    AutoPtr<Node> node = new Node(&model);
    setNodeStyleId(*node, context);
    applyIntersectionEdgeProperties(*node, context);
    applyOccludedEdgeColor(*node, context);
    if (model.Fillable())
        configurePrimitiveNode(builder, *node, context, geometry);
    else
        applyLineStyleAttributes(builder, *node, context, lineOptions);
    node->mFlags |= computeRenderFlags(context, true);
    applyClippingStyleGraph(*node, context);
    return node;
}

} // namespace

// The last step of the packet builders: matrix, flags, style id and layer, which do not depend on
// the kind of drawable. Effect, style and the other attachments are the caller's part.
void fillChangePacket(GsNodeChangePacket& packet, GsAttributeContext& context, const ARenderNode* node) {
    packet.matrix = context.worldMatrix();
    packet.nodeFlags = computeRenderFlags(context, true);
    // Without a computed id the packet's styleId keeps the value it had. The cast is there because
    // the computation takes a non-const node.
    if (const auto id = computeNodeStyleId(context, const_cast<ARenderNode*>(node)))
        packet.styleId = *id;
    setLayerIdAttachment(packet.attachments, context.layerId());
}

// Tells whether the points carry colours and whether any of those is not opaque. Null points count
// as uncoloured.
uint32_t vertexAlphaKind(const KV_Segment_Set& points) {
    if (!points)
        return kNoVertexColors;
    // Segment colours count only when there are no vertex colours; the two are not mixed.
    const auto colors = points->vertex_colors().empty() ? points->segment_colors() : points->vertex_colors();
    if (colors.empty())
        return kNoVertexColors;
    // A single colour below full alpha decides for the whole set: alphas 255, 255 and 128 give
    // kVertexColorsAndAlpha, three times 255 gives kVertexColors.
    return std::ranges::all_of(colors, [](const KV_RGB32& color) { return color.alpha == 255; })
               ? kVertexColors
               : kVertexColorsAndAlpha;
}

// Answers from the cheapest source first: colours set on the buffer object, then the flag for own
// colours, and only then a scan of the contents. A buffer that can't be read counts as uncoloured.
uint32_t vertexAlphaKind(const GsRenderBuffer& buffer) {
    using QOR::ZxGi::VertexElement;
    if (!buffer.vertexColors().empty())
        return kVertexColorsAndAlpha; // that of the entity
    if (!buffer.hasOwnColors())
        return kNoVertexColors;
    const GsRenderBufferReader reader(buffer.contents());
    if (!reader)
        return kNoVertexColors;
    // Colours may be packed in one word or stored as four floats. If both channels exist, the
    // packed one decides.
    const auto packed = reader.channel(VertexElement::kColorWord, VertexElement::kBytes4);
    const auto floats = reader.channel(VertexElement::kColor, VertexElement::kFloat4);
    if (!packed && !floats)
        return kNoVertexColors;
    // Goes through the vertices in drawing order, so one that is stored but not drawn has no say.
    // The scan ends at the first that is not opaque.
    for (uint32_t i = 0; i < reader.drawnCount(); ++i) {
        const uint32_t vertex = reader.vertexAt(i);
        // Indices past the last vertex are skipped before anything is read. In a packed colour
        // alpha is the top byte: 0x80FF0000 >> 24 is 128, not 255, so it counts as translucent. In
        // floats anything but exactly 1 does.
        if (vertex < reader.vertexCount() &&
            (packed ? packed.at<uint32_t>(vertex) >> 24 != 255 : floats.at<std::array<float, 4>>(vertex)[3] != 1.0f))
            return kVertexColorsAndAlpha;
    }
    return kVertexColors;
}

uint32_t vertexColorsOf(GsAttributeContext&, const GsPolyline& polyline) { return vertexAlphaKind(polyline.points()); }
uint32_t vertexColorsOf(GsAttributeContext& context, const GsLinestrip& linestrip) {
    // A plot style overrides the colours stored in a linestrip. The polyline version above has no
    // such test and keeps its colours.
    return context.hasPlotStyle() ? uint32_t(kNoVertexColors) : vertexAlphaKind(linestrip.points());
}

AutoPtr<GeometryNodeDouble> createPolylineNode(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                               uint32_t lineOptions, GsPolyline& polyline) {
    // The effect has to come first, because the mesh is fetched for it.
    const AutoPtr<EffectInstance> effect =
        acquireLineEffect(builder, context, lineOptions, vertexColorsOf(context, polyline), context.colorIsUnset());
    return createLineNode(builder, context, lineOptions, polyline.points(), effect.Get(),
                          getPolylineMesh(effect.Get(), polyline).Get());
}

AutoPtr<GeometryNodeDouble> createLinestripNode(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                uint32_t lineOptions, GsLinestrip& linestrip) {
    const AutoPtr<EffectInstance> effect =
        acquireLineEffect(builder, context, lineOptions, vertexColorsOf(context, linestrip), context.colorIsUnset());
    return createLineNode(builder, context, lineOptions, linestrip.points(), effect.Get(),
                          getLinestripMesh(effect.Get(), linestrip).Get());
}

uint32_t vertexColorsOf(GsAttributeContext&, const GsMergedShapes& merged) {
    // Opacity matters only for coloured shapes; uncoloured ones give kNoVertexColors even if they
    // have opacity.
    return !merged.areColored() ? kNoVertexColors : merged.haveOpacity() ? kVertexColorsAndAlpha : kVertexColors;
}

AutoPtr<GeometryNodeDouble> createMergedLinesNode(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                  uint32_t lineOptions, GsMergedShapes& lines) {
    const AutoPtr<EffectInstance> effect =
        acquireLineEffect(builder, context, lineOptions, vertexColorsOf(context, lines), context.colorIsUnset());
    // The points of the first part fix the origin for the whole merged mesh, so there must be at
    // least one part, and the order of parts matters.
    return createLineNode(builder, context, lineOptions, pointsOfShape(*lines.parts().front().shape), effect.Get(),
                          getMergedMesh(effect.Get(), lines).Get());
}

// Gives the effect under which faces may be drawn together with others, or null when the shape
// needs a node of its own.
AutoPtr<EffectInstance> acquireSharedFaceEffect(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                GsShapeKind kind, uint32_t vertexColors) {
    // Opacity 0.5, for instance, is enough to stand alone, as is a material. Shapes whose shown
    // faces come with edges are turned away too, because createMergedFacesNode passes no edge
    // graph. The graph is asked for last, and only if the cheaper tests have not decided.
    const bool standsAlone =
        context.shadedOpacity() < 1 || context.ownMaterial() || context.materialAsset() ||
        (kind == GsShapeKind::kBodies && !context.showsFaces()) || context.facesTakeBackgroundColor() ||
        (context.showsFaces() && (context.showsIntersectionEdges() || builder.edgeStyles.graphFor(context)));
    return standsAlone ? nullptr : acquireSurfaceEffect(builder, context, vertexColors);
}

AutoPtr<GeometryNodeDouble> createMergedFacesNode(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                  GsMergedShapes& faces) {
    // The conditions of acquireSharedFaceEffect are not tested again here, so they must have been
    // met before the shapes were merged.
    const AutoPtr<EffectInstance> effect = acquireSurfaceEffect(builder, context, vertexColorsOf(context, faces));
    return createFaceNode(builder, context, effect.Get(), getMergedMesh(effect.Get(), faces).Get(),
                          pointsOfShape(*faces.parts().front().shape), nullptr);
}

// Gathers for an existing node the effect, colours, weight and style that createLineNode gives a
// new one, so a change to one of them usually belongs in the other too. No drawable is passed,
// hence the caller has to say which vertex colours there are.
GsPtr<GsLineNodeChangePacket> makeLineChangePacket(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                   uint32_t lineOptions, GeometryNode* node, ARenderNode* owner,
                                                   uint32_t vertexColors, bool isMoved) {
    const GsPtr<GsLineNodeChangePacket> packet(
        new GsLineNodeChangePacket(node, owner, isMoved, localeStrategyOf(context)));
    packet->effect = acquireLineEffect(builder, context, lineOptions, vertexColors, context.colorIsUnset());
    applyLineColorAttachments(packet->attachments, context);
    applyOccludedEdgeColor(packet->attachments, context);
    packet->style = selectNodeLineStyleGraph(builder, context, lineOptions);
    applyThinLineWeight(packet->attachments, context);
    fillChangePacket(*packet, context, node);
    return packet;
}

AutoPtr<GeometryNodeDouble> createTristripNode(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                               GsTristrip& shell) {
    const AutoPtr<EffectInstance> effect = selectShellEffect(builder, context, shell);
    // The mesh is built for this effect, so a different effect calls for building it again.
    const AutoPtr<IRenderGeom> mesh = buildShellMesh(context, effect.Get(), shell);
    return createFaceNode(builder, context, effect.Get(), mesh.Get(), shell.segmentSet(),
                          selectEdgeStyleGraph(builder, context, shell).Get());
}

// The counterpart of createTristripNode for a node that exists. Effect and edge graph come from
// the same selectors, and the packet carries a new mesh along with the effect it was built for.
GsPtr<GsTristripNodeChangePacket> makeTristripChangePacket(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                           GeometryNode* node, ARenderNode* owner, GsTristrip& shell,
                                                           bool isMoved) {
    const GsPtr<GsTristripNodeChangePacket> packet(
        new GsTristripNodeChangePacket(node, owner, isMoved, localeStrategyOf(context)));
    const AutoPtr<EffectInstance> effect = selectShellEffect(builder, context, shell);
    packet->mesh = buildShellMesh(context, effect.Get(), shell);
    packet->style = selectEdgeStyleGraph(builder, context, shell);
    packet->effect = effect;
    // The style must be in the packet by now: it tells whether hidden faces have edges that stand
    // for them.
    applyFaceAttachments(builder, packet->attachments, context, packet->style);
    fillChangePacket(*packet, context, node);
    return packet;
}

AutoPtr<GeometryNodeDouble> createRenderBufferNode(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                   uint32_t lineOptions, GsRenderBuffer& buffer) {
    const QOR::ZxGiRenderBufferImp& contents = buffer.contents();
    // Relies on the order of the primitive types: kTriangleList and all values after it count as
    // faces, those before it as lines or points.
    const bool areFaces = contents.primitiveType >= VYR::Objects::kTriangleList;
    // Must happen before colours and effect are asked for, because the context is to answer them
    // for lines.
    if (!areFaces)
        context.setAreas(GsAttributeContext::kLines);
    const bool hasNormals = contents.findVertexBufferWithUsage(QOR::ZxGi::VertexElement::kNormal) >= 0;
    // The unary plus turns the enumerator into a plain integer, so that both branches of the
    // conditional are numbers.
    const uint32_t colors = context.facesShareColor() ? +kNoVertexColors : vertexAlphaKind(buffer);
    // With normals any light switch other than 0 gives lighting, even for lines. Without normals
    // only faces are lit, and only at exactly 1: at 2, a buffer with normals is lit and one
    // without is not.
    const bool isLit = hasNormals ? context.lightSwitch() != 0 : areFaces && context.lightSwitch() == 1;
    // Unlit faces take the line effect as well. Its last argument here depends on whether there
    // are vertex colours, not on colorIsUnset as in the line builders.
    const AutoPtr<EffectInstance> effect =
        isLit ? acquireSurfaceEffect(builder, context, colors)
              : acquireLineEffect(builder, context, lineOptions, colors, colors != kNoVertexColors);
    const AutoPtr<IRenderGeom> mesh = buildRenderBufferMesh(context, effect.Get(), buffer);
    // No mesh means no node, so callers must be ready for null.
    if (!mesh)
        return nullptr;
    // The empty origin leaves the vertices as they are in the buffer, unlike shells and lines,
    // which are placed relative to an origin taken from their points.
    AutoPtr<GeometryNodeDouble> node =
        newGeometryNodeWithMesh(mesh.Get(), context.worldMatrix(), effect.Get(), {}, localeStrategyOf(context));
    applyIntersectionEdgeProperties(*node, context);
    applyOccludedEdgeColor(*node, context);
    if (areFaces)
        applyRasterizerStateOverride(builder, *node, context, context.isWireSolid());
    else
        applyColorAttachments(*node, context, &GsAttributeContext::entityColor, context.opacity());
    // Only more than one instance adds the own drawing flag; 0 or 1 adds nothing.
    node->mFlags |= computeRenderFlags(context, true) | (contents.instances > 1 ? +kNodeOwnDrawing : 0u);
    setNodeStyleId(*node, context);
    applyClippingStyleGraph(*node, context);
    setLayerIdAttachment(*node, context.layerId());
    return node;
}

// Sets up all but the geometry, which the caller adds afterwards. No style id is set and no edge
// or line graph is chosen.
void configurePointArrayNode(ARenderNode& node, GsAttributeContext& context, uint32_t vertexColors) {
    node.WorldMatrix(context.worldMatrix(), localeStrategyOf(context));
    node.EffectInst(acquireVertexColorSolidEffect(context, 0, vertexColors, context.usesDrawOrderZ()).Get());
    node.mFlags |= computeRenderFlags(context, true);
    applyClippingStyleGraph(node, context);
    applyColorAttachments(node, context, &GsAttributeContext::entityColor, context.opacity());
    setLayerIdAttachment(node, context.layerId());
}

AutoPtr<GeometryNodeDouble> createMergedPointsNode(GsAttributeContext& context, GsMergedShapes& points) {
    const AutoPtr<GeometryNodeDouble> node = new GeometryNodeDouble;
    // Has to run before the mesh is fetched, because the effect it puts on the node is read back
    // on the next line.
    configurePointArrayNode(*node, context, vertexColorsOf(context, points));
    node->RenderGeometry(getMergedMesh(node->EffectInst(), points).Get(),
                         meshOrigin(pointsOfShape(*points.parts().front().shape)));
    return node;
}

// Surface setup for nodes that make their own mesh. Flags, style id and clipping are left to the
// caller; createCurveNode adds them around this call.
void configurePrimitiveNode(GsNodeBuilderContext& builder, APrimitiveNode& node, GsAttributeContext& context,
                            const GsGeometry& geometry) {
    node.WorldMatrix(context.worldMatrix(), localeStrategyOf(context));
    node.EffectInst(acquireSurfaceEffect(builder, context, kNoVertexColors).Get());
    // Comes after the effect is set, since textureNode reads it from the node.
    textureNode(node, context, geometry);
    // Nothing else here sets the face colour, so it is not skipped.
    applyRasterizerStateOverride(builder, node, context, false);
    setLayerIdAttachment(node, context.layerId());
}

// Like configurePrimitiveNode, but with edges and the marks for hidden faces. Here too the caller
// has to add flags, style id and clipping.
void configureSolidNode(GsNodeBuilderContext& builder, APrimitiveNode& node, GsAttributeContext& context,
                        const GsGeometry& solid) {
    node.WorldMatrix(context.worldMatrix(), localeStrategyOf(context));
    node.EffectInst(acquireSurfaceEffect(builder, context, kNoVertexColors).Get());
    textureNode(node, context, solid);
    // The same rule as for always filled shells: where the style hides faces, a solid with this
    // flag gets no edge graph and so keeps its faces.
    const AutoPtr<StyleGraph> edges =
        context.nodeHasFlag8() && !context.showsFaces() ? nullptr : builder.edgeStyles.graphFor(context);
    node.Style(edges.Get());
    applyFaceAttachments(builder, node, context, edges);
    setLayerIdAttachment(node, context.layerId());
}

AutoPtr<CircleNode<double>> createCircleNode(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                             uint32_t lineOptions, VYR::Objects::Circle<double>& model,
                                             const GsGeometry& geometry) {
    return createCurveNode<CircleNode<double>>(builder, context, lineOptions, model, geometry);
}
AutoPtr<CircleArcNode<double>> createCircularArcNode(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                     uint32_t lineOptions, VYR::Objects::CircleArc<double>& model,
                                                     const GsGeometry& geometry) {
    return createCurveNode<CircleArcNode<double>>(builder, context, lineOptions, model, geometry);
}

// The counterpart of createCurveNode for a node that exists. Whether it is filled is told by the
// caller instead of read from the model, so it must agree with the model's Fillable.
GsPtr<GsCurveNodeChangePacket> makeCurveChangePacket(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                     uint32_t lineOptions, ALineNode<double>* node, ARenderNode* owner,
                                                     bool filled, bool isMoved) {
    const GsPtr<GsCurveNodeChangePacket> packet(
        new GsCurveNodeChangePacket(node, owner, isMoved, filled, localeStrategyOf(context)));
    applyIntersectionEdgeProperties(packet->attachments, context);
    applyOccludedEdgeColor(packet->attachments, context);
    // A filled curve gets a surface effect and its face colour, and its packet's style is not set.
    // Only the other branch uses lineOptions and sets weight, line colour and style.
    if (filled) {
        packet->effect = acquireSurfaceEffect(builder, context, kNoVertexColors);
        applyRasterizerStateOverride(builder, packet->attachments, context, false);
    } else {
        packet->effect = acquireLineEffect(builder, context, lineOptions, kNoVertexColors, context.colorIsUnset());
        applyThinLineWeight(packet->attachments, context);
        applyLineColorAttachments(packet->attachments, context);
        packet->style = selectNodeLineStyleGraph(builder, context, lineOptions);
    }
    fillChangePacket(*packet, context, node);
    return packet;
}
