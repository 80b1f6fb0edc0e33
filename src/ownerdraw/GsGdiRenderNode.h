#pragma once

#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"
#include "older/KV_Shared_Image.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/GeometryNode.h"

class GsDrawView;

/// A picture of what a host's GDI content has painted, and where it lies. The picture always stands upright on the
/// screen, with its lower left corner at that of the content, and is as large as the content is there.
struct GsGdiPicture {
    KV_Shared_Image image;
    ZxGePoint3d anchor;
    ZxGeVector3d u, v; ///< lower and left edge
    /// Plots are drawn turned by a quarter: the picture is turned as well, and the anchor is its lower right corner.
    bool isTurned = false;
};

/// Draws the picture into the frame; picks never hit it. Made on the main thread, then the draw thread's.
class GsGdiGeometry final : public VYR::Devices::SimpleMesh {
public:
    inline static const VYR::Objects::UString* const InterfaceID = VYR::Objects::Intern(L"GsGdiGeometry");

    GsGdiGeometry(GsGdiPicture picture, GsDrawView& view);
    ~GsGdiGeometry() override;
    const GsGdiPicture& picture() const { return m_picture; }

    void* GetInterface(const VYR::Objects::UString* id) override;
    const VYR::Objects::UString* ClassName() const override { return InterfaceID; }
    void Draw(VYR::Devices::ADrawContext& context) override;
    void DrawAgain(VYR::Devices::ADrawContext& context) override { Draw(context); }
    bool SelectTest(VYR::Devices::ADrawContext&, VYR::Devices::SelectionContext&, VYR::Graphics::TraversalState&,
                    VYR::Devices::ARegion*, VYR::Devices::IRegionBuilder*, const VYR::Objects::ADevMatrix*,
                    VYR::Devices::IIntersectionList&) override {
        return false;
    }

private:
    const GsGdiPicture m_picture;
    GsDrawView& m_view; ///< outlives its worlds
};

class GsGdiRenderNode final : public VYR::Graphics::GeometryNode {
    VYR_INTERFACE(GsGdiRenderNode, VYR::Graphics::GeometryNode, L"GsGdiRenderNode")
    explicit GsGdiRenderNode(const VYR::Objects::SBox3& box);
    ~GsGdiRenderNode() override;

    using GeometryNode::WorldBox;
    VYR::Objects::SBox3 WorldBox() override { return m_box; }

private:
    const VYR::Objects::SBox3 m_box;
};
