#pragma once

#include "common/GsDoor.h"
#include "host/ZxWmfPainter.h"
#include "metafile/WmfCovers.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace VYR::Graphics {
class ARenderNode;
}
class GsDrawView;
class GsNode;
class GsViewState;
struct WmfPaintParameters;

/// What the painters of one output share. Written on the main thread before they paint; the first one finds what covers
/// what they all paint.
struct WmfOutput {
    const WmfPaintParameters& parameters;
    GsHandle host; ///< the view; the host may delete it before the painters
    GsViewState& view;
    GsDrawView& drawView;
    WmfCovers covers;
    std::vector<GsHandleTo<GsNode>> nodes = {}; ///< of all painters
    /// When each is drawn, from 1 on.
    std::unordered_map<const VYR::Graphics::ARenderNode*, uint32_t> orders = {};
    /// Lines where bodies meet, each with one of the two.
    std::unordered_multimap<const VYR::Graphics::ARenderNode*, VYR::Graphics::ARenderNode*> meetings = {};
    bool areCoversFound = false;
};

/// Paints a scene node and all below it, as the view shows them, in the order of the scene. Made and destroyed on the
/// main thread, paints on the draw thread while the main thread waits. Nothing, when the node or the view has gone.
class ZxWmfRenderNodePainter final : public ZxWmfPainter {
public:
    ZxWmfRenderNodePainter(GsNode& node, WmfOutput& output) : m_node(&node), m_output(output) {
        output.nodes.emplace_back(&node);
    }
    void paint(HDC context) override;

private:
    const GsHandleTo<GsNode> m_node;
    WmfOutput& m_output;
};
