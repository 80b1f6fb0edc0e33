#pragma once

#include "frame/GsLineWeights.h"
#include "metafile/WmfPage.h"
#include "render/scene/ARenderNode.h"
#include "rendernodes/GsNodeItems.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <memory>

struct WmfPaintParameters;

/// A colour of a device context that is seen through.
inline bool isClear(uint32_t colour) { return colour >> 24 != 0; }
/// The same colour, which covers as much as the opacity says.
inline uint32_t withOpacity(uint32_t colour, float opacity) {
    return (colour & 0xFFFFFF) | uint32_t((1 - std::clamp(opacity, 0.0f, 1.0f)) * 255 + 0.5f) << 24;
}

/// A render node that is being painted, and what everybody needs for it.
struct WmfNode {
    VYR::Graphics::ARenderNode& node;
    VYR::Devices::ADrawContext& drawContext;
    VYR::Graphics::TraversalState& state;
    const VYR::Objects::Matrix4<double>& worldToPage;
    const std::vector<VYR::Objects::double4>& planes; ///< in the world; the node is cut at them
    const WmfPaintParameters& parameters;
    const std::vector<int32_t>& segments;   ///< ascending; of its lines, when only these are painted
    uint32_t colour = 0;                    ///< 0xTTBBGGRR, as device contexts have it
    bool facesAreBackground = false;        ///< they show the view's background, and only hide
    bool hasFaces = false;                  ///< which cover others
    uint32_t order = 0;                     ///< among all nodes, from 1 on; 0: it isn't known
    const GsLineWeights* weights = nullptr; ///< as wide as the paper shows them; null: all lines are thin

    /// What it paints beside its faces comes after these.
    uint64_t lastOrder() const { return order > 0 ? WmfFaces::orderOf(order, 0xFFFFFFFF) : 0; }
    /// Of what is stored relative to the node's origin, in the world: its items.
    VYR::Objects::Matrix4<double> placeOfItems(const VYR::Devices::RenderItem* item = nullptr) const;
    WmfProjection projectionOfItems(const VYR::Devices::RenderItem* item = nullptr) const;
    /// For the model that the node holds.
    WmfProjection projectionOfModel() const;
    /// Before any style.
    GsNodeItems plainItems() const;
    /// What the node draws in the window: styled, and cut at polygons.
    GsNodeItems items() const;
    /// Of lines without a weight.
    int thinPen() const { return weights ? int(weights->toPixels(0)) : 0; }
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
    /// What it paints covers others.
    virtual bool hasFaces() const { return false; }
};

#define WMF_NODE(Name)                                                                                                 \
    class Name : public ZxWmfCommonNode {                                                                              \
    public:                                                                                                            \
        void paint(const WmfNode& node, WmfPage& page) override;                                                       \
    }

// Models.
WMF_NODE(ZxWmfPolyLinNode);
WMF_NODE(ZxWmfPointNode);
WMF_NODE(ZxWmfPointArrayNode);
WMF_NODE(ZxWmfHatchNode);
WMF_NODE(ZxWmfGdiNode); ///< upright content of hosts that paint; other such content is a picture
#undef WMF_NODE

#define WMF_NODE_WITH_FACES(Name)                                                                                      \
    class Name : public ZxWmfCommonNode {                                                                              \
    public:                                                                                                            \
        void paint(const WmfNode& node, WmfPage& page) override;                                                       \
        bool hasFaces() const override { return true; }                                                                \
    }
WMF_NODE_WITH_FACES(ZxWmfGeometryNode);    ///< meshes and solids
WMF_NODE_WITH_FACES(ZxWmfEllipseBaseNode); ///< every curve; some are filled
#undef WMF_NODE_WITH_FACES

/// In a font when the text lies flat on the page, else as areas or strokes.
class ZxWmfTextNode final : public ZxWmfCommonNode {
public:
    void paint(const WmfNode& node, WmfPage& page) override;
    bool knowsStyles() const override { return true; }

private:
    bool paintTextWithFont(const WmfNode& node, WmfPage& page) const;
    void paintTextOutlines(const WmfNode& node, WmfPage& page) const;
};

/// Four bytes a pixel, red first.
struct WmfPicture {
    std::vector<uint8_t> bytes;
    int width = 0, height = 0;
    bool topDown = true;
    bool isClear = false; ///< what lies below shines through, as alpha says
    /// Of the whole picture it is the part between these, from the lower left corner.
    ZxGePoint2d low{0, 0}, high{1, 1};
};
/// From the page back to a picture, however it lies: parts of its width and height, from the lower left corner.
class WmfPictureFinder;

/// A picture that lies upright on the page, or turned by quarters.
class ZxWmfImage2Node : public ZxWmfCommonNode {
public:
    void paint(const WmfNode& node, WmfPage& page) override;
    bool knowsStyles() const override { return true; }
    bool hasFaces() const override { return true; }

protected:
    /// Of what the polygons show, at least.
    virtual WmfPicture imagePixels(VYR::Graphics::ARenderNode& node, const WmfPictureFinder& find,
                                   const std::vector<WmfPage::Polygon>& seen) const;
};

/// The same for pictures of any size: what the page shows of them, and as fine as it does.
class ZxWmfRasterImageNode final : public ZxWmfImage2Node {
protected:
    WmfPicture imagePixels(VYR::Graphics::ARenderNode& node, const WmfPictureFinder& find,
                           const std::vector<WmfPage::Polygon>& seen) const override;
};

/// Whether something shines through a picture, which then covers nothing.
bool isClearPicture(const WmfNode& node);

/// The painter for nodes of that class; null when they don't show in metafiles.
std::unique_ptr<ZxWmfCommonNode> makeNodePainter(const VYR::Graphics::ARenderNode& node);

/// What a node draws, item by item: points, lines in their widths, and areas that aren't lit.
void paintItems(const WmfNode& node, const GsNodeItems& items, WmfPage& page);
/// Those behind faces, of nodes whose style shows them.
void paintHiddenEdges(const WmfNode& node, WmfPage& page);
/// The node's faces that nothing is seen through on paper: those of bodies, and what lies in a plane.
void addFaces(const WmfNode& node, WmfCovers& covers, std::vector<WmfCovers::Area>& flat);

/// What has no colour of its own for each area: bands of the page's own pixels (red, green, blue) within the polygons.
/// What is seen through is one picture, whose pixels have alpha, too.
void paintPixels(const std::function<const uint8_t*(int x, int y)>& pixelAt, std::vector<WmfPage::Polygon> polygons,
                 WmfPage& page, bool isClear = false);
