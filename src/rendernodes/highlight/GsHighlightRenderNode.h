#pragma once

#include "render/device/IRenderEffect.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/StyleGraph.h"
#include "render/scene/GeometryNode.h"
#include "rendernodes/GsNodeItems.h"

#include <array>
#include <cstdint>
#include <vector>

/// Shows another render node a second time, as a whole or some of its primitives, in up to three passes on top of each
/// other. It stands where the source stands and makes its items from the source's. Made on the main thread, then the
/// draw thread's.
class GsHighlightRenderNode final : public VYR::Graphics::GeometryNodeDouble {
public:
    inline static const VYR::Objects::UString* const InterfaceID = VYR::Objects::Intern(L"GsHighlightRenderNode");
    void* GetInterface(const VYR::Objects::UString* id) override {
        return id == InterfaceID ? this : GeometryNodeDouble::GetInterface(id);
    }
    const VYR::Objects::UString* ClassName() const override { return InterfaceID; }

    struct Pass {
        VYR::Objects::AutoPtr<VYR::Devices::EffectInstance> effect;
        /// Gets the plain lines. Without one the source's items are taken as they are drawn.
        VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> style;
        /// Of styled lines: pixels, and so many times the width of the source itself.
        float width = 0, ownWidth = 0;
        /// Without an effect: how much there is of the source's own colour; the rest is the background's.
        float ownColor = 1;
    };

    /// Without any primitives: all of them. Areas, which no line style changes, get one effect instead of the passes if
    /// there is one for them. The style is that of the view's highlights, for what draws its own.
    GsHighlightRenderNode(VYR::Graphics::ARenderNode* source, std::vector<Pass> passes,
                          VYR::Objects::AutoPtr<VYR::Devices::EffectInstance> areas, std::vector<int32_t> primitives,
                          uint8_t style, uint32_t hidingFlags, uint32_t looksBelow = 0);
    ~GsHighlightRenderNode() override;

    using GeometryNodeDouble::WorldBox;
    using GeometryNodeDouble::WorldMatrix;
    VYR::Objects::SBox3 WorldBox() override { return reach(m_source->WorldBox()); }
    VYR::Objects::SBox3 WorldBox(VYR::Devices::ADrawContext& context) override {
        return reach(m_source->WorldBox(context));
    }
    int RealizeWorldBox(VYR::Devices::ADrawContext& context, VYR::Graphics::TraversalState& state) override {
        return m_source->RealizeWorldBox(context, state);
    }
    bool HasWorldBox() const override { return m_source->HasWorldBox(); }
    VYR::Objects::SharedMatrix* WorldMatrix() const override { return m_source->WorldMatrix(); }
    bool WorldMatrix(VYR::Objects::Matrix4<double>& out) const override { return m_source->WorldMatrix(out); }
    bool WorldMatrixWithoutOrigin(VYR::Objects::Matrix4<double>& out) const override {
        return m_source->WorldMatrixWithoutOrigin(out);
    }
    VYR::Objects::double3 GeometryOrigin() const override { return m_source->GeometryOrigin(); }
    VYR::Objects::XPlaneSet<double>* ClippingPlanes() const override { return m_source->ClippingPlanes(); }
    int LODMapSchema() const override { return m_source->LODMapSchema(); }
    bool HasLODs() const override { return m_source->HasLODs(); }
    uint32_t VertexCountOfLOD(int level) const override { return m_source->VertexCountOfLOD(level); }
    void RealizeNode(VYR::Devices::ADrawContext& context, VYR::Graphics::TraversalState& state,
                     VYR::Graphics::IteratorPtr& children) override;

private:
    using Items = GsNodeItems;

    /// What has no box, like an endless line, may show anywhere: the halos of a frame are laid where the boxes are.
    static VYR::Objects::SBox3 reach(const VYR::Objects::SBox3& box) {
        return box.IsEmpty() ? VYR::Objects::SBox3::Whole() : box;
    }
    /// What the items were made from.
    struct Shown {
        /// Curves and endless lines are made anew when the view has changed much.
        VYR::Objects::AutoPtr<VYR::Devices::IRenderGeom> geometry;
        int level = 0;                ///< of detail
        uint32_t color = 0;           ///< of the source, when a pass wants it
        std::vector<uint64_t> stamps; ///< of the styles: some hold for one view only
        bool operator==(const Shown& other) const {
            return geometry.Get() == other.geometry.Get() && level == other.level && color == other.color &&
                   stamps == other.stamps;
        }
    };
    Shown shownNow(const VYR::Devices::ADrawContext& context, VYR::Graphics::TraversalState& state) const;
    uint32_t ownColor(const VYR::Devices::ADrawContext& context, float share) const;
    Items plainItems(VYR::Devices::ADrawContext& context, VYR::Graphics::TraversalState& state) const;

    const VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode> m_source;
    const std::vector<Pass> m_passes;
    VYR::Graphics::PenWidth m_widest; ///< their pens are made only when they are drawn
    const VYR::Objects::AutoPtr<VYR::Devices::EffectInstance> m_areas;
    const std::vector<int32_t> m_primitives; ///< ascending
    const uint8_t m_style;
    Shown m_shown;
    const uint32_t m_hidingFlags; ///< of the source: with any of them the highlight doesn't show either
};

/// The part of a mesh with just these primitives (ascending); shares the vertices. Null when there are none.
VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh>
cutMesh(VYR::Devices::AVirtualDevice& device, VYR::Devices::SimpleMesh& mesh, const std::vector<int32_t>& primitives);
