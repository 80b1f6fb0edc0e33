#pragma once

#include "metafile/WmfPage.h"
#include "render/scene/ARenderNode.h"
#include "rendernodes/GsNodeItems.h"

#include <cstdint>
#include <memory>

struct WmfPaintParameters;

/// A render node that is being painted, and what everybody needs for it.
struct WmfNode {
    VYR::Graphics::ARenderNode& node;
    VYR::Devices::ADrawContext& drawContext;
    VYR::Graphics::TraversalState& state;
    const VYR::Objects::Matrix4<double>& worldToPage;
    const std::vector<VYR::Objects::double4>& planes; ///< in the world; the node is cut at them
    const WmfPaintParameters& parameters;
    const std::vector<int32_t>& segments; ///< ascending; of its lines, when only these are painted
    uint32_t colour = 0;                  ///< 0x00BBGGRR

    /// For what is stored relative to the node's origin: its items.
    WmfProjection projectionOfItems(const VYR::Devices::RenderItem* item = nullptr) const;
    /// For the model that the node holds.
    WmfProjection projectionOfModel() const;
    /// What the node draws in the window: styled, and cut at polygons.
    GsNodeItems items() const;
    /// Metafiles are looked at on white paper.
    uint32_t onPaper(uint32_t colour) const;
};

/// Turns one kind of render node into calls of a device context, whose pen and brush have the node's colour. Lives for
/// one node; draw thread.
class ZxWmfCommonNode {
public:
    virtual ~ZxWmfCommonNode() = default;
    virtual void paint(const WmfNode& node, WmfPage& page) = 0;
    /// Also paints nodes with a style; others then leave that to their items.
    virtual bool knowsStyles() const { return false; }
};

#define WMF_NODE(Name)                                                                                                 \
    class Name : public ZxWmfCommonNode {                                                                              \
    public:                                                                                                            \
        void paint(const WmfNode& node, WmfPage& page) override;                                                       \
    }

// Models.
WMF_NODE(ZxWmfPolyLinNode);
WMF_NODE(ZxWmfEllipseBaseNode); ///< every curve
WMF_NODE(ZxWmfPointNode);
WMF_NODE(ZxWmfPointArrayNode);
WMF_NODE(ZxWmfRayNode);
WMF_NODE(ZxWmfXLineNode);
// Meshes.
WMF_NODE(ZxWmfGeometryNode);
WMF_NODE(ZxWmfHatchNode);
#undef WMF_NODE

/// In a font when the text lies flat on the page, else as areas or strokes.
class ZxWmfTextNode final : public ZxWmfCommonNode {
public:
    void paint(const WmfNode& node, WmfPage& page) override;
    bool knowsStyles() const override { return true; }

private:
    bool paintTextWithFont(const WmfNode& node, WmfPage& page) const;
    void paintTextOutlines(const WmfNode& node, WmfPage& page) const;
};

/// A picture that lies upright on the page, or turned by quarters.
class ZxWmfImage2Node : public ZxWmfCommonNode {
public:
    void paint(const WmfNode& node, WmfPage& page) override;
    bool knowsStyles() const override { return true; }

protected:
    /// Four bytes a pixel, red first.
    struct Pixels {
        std::vector<uint8_t> bytes;
        int width = 0, height = 0;
        bool topDown = true;
    };
    virtual Pixels imagePixels(VYR::Graphics::ARenderNode& node) const;
};

/// The same for pictures of any size.
class ZxWmfRasterImageNode final : public ZxWmfImage2Node {
protected:
    Pixels imagePixels(VYR::Graphics::ARenderNode& node) const override;
};

/// The painter for nodes of that class; null when they don't show in metafiles.
std::unique_ptr<ZxWmfCommonNode> makeNodePainter(const VYR::Graphics::ARenderNode& node);

/// What a node draws, item by item: points, lines in their widths, and areas that aren't lit.
void paintItems(const WmfNode& node, const GsNodeItems& items, WmfPage& page);
