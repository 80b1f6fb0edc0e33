#pragma once

#include "host/ZxGePoint3d.h"
#include "render/device/Image.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsGeometry.h"

struct ZxGiImageBGRA32;

/// A picture on a plane, with a copy of its pixels. Main thread.
class GsImageDrawable final : public GsGeometry {
public:
    /// How the picture is read between its pixels.
    enum Filter : uint32_t { kSmooth = 0, kSharp = 1 };

    /// The position is that of the lower left corner; u and v are the lower and the left edge.
    GsImageDrawable(const ZxGiImageBGRA32& image, const ZxGePoint3d& position, const ZxGeVector3d& u,
                    const ZxGeVector3d& v, uint32_t transparencyMode, uint32_t filter, uint32_t drawFlags);

    uint32_t drawableType() const noexcept override { return GsDrawableType::ImageDrawable; }
    std::string className() const override { return "GsImageDrawable"; }
    void accept(GsVisitor& visitor) override;
    /// Body: rendernodes/GsImageNodes.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    void computeBounds(GsBounds& bounds) const override;

    VYR::Objects::Image<double>& image() const { return *m_image; }

private:
    VYR::Objects::AutoPtr<VYR::Objects::Image<double>> m_image;
};
