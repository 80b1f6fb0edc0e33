#pragma once

#include "host/ZxGiPointCloud.h"
#include "scene/GsGeometry.h"

/// A point cloud of the host: kept with what else the entity drew, and never read. The host shows its points itself.
/// Main thread.
class GsPointCloud final : public GsGeometry {
public:
    GsPointCloud(const ZxGiPointCloud& cloud, uint32_t drawFlags) : GsGeometry(drawFlags), m_cloud(cloud) {}

    uint32_t drawableType() const noexcept override { return GsDrawableType::PointCloud; }
    std::string className() const override { return "GsPointCloud"; }
    void buildRenderNode(GsViewState&, GsInstance&, uint32_t) override {}
    int64_t gsMarker(int32_t) const override { return 0; }
    bool hasSingleMarker() const override { return false; }
    GsPtr<GsDrawable> cloneForSubHighlight(const GsMarkerList&) override { return this; }

private:
    const ZxGiPointCloud m_cloud;
};
