#pragma once

#include "scene/GsContainer.h"
#include "scene/GsGeometry.h"

#include <vector>

namespace VYR::Graphics {
class GroupNode;
}

/// A symbol of the host with all that it has drawn: one thing in the scene, whose parts are nodes in its own group.
/// Main thread.
class GsSymbol final : public GsGeometry {
public:
    GsSymbol(GsPtr<GsContainer> content, uint32_t drawFlags) : GsGeometry(drawFlags), m_content(std::move(content)) {}

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::Symbol; }
    std::string className() const override { return "GsSymbol"; }
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    void computeBounds(GsBounds& bounds) const override { bounds = m_content->bounds(); }
    /// Whether all parts carry the symbol's marker.
    bool hasSingleMarker() const override;
    GsPtr<GsDrawable> cloneForSubHighlight(const GsMarkerList& markers) override;
    /// The parts of the latest draw become the group's children.
    void adoptPartNodes(VYR::Graphics::GroupNode& group);

private:
    const GsPtr<GsContainer> m_content;
    std::vector<GsInstance*> m_partInstances; ///< from a draw to the build that follows
};
