#pragma once

#include "rendernodes/GsRoundRenderNode.h"
#include "rendernodes/meshes/GsRecordedShapes.h"

/// Given to the mesh of merged shapes with circles and arcs among them: each that is seen large gets as many corners as
/// it would have by itself.
class GsFinerCurves final : public GsFinerMeshes {
public:
    static void attach(VYR::Devices::SimpleMesh& mesh, std::shared_ptr<const GsRecordedShapes> shapes);

private:
    explicit GsFinerCurves(std::shared_ptr<const GsRecordedShapes> shapes);
    VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> meshFor(VYR::Devices::SimpleMesh& mesh,
                                                            VYR::Devices::SimpleMesh* last,
                                                            const VYR::Devices::ADrawContext& context,
                                                            const VYR::Graphics::TraversalState& state) override;

    const std::shared_ptr<const GsRecordedShapes> m_shapes;
    double m_largest = 0; ///< of its curves
};
