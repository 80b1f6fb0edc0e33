#pragma once

class GsContainer;
class GsDrawable;
class GsNode;

/// The kinds of drawables that a visitor tells apart, in the order of its operations: name, how the drawable is handed
/// over, and the more general operation that takes over where a visitor doesn't care for the kind. Attribute drawables,
/// primitives and producers without an operation of their own call visitAttribute, visitGeometry and visitDrawable.
// clang-format off
#define GS_VISITOR_OPERATIONS(X) \
    X(GdiDrawable, GsDrawable, Geometry) \
    X(OwnerDraw, GsDrawable, Geometry) \
    X(StdHighlightNode, GsNode, StdGenericNode) \
    X(RenderBuffer, GsDrawable, Default) \
    X(Tristrip, GsDrawable, Geometry) \
    X(ImageDrawable, GsDrawable, Geometry) \
    X(RasterImage, GsDrawable, Geometry) \
    X(Polypoint, GsDrawable, Geometry) \
    X(Polyline, GsDrawable, Geometry) \
    X(Point, GsDrawable, Geometry) \
    X(LinestripFacetEdges, GsDrawable, Linestrip) \
    X(Linestrip, GsDrawable, Geometry) \
    X(XLine, GsDrawable, AbstractLine) \
    X(Ray, GsDrawable, AbstractLine) \
    X(AbstractLine, GsDrawable, Geometry) \
    X(Geometry, GsDrawable, Drawable) \
    X(VisualStyleNode, GsNode, Node) \
    X(ViewportNode, GsNode, Node) \
    X(StdGenericNode, GsNode, StdNode) \
    X(StdNode, GsNode, Node) \
    X(RenderSettingsNode, GsNode, Node) \
    X(RenderEnvironmentNode, GsNode, Node) \
    X(MaterialNode, GsNode, Node) \
    X(LinetypeNode, GsNode, Node) \
    X(LightNode, GsNode, StdNode) \
    X(LayerNode, GsNode, Node) \
    X(BackgroundNode, GsNode, Node) \
    X(Node, GsNode, Drawable) \
    X(ViewportLayerAttributesContainer, GsContainer, Container) \
    X(ViewportDrawContainer, GsContainer, Container) \
    X(GeometryModifierSet, GsContainer, TessellationSet) \
    X(TessellationSet, GsContainer, Container) \
    X(Tessellation, GsContainer, Container) \
    X(IndexedGeomContainer, GsContainer, Container) \
    X(OptimizedGeomContainer, GsContainer, Container) \
    X(RegenTypesContainer, GsContainer, Container) \
    X(StdContainer, GsContainer, ContainerWithBounds) \
    X(ContainerWithBounds, GsContainer, Container) \
    X(AttributeContainer, GsContainer, Container) \
    X(Container, GsContainer, Drawable) \
    X(LinePattern, GsDrawable, Attribute) \
    X(Transparency, GsDrawable, Attribute) \
    X(VisualStyleAttribute, GsDrawable, Attribute) \
    X(PartialVisualStyle, GsDrawable, Attribute) \
    X(Thickness, GsDrawable, Attribute) \
    X(ShadowAttribute, GsDrawable, Attribute) \
    X(SectionableAttribute, GsDrawable, Attribute) \
    X(PushTransform, GsDrawable, Transform) \
    X(PushClip, GsDrawable, Attribute) \
    X(PopTransform, GsDrawable, Attribute) \
    X(PopClip, GsDrawable, Attribute) \
    X(Material, GsDrawable, Attribute) \
    X(LinetypeScale, GsDrawable, Attribute) \
    X(LineWeight, GsDrawable, Attribute) \
    X(SpotLight, GsDrawable, Light) \
    X(PointLight, GsDrawable, Light) \
    X(DistantLight, GsDrawable, Light) \
    X(Light, GsDrawable, Drawable) \
    X(LayerAttributes, GsDrawable, Attribute) \
    X(Flags, GsDrawable, Attribute) \
    X(ColorAttribute, GsDrawable, Attribute) \
    X(Attribute, GsDrawable, Drawable) \
    X(Drawable, GsDrawable, Default)
// clang-format on

/// Double dispatch over the drawable tree: every drawable's accept calls the operation of its own class. Here all of
/// them end in visitDefault, which does nothing. Main thread.
class GsVisitor {
public:
    virtual ~GsVisitor() = default;

#define GS_DECLARE(Name, Type, General) virtual void visit##Name(Type& drawable);
    GS_VISITOR_OPERATIONS(GS_DECLARE)
#undef GS_DECLARE
    virtual void visitDefault(GsDrawable&) {}
};

/// Base of the concrete visitors: each operation calls its more general one, so that a visitor overrides only the
/// levels that it cares about.
class GsVisitorVisitBase : public GsVisitor {
public:
#define GS_DECLARE(Name, Type, General) void visit##Name(Type& drawable) override;
    GS_VISITOR_OPERATIONS(GS_DECLARE)
#undef GS_DECLARE
    virtual void visitTransform(GsDrawable& drawable) { visitAttribute(drawable); }
};
