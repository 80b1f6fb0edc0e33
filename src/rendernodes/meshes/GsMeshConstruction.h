#pragma once

#include "render/Forward.h"
#include "render/meshes/SimpleMesh.h"
#include "render/objects/AutoPtr.h"

#include <cstdint>
#include <memory>

class GsAttributeContext;
class GsLinestrip;
class GsMergedShapes;
class GsPolyline;
class GsRecordedShapes;
class GsRenderBuffer;
class GsTristrip;
class KV_Segment_Set;
struct GsBounds;

// Meshes from the point sets of primitives. Each primitive keeps its meshes, so that it is drawn again with the same
// needs without new buffers. Thread that builds render nodes. Null when there is nothing to draw.

VYR::Objects::AutoPtr<VYR::Devices::IRenderGeom> getPolylineMesh(VYR::Devices::EffectInstance* effect,
                                                                 GsPolyline& polyline);
VYR::Objects::AutoPtr<VYR::Devices::IRenderGeom> getLinestripMesh(VYR::Devices::EffectInstance* effect,
                                                                  GsLinestrip& linestrip);
/// Picks tell its entities apart.
VYR::Objects::AutoPtr<VYR::Devices::IRenderGeom> getMergedMesh(VYR::Devices::EffectInstance* effect,
                                                               GsMergedShapes& merged);
VYR::Objects::AutoPtr<VYR::Devices::IRenderGeom>
buildShellMesh(GsAttributeContext& context, VYR::Devices::EffectInstance* effect, GsTristrip& shell);
/// Makes the mesh that most styles will ask for, so that the thread of the render nodes has less to do. Any thread,
/// before the shell is drawn.
void makeShellMeshAhead(GsTristrip& shell);
VYR::Objects::AutoPtr<VYR::Devices::IRenderGeom>
buildRenderBufferMesh(GsAttributeContext& context, VYR::Devices::EffectInstance* effect, GsRenderBuffer& buffer);

/// A mesh over several point sets, each an item for picks; not kept. The origin is that of the first, the bounds hold
/// them all.
VYR::Objects::AutoPtr<VYR::Devices::IRenderGeom> buildShapeMesh(std::shared_ptr<const GsRecordedShapes> shapes,
                                                                const VYR::Objects::double3& origin,
                                                                const GsBounds& bounds);
/// The same mesh of these, which are smoother.
VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> buildFinerMesh(const VYR::Devices::SimpleMesh& plain,
                                                               std::shared_ptr<const GsRecordedShapes> shapes);

/// What the vertices of a mesh are relative to: points in double precision to the first one.
VYR::Objects::double3 meshOrigin(const KV_Segment_Set& points);
