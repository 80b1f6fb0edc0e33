#pragma once

#include "common/GsColorValue.h"
#include "drawables/primitives/GsFacetEdgeFilter.h"
#include "drawables/primitives/GsLinestrip.h"

class GsAttributeContext;

/// The edges of a shell as lines of their own. The visual style decides whether all of them are drawn, or only the
/// sharp ones. Shells whose entity says nothing of their edges don't need it: GsEdgeStyleGraphs draws them from the
/// faces. Main thread.
class GsLinestripFacetEdges final : public GsLinestrip {
public:
    GsLinestripFacetEdges(KV_Segment_Set points, std::vector<float> cosines, uint32_t drawFlags);

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::LinestripFacetEdges; }
    std::string className() const override { return "GsLinestripFacetEdges"; }
    void accept(GsVisitor& visitor) override;
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    /// Of an edge by its number among those drawn.
    int64_t gsMarker(int32_t index) const override;
    bool canTransformBy(const KV_Matrix& matrix) const override;
    void transformBy(const KV_Matrix& matrix) override;

    /// Colours of the segments as the host gives them.
    void setColors(std::vector<GsColorValue> colors) { m_colors = std::move(colors); }

    bool drawsOwnEdges = false;   ///< under styles with isolines the segments themselves are drawn
    bool derivedEdgesOff = false; ///< and nothing else ever

private:
    /// Body: rendernodes/resolvePartColors.cpp
    void applyColors(GsAttributeContext& context);
    GsLinestrip* chooseEdges(GsViewState& view);
    GsPtr<GsLinestrip> derive(KV_Segment_Set edges);

    GsFacetEdgeFilter m_filter;
    GsPtr<GsLinestrip> m_edges; ///< those that show
    const GsLinestrip* m_drawn = nullptr;
    std::vector<GsColorValue> m_colors;
};
