/*
 * Keeps a single point in double precision as the model object that render nodes draw; moving the
 * point changes the position in that object and then resets the instances.
 */
#pragma once

#include "host/ZxGePoint3d.h"
#include "render/geometry/AModel.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsGeometry.h"

/// One point. Main thread.
class GsPoint final : public GsGeometry {
public:
    GsPoint(const ZxGePoint3d& point, uint32_t drawFlags);

    uint32_t drawableType() const noexcept override { return GsDrawableType::Point; }
    std::string className() const override { return "GsPoint"; }
    void accept(GsVisitor& visitor) override;
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    // Any matrix will do, because a point has no shape that uneven scaling or shearing could
    // spoil.
    bool canTransformBy(const KV_Matrix&) const override { return true; }
    void computeBounds(GsBounds& bounds) const override;
    void transformBy(const KV_Matrix& matrix) override;

    /// What render nodes draw.
    VYR::Objects::Point<double>& point() const noexcept { return *m_point; }

private:
    VYR::Objects::AutoPtr<VYR::Objects::Point<double>> m_point;
};
