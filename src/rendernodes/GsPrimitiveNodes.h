#pragma once

#include "common/GsPtr.h"
#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

#include <cstdint>

enum class GsShapeKind;
class GsAttributeContext;
class GsCurveNodeChangePacket;
class GsLineNodeChangePacket;
class GsGeometry;
class GsLinestrip;
class GsMergedShapes;
class GsNodeChangePacket;
class GsPolyline;
class GsRenderBuffer;
class GsTristrip;
class GsTristripNodeChangePacket;
class KV_Segment_Set;
struct GsNodeBuilderContext;
namespace VYR::Graphics {
template <class T>
class CircleNode;
template <class T>
class CircleArcNode;
template <class T>
class ImageNode2;
} // namespace VYR::Graphics

// Render nodes of lines, shells and curves, and the change packets that bring existing ones up to date. Main thread, on
// nodes that aren't in a world yet. The options of lines are GsLineOption.

/// What all packets take over, whatever they are for.
void fillChangePacket(GsNodeChangePacket& packet, GsAttributeContext& context, const VYR::Graphics::ARenderNode* node);

/// Whether a point set has colours of its own (GsVertexColors).
uint32_t vertexAlphaKind(const KV_Segment_Set& points);
uint32_t vertexAlphaKind(const GsRenderBuffer& buffer);
/// The same for what is drawn of it; a plot style has the last word on linestrips.
uint32_t vertexColorsOf(GsAttributeContext& context, const GsPolyline& polyline);
uint32_t vertexColorsOf(GsAttributeContext& context, const GsLinestrip& linestrip);
uint32_t vertexColorsOf(GsAttributeContext& context, const GsMergedShapes& merged);

VYR::Objects::AutoPtr<VYR::Graphics::GeometryNodeDouble> createPolylineNode(GsNodeBuilderContext& builder,
                                                                            GsAttributeContext& context,
                                                                            uint32_t lineOptions, GsPolyline& polyline);
VYR::Objects::AutoPtr<VYR::Graphics::GeometryNodeDouble> createLinestripNode(GsNodeBuilderContext& builder,
                                                                             GsAttributeContext& context,
                                                                             uint32_t lineOptions,
                                                                             GsLinestrip& linestrip);
VYR::Objects::AutoPtr<VYR::Graphics::GeometryNodeDouble> createMergedLinesNode(GsNodeBuilderContext& builder,
                                                                               GsAttributeContext& context,
                                                                               uint32_t lineOptions,
                                                                               GsMergedShapes& lines);
/// Null where areas or bodies can't share a mesh: each has edges or a material of its own, or is seen through.
VYR::Objects::AutoPtr<VYR::Devices::EffectInstance> acquireSharedFaceEffect(GsNodeBuilderContext& builder,
                                                                            GsAttributeContext& context,
                                                                            GsShapeKind kind, uint32_t vertexColors);
VYR::Objects::AutoPtr<VYR::Graphics::GeometryNodeDouble>
createMergedFacesNode(GsNodeBuilderContext& builder, GsAttributeContext& context, GsMergedShapes& faces);
VYR::Objects::AutoPtr<VYR::Graphics::GeometryNodeDouble> createMergedPointsNode(GsAttributeContext& context,
                                                                                GsMergedShapes& points);
GsPtr<GsLineNodeChangePacket> makeLineChangePacket(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                   uint32_t lineOptions, VYR::Graphics::GeometryNode* node,
                                                   VYR::Graphics::ARenderNode* owner, uint32_t vertexColors,
                                                   bool isMoved);

VYR::Objects::AutoPtr<VYR::Graphics::GeometryNodeDouble>
createTristripNode(GsNodeBuilderContext& builder, GsAttributeContext& context, GsTristrip& shell);
GsPtr<GsTristripNodeChangePacket> makeTristripChangePacket(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                           VYR::Graphics::GeometryNode* node,
                                                           VYR::Graphics::ARenderNode* owner, GsTristrip& shell,
                                                           bool isMoved);

/// Null when there is nothing to draw.
VYR::Objects::AutoPtr<VYR::Graphics::GeometryNodeDouble> createRenderBufferNode(GsNodeBuilderContext& builder,
                                                                                GsAttributeContext& context,
                                                                                uint32_t lineOptions,
                                                                                GsRenderBuffer& buffer);

/// Points, also single ones.
void configurePointArrayNode(VYR::Graphics::ARenderNode& node, GsAttributeContext& context, uint32_t vertexColors);
/// Faces: filled curves and solids. Flags and clipping are left to the caller.
void configurePrimitiveNode(GsNodeBuilderContext& builder, VYR::Graphics::APrimitiveNode& node,
                            GsAttributeContext& context, const GsGeometry& geometry);

/// Solids, with the edges that the style gives them.
void configureSolidNode(GsNodeBuilderContext& builder, VYR::Graphics::APrimitiveNode& node, GsAttributeContext& context,
                        const GsGeometry& solid);

VYR::Objects::AutoPtr<VYR::Graphics::CircleNode<double>>
createCircleNode(GsNodeBuilderContext& builder, GsAttributeContext& context, uint32_t lineOptions,
                 VYR::Objects::Circle<double>& model, const GsGeometry& geometry);
VYR::Objects::AutoPtr<VYR::Graphics::CircleArcNode<double>>
createCircularArcNode(GsNodeBuilderContext& builder, GsAttributeContext& context, uint32_t lineOptions,
                      VYR::Objects::CircleArc<double>& model, const GsGeometry& geometry);
GsPtr<GsCurveNodeChangePacket> makeCurveChangePacket(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                     uint32_t lineOptions, VYR::Graphics::ALineNode<double>* node,
                                                     VYR::Graphics::ARenderNode* owner, bool filled, bool isMoved);

/// A picture on a plane.
VYR::Objects::AutoPtr<VYR::Graphics::ImageNode2<double>> createImageNode(GsAttributeContext& context,
                                                                         VYR::Objects::Image<double>& image);
