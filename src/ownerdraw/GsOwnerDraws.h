#pragma once

#include "common/GsBounds.h"
#include "host/OwnerDraw.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGiHostOwnerDraw.h"
#include "scene/GsGeometry.h"

#include <memory>

/// Host content that draws itself in 3D, kept for the host's paths and extents; nothing draws it from here. Main
/// thread.
class GsOwnerDraw final : public GsGeometry {
public:
    /// Equal corners stand for no extents. Takes the content over.
    GsOwnerDraw(const ZxGePoint3d& corner1, const ZxGePoint3d& corner2, std::unique_ptr<ZxGiHostOwnerDraw> content,
                uint32_t drawFlags);
    ~GsOwnerDraw() override;

    uint32_t drawableType() const noexcept override { return GsDrawableType::OwnerDraw; }
    std::string className() const override { return "GsOwnerDraw"; }
    void accept(GsVisitor& visitor) override;
    void computeBounds(GsBounds& bounds) const override { bounds = m_bounds; }

private:
    const std::unique_ptr<ZxGiHostOwnerDraw> m_content;
    GsBounds m_bounds;
};

/// Host content that draws itself in 2D whenever its view is drawn. The render nodes know it only as long as somebody
/// holds it. Main thread.
class Gs2dOwnerDraw final : public GsGeometry {
public:
    Gs2dOwnerDraw(const ZxGePoint3d& corner1, const ZxGePoint3d& corner2, std::shared_ptr<OwnerDraw> content,
                  uint32_t drawFlags);
    ~Gs2dOwnerDraw() override;

    uint32_t drawableType() const noexcept override { return GsDrawableType::OwnerDraw2d; }
    std::string className() const override { return "Gs2dOwnerDraw"; }
    /// The owner tells markers of its own, also to picks.
    bool hasSingleMarker() const override { return false; }
    void accept(GsVisitor& visitor) override;
    /// Body: rendernodes/GsOwnerDrawNodes.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    /// Each marker names a part of the content, whatever it is.
    bool segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const override;
    /// The corners as the host gave them.
    void computeBounds(GsBounds& bounds) const override { bounds = m_bounds; }

private:
    const GsBounds m_bounds;
    const std::shared_ptr<OwnerDraw> m_content;
};
