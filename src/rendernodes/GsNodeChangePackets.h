#pragma once

#include "render/objects/AAttachable.h"
#include "render/scene/ChangePacket.h"
#include "render/text/SingleTextNode.h"
#include "worlds/GsChangePacket.h"

class GsItemChangePacket;

/// How a render node that already stands in a world is to look from now on. A node builder writes it down on the main
/// thread; the draw thread then compares it with the node and changes only what differs.
class GsNodeChangePacket : public GsCustomizedChangePacket {
public:
    ~GsNodeChangePacket() override;
    bool isMove() const noexcept override { return m_isMoved; }

    VYR::Objects::Matrix4<double> matrix;
    VYR::Objects::AutoPtr<VYR::Devices::EffectInstance> effect;
    VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> style;
    VYR::Objects::AAttachable attachments; ///< colours, states and layer
    uint32_t nodeFlags = 0;
    int32_t styleId = -1; ///< -1: as it is

protected:
    /// The owner is the render node of the drawable; it carries the layer as well. May be null. Without a move the
    /// matrix stays as it is.
    GsNodeChangePacket(VYR::Graphics::ARenderNode* node, VYR::Graphics::ARenderNode* owner, bool isMoved,
                       VYR::Objects::ALocaleStrategy* strategy);

    VYR::Graphics::ARenderNode* node() const { return m_node.Get(); }
    /// These write the attachments to the node and answer the flags of the packet for what has changed.
    uint32_t syncColors();
    uint32_t syncRasterizerState();
    uint32_t syncIntersectionEdges();
    uint32_t syncLayer();
    uint32_t syncMatrix(VYR::Graphics::ChangePacket& packet) const;
    uint32_t syncNodeFlags() const;
    /// A clipping graph of the node stays in front of the new style.
    uint32_t syncStyle(VYR::Graphics::ChangePacket& packet) const;
    /// What faces and fills compare besides their mesh.
    uint32_t syncFaces(GsItemChangePacket& packet, VYR::Graphics::GeometryNode& target);
    uint32_t attachmentFlag() const { return nodeFlags & 1 ? 0x10 : 0x20; }

private:
    const bool m_isMoved;
    VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode> m_node;
    VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode> m_owner;
    VYR::Objects::ALocaleStrategy* m_strategy; ///< lives as long as the model
};

class GsLineNodeChangePacket final : public GsNodeChangePacket {
public:
    GsLineNodeChangePacket(VYR::Graphics::GeometryNode* node, VYR::Graphics::ARenderNode* owner, bool isMoved,
                           VYR::Objects::ALocaleStrategy* strategy);
    VYR::Objects::AutoPtr<VYR::Graphics::IChangePacket> makeRenderPacket() override;
    Kind kind() const noexcept override { return kLineNode; }
};

class GsTristripNodeChangePacket final : public GsNodeChangePacket {
public:
    GsTristripNodeChangePacket(VYR::Graphics::GeometryNode* node, VYR::Graphics::ARenderNode* owner, bool isMoved,
                               VYR::Objects::ALocaleStrategy* strategy);
    ~GsTristripNodeChangePacket() override;
    VYR::Objects::AutoPtr<VYR::Graphics::IChangePacket> makeRenderPacket() override;
    Kind kind() const noexcept override { return kTristripNode; }

    VYR::Objects::AutoPtr<VYR::Devices::IRenderGeom> mesh;
};

class GsHatchNodeChangePacket final : public GsNodeChangePacket {
public:
    GsHatchNodeChangePacket(VYR::Graphics::GeometryNode* node, VYR::Graphics::ARenderNode* owner, bool isMoved,
                            VYR::Objects::ALocaleStrategy* strategy);
    VYR::Objects::AutoPtr<VYR::Graphics::IChangePacket> makeRenderPacket() override;
    Kind kind() const noexcept override { return kHatchNode; }
};

class GsCurveNodeChangePacket final : public GsNodeChangePacket {
public:
    /// A filled curve is drawn as a face: it has a rasterizer state and no style graph.
    GsCurveNodeChangePacket(VYR::Graphics::ALineNode<double>* node, VYR::Graphics::ARenderNode* owner, bool isMoved,
                            bool filled, VYR::Objects::ALocaleStrategy* strategy);
    VYR::Objects::AutoPtr<VYR::Graphics::IChangePacket> makeRenderPacket() override;
    Kind kind() const noexcept override { return kCurveNode; }

private:
    const bool m_filled;
};

class GsTextNodeChangePacket final : public GsNodeChangePacket {
public:
    GsTextNodeChangePacket(VYR::Text::SingleTextNode* node, VYR::Graphics::ARenderNode* owner, bool isMoved,
                           VYR::Objects::ALocaleStrategy* strategy);
    VYR::Objects::AutoPtr<VYR::Graphics::IChangePacket> makeRenderPacket() override;
    Kind kind() const noexcept override { return kTextNode; }

    VYR::Objects::float4 textColor;
    bool usesDrawOrderZ = false;
    bool fontKerning = false;
    VYR::Text::EffectResolver effectResolver = nullptr; ///< handed over with an effect
};

/// The library's packet for items, with a style id.
class GsItemChangePacket final : public VYR::Graphics::ItemChangePacket {
    VYR_INTERFACE(GsItemChangePacket, VYR::Graphics::ItemChangePacket, L"GsItemChangePacket")
    explicit GsItemChangePacket(VYR::Graphics::GeometryNode* node) : ItemChangePacket(node) {}
    bool UpdateNode() override;
    VYR::Graphics::IChangePacket* MergeChanges(VYR::Graphics::IChangePacket* other) override;
    ChangePacket* New() const override;
    void Copy(const ChangePacket& other) override;

    uint8_t styleId = kNoStyleId;
    static constexpr uint8_t kNoStyleId = 255;
};

/// The same for curves.
class GsCurveChangePacket final : public VYR::Graphics::CurveChangePacket<double> {
public:
    explicit GsCurveChangePacket(VYR::Graphics::ALineNode<double>* node) : CurveChangePacket(node) {}
    bool UpdateNode() override;
    VYR::Graphics::IChangePacket* MergeChanges(VYR::Graphics::IChangePacket* other) override;
    ChangePacket* New() const override;
    void Copy(const ChangePacket& other) override;

    uint8_t styleId = GsItemChangePacket::kNoStyleId;
};
