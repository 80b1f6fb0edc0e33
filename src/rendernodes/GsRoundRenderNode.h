#pragma once

#include "render/scene/GeometryNode.h"

/// Given to a mesh with round parts: answers others of it in which they have more corners. Made with the mesh, asked on
/// the draw thread.
class GsFinerMeshes : public VYR::Objects::ARefCounted {
public:
    static void attach(VYR::Devices::SimpleMesh& mesh, GsFinerMeshes& finer);
    static GsFinerMeshes* of(const VYR::Devices::SimpleMesh& mesh);

    /// The one that seems round in the view, which may be the mesh itself, or the one that the node has shown last.
    virtual VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> meshFor(VYR::Devices::SimpleMesh& mesh,
                                                                    VYR::Devices::SimpleMesh* last,
                                                                    const VYR::Devices::ADrawContext& context,
                                                                    const VYR::Graphics::TraversalState& state) = 0;
};

/// A mesh whose round parts stay round however near the view comes. Made on the main thread, drawn on the draw thread.
class GsRoundRenderNode final : public VYR::Graphics::GeometryNodeDouble {
    VYR_INTERFACE(GsRoundRenderNode, VYR::Graphics::GeometryNodeDouble, L"GsRoundRenderNode")
    void RealizeNode(VYR::Devices::ADrawContext& context, VYR::Graphics::TraversalState& state,
                     VYR::Graphics::IteratorPtr& children) override;

private:
    VYR::Objects::AutoPtr<VYR::Devices::RenderItem> m_shown;
};
