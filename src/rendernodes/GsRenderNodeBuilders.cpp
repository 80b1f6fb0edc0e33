/*
 * Builds the render node of one instance from a drawable's geometry and the view's current traits.
 * A build first puts selection, linetype or trait state in place, then asks a GsAttributeContext
 * for attributes while it configures the node, and at the end gives the instance the node with
 * context.reads(). Circles, arcs, shells and lines first try updateInPlace, which may settle the
 * matter with a change packet; lines may also join or start a pool. Ellipses, solids, points,
 * endless lines and splines get a new node at each build. State changed on the view lasts for the
 * build, so guards have to outlive the context and the node calls.
 */
#include "rendernodes/GsRenderNodeBuilders.h"

#include "common/GsDiagnosticSwitches.h"
#include "drawables/attributes/GsAttributes.h"
#include "drawables/primitives/GsCircle.h"
#include "drawables/primitives/GsCircularArc.h"
#include "drawables/primitives/GsElliptical.h"
#include "drawables/primitives/GsEndlessLine.h"
#include "drawables/primitives/GsLinestripFacetEdges.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "drawables/primitives/GsPoint.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawables/primitives/GsPolypoint.h"
#include "drawables/primitives/GsRenderBuffer.h"
#include "drawables/primitives/GsSolidPrimitive.h"
#include "drawables/primitives/GsSymbol.h"
#include "drawables/primitives/GsTristrip.h"
#include "render/effects/Lights.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/CurveNodes.h"
#include "render/scene/GeometryNode.h"
#include "render/scene/GroupNode.h"
#include "render/scene/SolidNodes.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsGeometryPools.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "rendernodes/GsNodeChangePackets.h"
#include "rendernodes/GsNodeConfiguration.h"
#include "rendernodes/GsPrimitiveNodes.h"
#include "rendernodes/styles/GsClippingStyleGraph.h"
#include "rendernodes/styles/GsLineNodeAttributes.h"
#include "rendernodes/styles/GsNodeStyleId.h"
#include "rendernodes/styles/GsStockEffects.h"
#include "rendernodes/updateInPlace.h"
#include "scene/GsInstance.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"
#include "worlds/GsDrawableRenderNode.h"

using namespace VYR::Graphics;

namespace {

// The node is made around the drawable's own model. Flags, clipping and the handing over to the
// instance are still to come, from finishNode.
template <typename Node, typename Model>
AutoPtr<Node> newStyledNode(GsAttributeContext& context, Model& model) {
    AutoPtr<Node> node = new Node(&model);
    setNodeStyleId(*node, context);
    return node;
}

// Last step for nodes that are configured here by hand. It has to follow the styling, since
// reads() is taken at the end and so covers what the styling and the clipping asked of the
// context.
void finishNode(GsInstance& instance, GsAttributeContext& context, ARenderNode& node) {
    // Added with |= so that flags which the node has from its making or configuring stay.
    node.mFlags |= computeRenderFlags(context, true);
    applyClippingStyleGraph(node, context);
    instance.setRenderNode(&node, context.reads());
}

using Switches = GsDiagnosticSwitches;
/// Line options of what the diagnostics want smoothed.
uint32_t smoothing(Switches::LineKind kind) { return diagnosticSwitches.smoothLines & kind ? +kLineAntialiased : 0u; }

// Single points and point arrays differ only in node and model type. The node has no colours per
// vertex, and neither newStyledNode nor finishNode takes part: configurePointArrayNode does all
// the styling.
template <typename Node, typename Model>
void buildPoints(GsInstance& instance, GsViewState& view, Model& model) {
    GsAttributeContext context(view);
    context.setAreas(GsAttributeContext::kLines);
    const AutoPtr<Node> node = new Node(&model);
    configurePointArrayNode(*node, context, kNoVertexColors);
    instance.setRenderNode(node.Get(), context.reads());
}

/// Ellipses: filled, or as a line.
template <typename Node, typename Model>
void buildFillableCurve(GsInstance& instance, GsViewState& view, const GsGeometry& geometry, Model& model,
                        Switches::LineKind kind) {
    // Held on until the end of the build, whatever the traits say: a curve has no corners at which
    // dashes could start anew.
    const GsLinetypeGenerationGuard generation(view, true);
    GsAttributeContext context(view);
    // Areas are set before anything is asked of the context. A filled ellipse is resolved as an
    // area without edges, an open one as a line.
    context.setAreas(model.Fillable() ? GsAttributeContext::kWithoutEdges : GsAttributeContext::kLines);
    GsNodeBuilderContext& builder = nodeBuilderContext(view);
    const AutoPtr<Node> node = newStyledNode<Node>(context, model);
    applyIntersectionEdgeProperties(*node, context);
    applyOccludedEdgeColor(*node, context);
    if (model.Fillable())
        configurePrimitiveNode(builder, *node, context, geometry);
    else
        applyLineStyleAttributes(builder, *node, context, kLineCurve | smoothing(kind));
    // Also supplies the flags and the clipping that configurePrimitiveNode leaves to its caller.
    finishNode(instance, context, *node);
}

// Shared by all solids. No areas are set on the context, unlike for curves, because
// configureSolidNode also deals with the edges that the style gives.
template <typename Node, typename Model>
void buildSolid(GsInstance& instance, GsViewState& view, const GsGeometry& solid, Model& model) {
    const GsSelectionWordGuard words(view, solid);
    GsAttributeContext context(view);
    const AutoPtr<Node> node = newStyledNode<Node>(context, model);
    configureSolidNode(nodeBuilderContext(view), *node, context, solid);
    node->IsFaceted(context.isFaceted());
    finishNode(instance, context, *node);
}

/// Circles and arcs.
template <typename Node, typename Model, typename Create>
void buildRoundCurve(GsInstance& instance, GsViewState& view, const GsGeometry& geometry, Model& model,
                     uint32_t staleMask, Switches::LineKind kind, Create create) {
    // As with ellipses, dashes run on regardless of the traits, and the guard covers both ways:
    // the packet and the new node.
    const GsLinetypeGenerationGuard generation(view, true);
    GsAttributeContext context(view);
    context.setAreas(model.Fillable() ? GsAttributeContext::kWithoutEdges : GsAttributeContext::kLines);
    GsNodeBuilderContext& builder = nodeBuilderContext(view);
    const uint32_t options = kLineCurve | smoothing(kind);
    // Run by updateInPlace, if at all, and captures by reference, so it must not be kept beyond
    // this call. kLineUpdate is added for packets only; create gets the plain options.
    const auto makePacket = [&](ALineNode<double>* node, ARenderNode* owner, bool isMoved) {
        return makeCurveChangePacket(builder, context, options | kLineUpdate, node, owner, model.Fillable(), isMoved);
    };
    // Pictures may lie otherwise than before.
    const bool isTextured = model.Fillable() && context.ownMaterial() && context.ownMaterial()->firstMapper();
    // The order of the test matters: a textured curve skips the update altogether and gets a new
    // node. For an open curve isTextured is false without a look at the material, so it may be
    // updated.
    if (isTextured || !updateInPlace<Node>(instance, context, staleMask, makePacket)) {
        const auto node = create(builder, context, options, model, geometry);
        instance.setRenderNode(node.Get(), context.reads());
    }
}

// Lines have four outcomes, tried in this order: the existing node gets a packet, the primitive
// joins a pool, a new node starts a pool, or the new node goes to the instance itself. The caller
// has set guards, colours and pens before, as all of these work from the same context.
template <typename Primitive, typename Create>
void buildLines(GsInstance& instance, GsAttributeContext& context, Primitive& primitive, uint32_t staleMask,
                Switches::LineKind kind, Create create) {
    const uint32_t options = smoothing(kind);
    GsViewState& view = context.drawContext();
    context.setAreas(GsAttributeContext::kLines);
    GsNodeBuilderContext& builder = nodeBuilderContext(view);
    // The vertex colours are worked out inside, so only when a packet is really wanted.
    const auto makePacket = [&](GeometryNode* node, ARenderNode* owner, bool isMoved) {
        return makeLineChangePacket(builder, context, options | kLineUpdate, node, owner,
                                    vertexColorsOf(context, primitive), isMoved);
    };
    // On success the instance keeps its node, so neither pools nor setRenderNode are touched.
    if (updateInPlace<GeometryNode>(instance, context, staleMask, makePacket))
        return;
    // Kept for the test below: a primitive that can be pooled but finds no pool to join may still
    // start one with its new node.
    const bool isPooled = canPool(instance, view, primitive);
    if (isPooled && joinPool(instance, view, primitive))
        return;
    const auto node = create(builder, context, options, primitive);
    // startPool is asked only for poolable primitives. Where it declines, the node is handed to
    // the instance as for an unpooled one; where it accepts, setRenderNode isn't called here.
    if (!isPooled || !startPool(instance, context, primitive, node.Get()))
        instance.setRenderNode(node.Get(), context.reads());
}

/// Lines and areas that the host hands over as faces keep their own colours, whatever the style makes of faces. The
/// state ends with the build.
void showPlainly(GsViewState& view, uint32_t drawFlags) {
    // Must run before the shell's context is made, so that the context finds the changed style.
    GsAttributeBundle& bundle = view.traits().bundle();
    const GsVisualStyleProps::MiscData& style = bundle.uncommon().style().value.misc();
    // Comes out as 0 or 1. With kFacesAsEdge and a light switch other than 0 it is 1; with
    // kFacesAsFill alone, or with the light switch at 0, it is 0.
    const uint32_t model = (drawFlags & GsDrawFlagsAttribute::kFacesAsEdge) && bundle.uncommon().lightSwitch.value != 0;
    if (style.prop2Mode == 1 && style.prop0Model == model)
        return;
    // Writable attributes are asked for only past the test above, when at least one of the two
    // values differs.
    GsVisualStyleProps& own = bundle.uncommonAttributesForWrite().style().value;
    own.setProp2Mode(1);
    own.setProp0Model(model);
}

} // namespace

// The old value is saved in the initialiser list, before the body overwrites it.
GsLinetypeGenerationGuard::GsLinetypeGenerationGuard(GsViewState& view, bool on)
    : m_view(view), m_saved(view.traits().top().linetypeGeneration.value) {
    // The stamp stays: for everybody else nothing changes.
    view.traits().top().linetypeGeneration.value = on;
}
// Writes to whatever traits are on top at that moment, so anything pushed within the scope has to
// be popped before it ends. Nested guards unwind in reverse and each restores what it found.
GsLinetypeGenerationGuard::~GsLinetypeGenerationGuard() { m_view.traits().top().linetypeGeneration.value = m_saved; }

// Drawables

void GsPolyline::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) {
    const GsLineBuildGuard guard(view, *this, instance);
    // The flag can turn the generation on but not off: with the flag unset and the traits at true
    // it stays true; with the flag set and the traits at false it is true until the end of the
    // build.
    const GsLinetypeGenerationGuard generation(view, (primitiveFlags & kContinuousLinetype) ||
                                                         view.traits().top().linetypeGeneration.value);
    GsAttributeContext context(view);
    buildLines(instance, context, *this, staleMask, Switches::kPolyline, createPolylineNode);
}

void GsLinestrip::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) {
    const GsLineBuildGuard guard(view, *this, instance);
    const GsLinetypeGenerationGuard generation(view, (primitiveFlags & kContinuousLinetype) ||
                                                         view.traits().top().linetypeGeneration.value);
    GsAttributeContext context(view);
    // Same course as a polyline, but with its own smoothing switch and node maker. A packet also
    // takes its colours from the linestrip overload of vertexColorsOf, where a plot style has the
    // last word.
    buildLines(instance, context, *this, staleMask, Switches::kLinestrip, createLinestripNode);
}

// Points and faces are built anew each time and leave early; only merged lines go through
// buildLines with its updates and pools.
void GsMergedShapes::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) {
    const GsLineBuildGuard guard(view, *this, instance);
    instance.looks = m_looksKey;
    // Neither the colour nor the switch of one entity's layer is that of all. The state ends with the build.
    if (haveManyLooks())
        view.traits().setCurrentLayer({});
    if (kind() != GsShapeKind::kLines) {
        GsAttributeContext context(view);
        // Faces keep the areas that the context starts with.
        if (kind() == GsShapeKind::kPoints)
            context.setAreas(GsAttributeContext::kLines);
        const auto node = kind() == GsShapeKind::kPoints
                              ? createMergedPointsNode(context, *this)
                              : createMergedFacesNode(nodeBuilderContext(view), context, *this);
        instance.setRenderNode(node.Get(), context.reads());
        return;
    }
    // Done before the context for lines is made, so that no common colour or transparency reaches
    // it.
    if (m_areColored) { // each has its own
        GsAttributeBundle::CommonAttributes& common = view.traits().bundle().editCommon();
        common.color.value = GsColorValue::none();
        common.transparency.value.word = GsTransparencyValue::kOpaque;
    }
    const GsLinetypeGenerationGuard generation(view, (primitiveFlags & kContinuousLinetype) ||
                                                         view.traits().top().linetypeGeneration.value);
    GsAttributeContext context(view);
    // Pens have to be there before buildLines, as packet and new node alike are styled from this
    // context.
    context.setPens(m_pens);
    buildLines(instance, context, *this, staleMask, Switches::kPolyline, createMergedLinesNode);
}

// Draws either its own linestrip or another that stands for the edges, but always into the
// instance of this drawable.
void GsLinestripFacetEdges::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) {
    const GsSelectionWordGuard words(view, *this);
    GsAttributeContext context(view);
    applyColors(context);
    // Noted by hand because chooseEdges gets the view and not the context, so the context can't
    // see that the choice hangs on the visual style.
    context.noteRead(GsTraitsStack::kVisualStyle);
    GsLinestrip* chosen = chooseEdges(view);
    // Null in two cases: this linestrip is drawn itself, or nothing is. With nothing chosen the
    // build ends below without a node being set.
    m_drawn = chosen == this ? nullptr : chosen;
    if (!chosen)
        return;
    if (chosen != this)
        instance.set(GsInstance::kSubEntityHighlight, false);
    GsAttributeBundle& bundle = view.traits().bundle();
    bundle.setLessCommon(&GsAttributeBundle::LessCommonAttributes::drawPass, 2);
    bundle.setLessCommon(&GsAttributeBundle::LessCommonAttributes::passSwitch, true);
    // Everything that depends on the geometry, such as pooling and vertex colours, goes by the
    // chosen linestrip, not by this one.
    buildLines(instance, context, *chosen, staleMask, Switches::kLinestrip, createLinestripNode);
}

void GsTristrip::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) {
    const GsSelectionWordGuard words(view, *this);
    // Changes the style in the traits, hence ahead of the context.
    if (drawFlags & (GsDrawFlagsAttribute::kFacesAsEdge | GsDrawFlagsAttribute::kFacesAsFill))
        showPlainly(view, drawFlags);
    GsAttributeContext context(view);
    resolveColors(context);
    // kLetters counts only together with kWithoutEdges. A shell with neither leaves the context's
    // areas as they are, so that edges may be drawn.
    if (tristripFlags & kWithoutEdges)
        context.setAreas(tristripFlags & kLetters ? GsAttributeContext::kLetters : GsAttributeContext::kWithoutEdges);
    GsNodeBuilderContext& builder = nodeBuilderContext(view);
    const auto makePacket = [&](GeometryNode* node, ARenderNode* owner, bool isMoved) {
        return makeTristripChangePacket(builder, context, node, owner, *this, isMoved);
    };
    if (!updateInPlace<GeometryNode>(instance, context, staleMask, makePacket)) {
        const auto node = createTristripNode(builder, context, *this);
        // The node may be null, which is why it is tested here; the call after it then passes the
        // null on to the instance.
        if (node && (tristripFlags & kNamedEdges))
            node->mFlags |= VYR::Graphics::EdgesApart;
        instance.setRenderNode(node.Get(), context.reads());
    }
}

void GsRenderBuffer::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const GsSelectionWordGuard words(view, *this);
    GsAttributeContext context(view);
    resolveColors(context);
    // With nothing to draw there is no node, and the instance isn't touched, unlike with shells.
    if (const auto node =
            createRenderBufferNode(nodeBuilderContext(view), context, smoothing(Switches::kRenderBuffer), *this))
        instance.setRenderNode(node.Get(), context.reads());
}

void GsPoint::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const GsSelectionWordGuard words(view, *this);
    buildPoints<PointNode<double>>(instance, view, *m_point);
}

void GsPolypoint::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const GsSelectionWordGuard words(view, *this);
    // Points that are there for picks light up one by one.
    instance.set(GsInstance::kPassDrawn, (primitiveFlags & kSelectionOnly) != 0);
    buildPoints<PointArrayNode<double>>(instance, view, *m_points);
}

void GsCircle::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) {
    const GsLineBuildGuard guard(view, *this, instance);
    buildRoundCurve<CircleNode<double>>(instance, view, *this, *m_curve, staleMask, Switches::kCircle,
                                        createCircleNode);
}

void GsCircularArc::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) {
    const GsLineBuildGuard guard(view, *this, instance);
    // Arcs share the whole path of circles; only node type, model, smoothing switch and maker
    // differ.
    buildRoundCurve<CircleArcNode<double>>(instance, view, *this, *m_curve, staleMask, Switches::kCircularArc,
                                           createCircularArcNode);
}

void GsElliptical::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const GsSelectionWordGuard words(view, *this);
    buildFillableCurve<EllipseNode<double>>(instance, view, *this, *m_curve, Switches::kEllipse);
}

void GsEllipticalArc::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const GsSelectionWordGuard words(view, *this);
    buildFillableCurve<EllipseArcNode<double>>(instance, view, *this, *m_curve, Switches::kEllipticalArc);
}

void GsXLine::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const GsSelectionWordGuard words(view, *this);
    GsAttributeContext context(view);
    context.setAreas(GsAttributeContext::kLines);
    // Made directly, not with newStyledNode, so no style id is set here.
    const AutoPtr<XLineNode<double>> node = new XLineNode<double>(m_line.Get());
    applyLineStyleAttributes(nodeBuilderContext(view), *node, context, kLineCurve | smoothing(Switches::kXline));
    finishNode(instance, context, *node);
}

void GsRay::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const GsSelectionWordGuard words(view, *this);
    GsAttributeContext context(view);
    context.setAreas(GsAttributeContext::kLines);
    const auto node = newStyledNode<RayNode<double>>(context, *m_line);
    // The one curve node here that is styled without kLineCurve, and no generation guard is held:
    // the traits decide about the dashes.
    applyLineStyleAttributes(nodeBuilderContext(view), *node, context, smoothing(Switches::kRay));
    finishNode(instance, context, *node);
}

void GsTorus::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    buildSolid<TorusNode<double>>(instance, view, *this, *m_shape);
}
void GsCylinder::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    buildSolid<CylinderNode<double>>(instance, view, *this, *m_shape);
}
void GsCone::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    buildSolid<ConeNode<double>>(instance, view, *this, *m_shape);
}
void GsBox::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    buildSolid<BoxNode<double>>(instance, view, *this, *m_shape);
}
void GsSphere::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    buildSolid<SphereNode<double>>(instance, view, *this, *m_shape);
}

void GsSpline::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const GsSelectionWordGuard words(view, *this);
    // Dashes run on along the whole spline, as on the other curves.
    const GsLinetypeGenerationGuard generation(view, true);
    GsAttributeContext context(view);
    context.setAreas(GsAttributeContext::kLines);
    const auto node = newStyledNode<NurbsCurveNode<double>>(context, *m_shape);
    applyLineStyleAttributes(nodeBuilderContext(view), *node, context, kLineCurve | smoothing(Switches::kSpline));
    finishNode(instance, context, *node);
}

// A symbol draws nothing by itself: the nodes of its parts go under one group. No context is made,
// so the reads are 0.
void GsSymbol::buildRenderNode(GsViewState&, GsInstance& instance, uint32_t) {
    const AutoPtr<GroupNode> group = new GroupNode;
    adoptPartNodes(*group);
    instance.setRenderNode(group.Get(), 0);
}
