#pragma once

#include "render/scene/ARegion.h"

// The regions of rectangle and polygon picks. Beyond the base regions they say where a triangle or an edge meets them.
// Made for one pick; draw thread.

class GsRectangleRegion : public VYR::Devices::RectangleRegion {
public:
    void Initialize(VYR::Devices::ADrawContext& context) override;
    bool TestTriangleIntersect(const VYR::Devices::float4& a, const VYR::Devices::float4& b,
                               const VYR::Devices::float4& c, VYR::Devices::SelectionContext& selection,
                               VYR::Graphics::TraversalState& state, float& unused,
                               VYR::Devices::float2& coordinates) override;
    bool TestEdgeIntersect(const VYR::Devices::float4& a, const VYR::Devices::float4& b,
                           VYR::Devices::SelectionContext& selection, VYR::Graphics::TraversalState& state,
                           float& unused, float& parameter) override;

    bool prepared = false; ///< cleared for each new pick
};

class GsPolygonRegion : public VYR::Devices::PolygonRegion {
public:
    void Initialize(VYR::Devices::ADrawContext& context) override;
    bool TestTriangleIntersect(const VYR::Devices::float4& a, const VYR::Devices::float4& b,
                               const VYR::Devices::float4& c, VYR::Devices::SelectionContext& selection,
                               VYR::Graphics::TraversalState& state, float& unused,
                               VYR::Devices::float2& coordinates) override;
    bool TestEdgeIntersect(const VYR::Devices::float4& a, const VYR::Devices::float4& b,
                           VYR::Devices::SelectionContext& selection, VYR::Graphics::TraversalState& state,
                           float& unused, float& parameter) override;
    using PolygonRegion::GetIntersectionPoint;
    VYR::Devices::float3 GetIntersectionPoint(VYR::Devices::IRenderGeom* geometry) override;

    bool prepared = false; ///< cleared for each new pick
};

/// The first vertex that a mesh draws; (-1, -1, -1) for anything else.
VYR::Devices::float3 meshIntersectionPoint(VYR::Devices::IRenderGeom* geometry);
