#pragma once

#include "fills/GsFillData.h"
#include "render/scene/GeometryNode.h"

#include <vector>

/// A filled area in a world. It makes its items only when it is first seen: a hatch has its dashes, and its whole area
/// for when it is small on the screen and they would run into each other. Made on the main thread, drawn on the draw
/// thread.
class GsHatchRenderNode final : public VYR::Graphics::GeometryNodeDouble {
    VYR_INTERFACE(GsHatchRenderNode, VYR::Graphics::GeometryNodeDouble, L"GsHatchRenderNode")
    explicit GsHatchRenderNode(GsPtr<GsFillData> fill);
    ~GsHatchRenderNode() override;

    const GsFillData& fill() const noexcept { return *m_fill; }

    using GeometryNodeDouble::WorldBox;
    VYR::Objects::SBox3 WorldBox() override;
    bool HasLODs() const override { return !m_fill->isSingleMesh(); }
    void RealizeNode(VYR::Devices::ADrawContext& context, VYR::Graphics::TraversalState& state,
                     VYR::Graphics::IteratorPtr& children) override;

private:
    enum Form { kNear, kFar, kForms };
    /// The second item is the outline of an area, or the dots of a hatch.
    struct Items {
        bool areMade = false;
        VYR::Objects::AutoPtr<VYR::Devices::RenderItem> first, second;
    };
    /// Seen from near a round area ends finely, but only where it shows and around there: a plane of copper has
    /// thousands of holes.
    struct CloseUp {
        VYR::Objects::SBox3 part;
        double deviation;
        Items items;
    };
    Form formFor(const VYR::Devices::ADrawContext& context, int level) const;
    const Items& itemsFor(VYR::Devices::ADrawContext& context, VYR::Graphics::TraversalState& state);
    const Items& closeUpOf(const VYR::Objects::SBox3& shown, const VYR::Objects::SBox3& part, double deviation,
                           VYR::Devices::AVirtualDevice* device);
    void make(Form form, VYR::Devices::AVirtualDevice* device);
    bool isOpaque() const;

    const GsPtr<GsFillData> m_fill;
    Items m_items[kForms];
    std::vector<CloseUp> m_closeUps; ///< the last one shown comes first
};
