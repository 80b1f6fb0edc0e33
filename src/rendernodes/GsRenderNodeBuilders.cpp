#include "rendernodes/GsRenderNodeBuilders.h"

#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawables/primitives/GsTristrip.h"
#include "render/effects/Lights.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/CurveNodes.h"
#include "render/scene/GeometryNode.h"
#include "render/scene/SolidNodes.h"
#include "rendernodes/GsAttributeContext.h"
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
#include "scene/state/GsTraitsStack.h"
#include "view/GsView.h"
#include "worlds/GsDrawableRenderNode.h"

using namespace VYR::Graphics;

namespace {

/// Attribute groups (GsTraitsStack::AttributeGroup) by what is drawn.
enum Dependencies : uint32_t {
    kLineDependencies = GsAttributeContext::kLineDependencies,
    kPointDependencies = 0x4A43,
    kFaceDependencies = 0x4B97,
    kSolidDependencies = GsAttributeContext::kFaceDependencies,
    kMaterialDependency = 0x20,
};

uint32_t faceDependencies(GsAttributeContext& context) {
    return kFaceDependencies | (usesAdvancedGoochMaterial(context) ? +kMaterialDependency : 0u);
}

template <typename Node, typename Model>
AutoPtr<Node> newStyledNode(GsAttributeContext& context, Model& model) {
    AutoPtr<Node> node = new Node(&model);
    setNodeStyleId(*node, context);
    return node;
}

void finishNode(GsInstance& instance, GsAttributeContext& context, ARenderNode& node, uint32_t dependencies) {
    node.mFlags |= computeRenderFlags(context, true);
    applyClippingStyleGraph(node, context);
    instance.setRenderNode(&node, dependencies);
}

template <typename Node, typename Model>
void buildPoints(GsInstance& instance, GsView& view, Model& model) {
    GsAttributeContext context(view);
    const AutoPtr<Node> node = new Node(&model);
    configurePointArrayNode(*node, context);
    instance.setRenderNode(node.Get(), kPointDependencies);
}

/// Ellipses: filled, or as a line.
template <typename Node, typename Model>
void buildFillableCurve(GsInstance& instance, GsView& view, Model& model) {
    const GsLinetypeGenerationGuard generation(view, true);
    GsAttributeContext context(view);
    context.setAreas(GsAttributeContext::kWithoutEdges);
    GsNodeBuilderContext& builder = nodeBuilderContext(view);
    const AutoPtr<Node> node = newStyledNode<Node>(context, model);
    applyIntersectionEdgeProperties(*node, context);
    applyOccludedEdgeColor(*node, context);
    if (model.Fillable())
        configurePrimitiveNode(builder, *node, context);
    else
        applyCurveStyleAttributes(builder, *node, context, kLineCurve);
    finishNode(instance, context, *node, kPointDependencies);
}

template <typename Node, typename Model>
void buildSolid(GsInstance& instance, GsView& view, Model& model) {
    GsAttributeContext context(view);
    const AutoPtr<Node> node = newStyledNode<Node>(context, model);
    applyIntersectionEdgeProperties(*node, context);
    applyOccludedEdgeColor(*node, context);
    configurePrimitiveNode(nodeBuilderContext(view), *node, context);
    finishNode(instance, context, *node, kSolidDependencies);
}

/// Circles and arcs.
template <typename Node, typename Model, typename Create>
void buildRoundCurve(GsInstance& instance, GsView& view, Model& model, uint32_t staleMask, uint32_t filledDependencies,
                     Create create) {
    const GsLinetypeGenerationGuard generation(view, true);
    GsAttributeContext context(view);
    context.setAreas(GsAttributeContext::kWithoutEdges);
    GsNodeBuilderContext& builder = nodeBuilderContext(view);
    const auto makePacket = [&](ALineNode<double>* node, ARenderNode* owner, uint32_t mask) {
        return makeCurveChangePacket(builder, context, kLineCurve | kLineUpdate, node, owner, model.Fillable(), mask);
    };
    if (!updateInPlace<Node>(instance, view, staleMask, makePacket))
        instance.setRenderNode(create(builder, context, uint32_t(kLineCurve), model).Get(),
                               model.Fillable() && filledDependencies ? filledDependencies | faceDependencies(context)
                                                                      : +kLineDependencies);
}

template <typename Primitive, typename Create>
void buildLines(GsInstance& instance, GsView& view, Primitive& primitive, uint32_t staleMask, Create create) {
    GsAttributeContext context(view);
    GsNodeBuilderContext& builder = nodeBuilderContext(view);
    const auto makePacket = [&](GeometryNode* node, ARenderNode* owner, uint32_t mask) {
        return makeLineChangePacket(builder, context, kLineUpdate, node, owner, vertexColorsOf(context, primitive),
                                    mask);
    };
    if (!updateInPlace<GeometryNode>(instance, view, staleMask, makePacket))
        instance.setRenderNode(create(builder, context, 0, primitive).Get(), kLineDependencies);
}

} // namespace

GsLinetypeGenerationGuard::GsLinetypeGenerationGuard(GsView& view, bool on)
    : m_view(view), m_saved(view.traits().top().linetypeGeneration.value) {
    // The stamp stays: for everybody else nothing changes.
    view.traits().top().linetypeGeneration.value = on;
}
GsLinetypeGenerationGuard::~GsLinetypeGenerationGuard() { m_view.traits().top().linetypeGeneration.value = m_saved; }

void buildPolylineRenderNode(GsInstance& instance, GsView& view, GsPolyline& polyline, uint32_t staleMask) {
    buildLines(instance, view, polyline, staleMask, createPolylineNode);
}
void buildLinestripRenderNode(GsInstance& instance, GsView& view, GsLinestrip& linestrip, uint32_t staleMask) {
    buildLines(instance, view, linestrip, staleMask, createLinestripNode);
}

void buildTristripRenderNode(GsInstance& instance, GsView& view, GsTristrip& shell, uint32_t staleMask) {
    GsAttributeContext context(view);
    if (shell.tristripFlags & GsTristrip::kWithoutEdges)
        context.setAreas(shell.tristripFlags & GsTristrip::kLetters ? GsAttributeContext::kLetters
                                                                    : GsAttributeContext::kWithoutEdges);
    GsNodeBuilderContext& builder = nodeBuilderContext(view);
    const auto makePacket = [&](GeometryNode* node, ARenderNode* owner, uint32_t mask) {
        return makeTristripChangePacket(builder, context, node, owner, shell, mask);
    };
    if (!updateInPlace<GeometryNode>(instance, view, staleMask, makePacket))
        instance.setRenderNode(createTristripNode(builder, context, shell).Get(), faceDependencies(context));
    instance.dependencyMask =
        (instance.dependencyMask & ~GsEdgeStyleGraphs::kVaryingDependencies) | GsEdgeStyleGraphs::dependencies(context);
}

void buildPointRenderNode(GsInstance& instance, GsView& view, Point<double>& point) {
    buildPoints<PointNode<double>>(instance, view, point);
}
void buildPointArrayRenderNode(GsInstance& instance, GsView& view, PointArray<double>& points) {
    buildPoints<PointArrayNode<double>>(instance, view, points);
}

void buildCircleRenderNode(GsInstance& instance, GsView& view, Circle<double>& circle, uint32_t staleMask) {
    buildRoundCurve<CircleNode<double>>(instance, view, circle, staleMask, kFaceDependencies, createCircleNode);
}
void buildCircularArcRenderNode(GsInstance& instance, GsView& view, CircleArc<double>& arc, uint32_t staleMask) {
    buildRoundCurve<CircleArcNode<double>>(instance, view, arc, staleMask, 0, createCircularArcNode);
}
void buildEllipseRenderNode(GsInstance& instance, GsView& view, Ellipse<double>& ellipse) {
    buildFillableCurve<EllipseNode<double>>(instance, view, ellipse);
}
void buildEllipticalArcRenderNode(GsInstance& instance, GsView& view, EllipseArc<double>& arc) {
    buildFillableCurve<EllipseArcNode<double>>(instance, view, arc);
}

void buildNurbsCurveRenderNode(GsInstance& instance, GsView& view, NurbsCurve<double>& curve) {
    const GsLinetypeGenerationGuard generation(view, true);
    GsAttributeContext context(view);
    const auto node = newStyledNode<NurbsCurveNode<double>>(context, curve);
    applyCurveStyleAttributes(nodeBuilderContext(view), *node, context, kLineCurve);
    finishNode(instance, context, *node, kSolidDependencies);
}
void buildRayRenderNode(GsInstance& instance, GsView& view, Ray<double>& ray) {
    GsAttributeContext context(view);
    const auto node = newStyledNode<RayNode<double>>(context, ray);
    applyCurveStyleAttributes(nodeBuilderContext(view), *node, context, 0);
    finishNode(instance, context, *node, kPointDependencies);
}
void buildXLineRenderNode(GsInstance& instance, GsView& view, XLine<double>& line) {
    GsAttributeContext context(view);
    const AutoPtr<XLineNode<double>> node = new XLineNode<double>(&line);
    applyCurveStyleAttributes(nodeBuilderContext(view), *node, context, kLineCurve);
    finishNode(instance, context, *node, kPointDependencies);
}

void buildTorusRenderNode(GsInstance& instance, GsView& view, Torus<double>& torus) {
    buildSolid<TorusNode<double>>(instance, view, torus);
}
void buildCylinderRenderNode(GsInstance& instance, GsView& view, Cylinder<double>& cylinder) {
    buildSolid<CylinderNode<double>>(instance, view, cylinder);
}
void buildConeRenderNode(GsInstance& instance, GsView& view, Cone<double>& cone) {
    buildSolid<ConeNode<double>>(instance, view, cone);
}
void buildBoxRenderNode(GsInstance& instance, GsView& view, Box<double>& box) {
    buildSolid<BoxNode<double>>(instance, view, box);
}
void buildSphereRenderNode(GsInstance& instance, GsView& view, Sphere<double>& sphere) {
    buildSolid<SphereNode<double>>(instance, view, sphere);
}
