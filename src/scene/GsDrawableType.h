#pragma once

#include <cstdint>

/// The codes by which a drawable says what it is. The high bits give the family and its levels, the low byte numbers
/// the class within its level; a code with a zero low byte names the whole family.
namespace GsDrawableType {

enum Code : uint32_t {
    VisualStyleWrapper = 0x00000006,

    Attribute = 0x04000000,
    Flags = 0x04000001,
    LineWeight = 0x04000003,
    Material = 0x04000005,
    PopClip = 0x04000007,
    PopTransform = 0x04000008,
    PushClip = 0x04000009,
    SectionableAttribute = 0x0400000D,
    ShadowAttribute = 0x0400000E,
    Thickness = 0x0400000F,
    PartialVisualStyle = 0x04000010,
    LayerAttributes = 0x04000011,
    LinetypeScale = 0x04000012,
    VisualStyleAttribute = 0x04000013,
    XRefAttribute = 0x04000014,
    Transparency = 0x04000015,
    LinePattern = 0x04000016,
    DrawFlagsAttribute = 0x04000017,
    SelectionFlagsAttribute = 0x04000018,
    ColorAttribute = 0x04000019,
    LayerFlagsAttribute = 0x0400001A,
    Linetype = 0x0400001B,
    ViewportAttribute = 0x0400001C,
    PlotAttribute = 0x0400001D,
    PushOverrideGsMarker = 0x04000020,
    PopOverrideGsMarker = 0x04000021,
    ClearOverrideGsMarker = 0x04000022,
    ElaborateLinetypeWithVYR = 0x04000024,
    ViewportScale = 0x04000025,
    LinetypeGeneration = 0x04000026,
    ClosedLoop = 0x04000027,

    ModifyTransform = 0x04100000,
    PushModifyEyeTransform = 0x04100001,
    PushModifyWorldTransform = 0x04100002,
    PushModifyDcTransform = 0x04100003,

    ViewRelatedAttribute = 0x04200000,
    PushPositionTransform = 0x04200001,
    PushScaleTransform = 0x04200002,
    PushOrientationTransform = 0x04200003,
    PushTransform = 0x04200004,

    Container = 0x08000000,
    AttributeContainer = 0x08000001,
    RegenTypesContainer = 0x08000002,
    OptimizedGeomContainer = 0x08000003,
    Tessellation = 0x08000004,
    ViewportDrawContainer = 0x08000005,
    ViewportLayerAttributesContainer = 0x08000006,
    IndexedGeomContainer = 0x08000007,
    ContainerWithBounds = 0x08100000,
    StdContainer = 0x08104000,
    TessellationSet = 0x08200000,
    GeometryModifierSet = 0x08200001,

    Node = 0x10000000,
    ViewportNode = 0x10000005,
    AttributeNode = 0x10100000,
    LayerNode = 0x10100001,
    LinetypeNode = 0x10100002,
    RenderEnvironmentNode = 0x10100003,
    RenderSettingsNode = 0x10100004,
    VisualStyleNode = 0x10100005,
    SceneStyleNode = 0x10100006,
    MaterialNode = 0x10104000,
    NullMaterialNode = 0x10104001,
    StdNode = 0x10200000,
    LightNode = 0x10200002,
    BackgroundNode = 0x10200003,
    StdGenericNode = 0x10204000,
    StdHighlightNode = 0x10204001,

    InstanceProducer = 0x20000000,
    Light = 0x20100000,
    DistantLight = 0x20100002,
    PointLight = 0x20100003,
    SpotLight = 0x20100004,

    Geometry = 0x20200000,
    OwnerDraw = 0x20200001,
    Point = 0x20200002,
    Polypoint = 0x20200003,
    RasterImage = 0x20200004,
    ImageDrawable = 0x20200005,
    GdiDrawable = 0x20200006,
    Circle = 0x20200007,
    CircularArc = 0x20200008,
    EllipticalArc = 0x20200009,
    Tristrip = 0x2020000A,
    TextDrawable = 0x2020000B, // with or without bounds
    RenderBuffer = 0x2020000C,
    Torus = 0x2020000D,
    Cylinder = 0x2020000E,
    Cone = 0x2020000F,
    Box = 0x20200010,
    Sphere = 0x20200011,
    Spline = 0x20200012,
    OwnerDraw2d = 0x20200013,
    Fill = 0x20200014,
    Elliptical = 0x20200015,
    Symbol = 0x20200016,
    PointCloud = 0x20200017,
    MergedShapes = 0x20200018,

    AbstractLine = 0x20204000,
    Ray = 0x20204001,
    XLine = 0x20204002,
    Linestrip = 0x20208000,
    LinestripFacetEdges = 0x20208001,
    CompressedLinestrip = 0x20208002,
    Polyline = 0x20210000,
    PolylineWithMarkers = 0x20210001,

    LODInstanceProducer = 0x20400000,

    RegenProxy = 0x40000000,
};

/// Whether a drawable of this type belongs to the family.
constexpr bool isKindOf(uint32_t type, uint32_t family) noexcept { return (type & family) == family; }

/// Whether a search for the code finds a drawable of this type: a code with a low byte stands for that class alone, one
/// without for its family.
constexpr bool matches(uint32_t type, uint32_t code) noexcept {
    return (code & 0xFF) != 0 ? type == code : isKindOf(type, code);
}

} // namespace GsDrawableType
