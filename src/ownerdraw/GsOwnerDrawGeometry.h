#pragma once

#include "common/GsBounds.h"
#include "host/OwnerDraw.h"
#include "ownerdraw/GsOwnerDrawClip.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/GeometryNode.h"

#include <cstdint>
#include <memory>
#include <vector>

class GsDrawView;

/// The 2D content of a host in a world: drawing and picking it ask its owner, who may be gone. Made on the main thread,
/// then the draw thread's.
class GsOwnerDrawGeometry final : public VYR::Devices::SimpleMesh {
public:
    inline static const VYR::Objects::UString* const InterfaceID = VYR::Objects::Intern(L"GsOwnerDrawGeometry");

    GsOwnerDrawGeometry(const GsBounds& bounds, GsDrawView& view, const std::shared_ptr<OwnerDraw>& owner);
    ~GsOwnerDrawGeometry() override;
    /// The same content highlighted: as a whole, or those parts.
    VYR::Objects::AutoPtr<GsOwnerDrawGeometry> highlighted(uint8_t style, const std::vector<int32_t>& markers) const;

    void* GetInterface(const VYR::Objects::UString* id) override;
    const VYR::Objects::UString* ClassName() const override { return InterfaceID; }
    void Draw(VYR::Devices::ADrawContext& context) override;
    void DrawAgain(VYR::Devices::ADrawContext& context) override { Draw(context); }
    bool SelectTest(VYR::Devices::ADrawContext& context, VYR::Devices::SelectionContext& selection,
                    VYR::Graphics::TraversalState& state, VYR::Devices::ARegion* region,
                    VYR::Devices::IRegionBuilder* builder, const VYR::Objects::ADevMatrix* world,
                    VYR::Devices::IIntersectionList& hits) override;

    /// The one that holds this geometry, or whose content is highlighted.
    VYR::Graphics::ARenderNode* node = nullptr;
    GsOwnerDrawClip clip;

private:
    GsOwnerDrawGeometry(const GsOwnerDrawGeometry& other);

    const GsBounds m_bounds;
    GsDrawView& m_view; ///< outlives its worlds
    const std::weak_ptr<OwnerDraw> m_owner;
    struct Highlight {
        bool on = false;
        uint8_t style = 0;
        std::vector<uint64_t> markers;
    } m_highlight;
};

/// The render node of such content. What has a fixed size on the screen makes its box wider.
class GsOwnerDrawNode final : public VYR::Graphics::GeometryNode {
    VYR_INTERFACE(GsOwnerDrawNode, VYR::Graphics::GeometryNode, L"GsOwnerDrawNode")
    GsOwnerDrawNode(const GsBounds& bounds, GsDrawView& view, const std::shared_ptr<OwnerDraw>& owner);
    ~GsOwnerDrawNode() override;

    using GeometryNode::WorldBox;
    VYR::Objects::SBox3 WorldBox() override;
    VYR::Objects::SBox3 WorldBox(VYR::Devices::ADrawContext&) override { return WorldBox(); }

private:
    const VYR::Objects::SBox3 m_box;
    GsDrawView& m_view;
    const std::weak_ptr<OwnerDraw> m_owner;
};

VYR::Objects::SBox3 toSBox3(const GsBounds& bounds);
