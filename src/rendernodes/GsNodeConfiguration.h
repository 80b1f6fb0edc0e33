#pragma once

#include "common/GsColorMath.h"
#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

#include <cstdint>

class GsAttributeContext;
struct GsNodeBuilderContext;

// The last steps of every node builder: flags and attachments that tell agents and panes how a render node is coloured,
// filtered and shaded. They work on a new node, or on the attachments of a change packet. Main thread.

/// Bits of a render node's flags that this system sets.
enum GsRenderNodeFlag : uint32_t {
    kNodeHidden = 0x1,
    kNodeUnselectable = 0x2,
    kNodeOwnDrawing = 0x8,
    kNodeNoShadow1 = 0x40000,
    kNodeNoShadow2 = 0x80000,
    kNodeClipped = 0x1000000,
    kNodeTransient = 0x8000000,  ///< of no database object
    kNodeSkipListFlags = 0xC300, ///< nodes with any of them come last in a skip-list world
};

/// Options of lines; they go on to effects and styles as they are.
enum GsLineOption : uint32_t {
    kLineAntialiased = 0x1,
    kLineCurve = 0x40,  ///< a construction line, circle or arc
    kLineUpdate = 0x80, ///< the node exists and a change packet is being filled
};

uint32_t computeRenderFlags(GsAttributeContext& context, bool withPersistence);

/// One of the context's colours. From then on it follows the layer and the view by itself.
void applyColorAttachments(VYR::Objects::AAttachable& target, GsAttributeContext& context,
                           GsRgb (GsAttributeContext::*color)(), float alpha);
/// Of an entity's line, or of an edge.
GsRgb lineColor(GsAttributeContext& context);
void applyLineColorAttachments(VYR::Objects::AAttachable& target, GsAttributeContext& context);
/// Also the face colour, unless it is skipped.
void applyRasterizerStateOverride(GsNodeBuilderContext& builder, VYR::Objects::AAttachable& target,
                                  GsAttributeContext& context, bool skipColors);
void applyIntersectionEdgeProperties(VYR::Objects::AAttachable& target, GsAttributeContext& context);
/// Also what draws the edges behind faces.
void applyOccludedEdgeColor(VYR::Objects::AAttachable& target, GsAttributeContext& context);
/// Nothing for layer 0.
void setLayerIdAttachment(VYR::Objects::AAttachable& target, uint64_t layer);

/// Null: lines are drawn plain.
VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph>
selectNodeLineStyleGraph(GsNodeBuilderContext& builder, GsAttributeContext& context, uint32_t lineOptions);

/// That of the model being drawn, or the default.
VYR::Objects::ALocaleStrategy* localeStrategyOf(GsAttributeContext& context);
/// Vertices lie relative to the origin. The node is made here unless it is a special one.
VYR::Objects::AutoPtr<VYR::Graphics::GeometryNodeDouble>
newGeometryNodeWithMesh(VYR::Devices::IRenderGeom* mesh, const VYR::Objects::Matrix4<double>& matrix,
                        VYR::Devices::EffectInstance* effect, const VYR::Objects::double3& origin,
                        VYR::Objects::ALocaleStrategy* strategy, VYR::Graphics::GeometryNodeDouble* special = nullptr);
