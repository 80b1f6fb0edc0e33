#pragma once

#include "common/GsColorValue.h"
#include "drawables/buffers/ZxGiRenderBuffer.h"
#include "drawables/primitives/GsResourceCache.h"
#include "scene/GsGeometry.h"

#include <vector>

class GsAttributeContext;

/// Points, lines or triangles that the host hands over as a graphics card takes them. Shares the host's buffers. Main
/// thread.
class GsRenderBuffer final : public GsGeometry {
public:
    GsRenderBuffer(const QOR::ZxGiRenderBuffer& buffer, uint32_t drawFlags);
    ~GsRenderBuffer() override;

    uint32_t drawableType() const noexcept override { return GsDrawableType::RenderBuffer; }
    std::string className() const override { return "GsRenderBuffer"; }
    void accept(GsVisitor& visitor) override;
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    /// Of a point, line or triangle; the first of its vertices has it.
    int64_t gsMarker(int32_t index) const override;
    bool hasSingleMarker() const override;
    bool segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const override;
    GsPtr<GsDrawable> cloneForSubHighlight(const GsMarkerList&) override { return this; }
    void computeBounds(GsBounds& bounds) const override;

    const QOR::ZxGiRenderBufferImp& contents() const { return m_buffer.contents(); }
    /// Whether its vertices come with colours.
    bool hasOwnColors() const;
    /// Colours that faces have of their own, a word for each vertex; 0 stands for the entity's colour. The kinds are
    /// empty when all stay as they are.
    void setVertexColors(std::vector<uint32_t> colors, std::vector<GsColorValue> kinds) {
        m_vertexColors = std::move(colors);
        m_colorKinds = std::move(kinds);
    }
    const std::vector<uint32_t>& vertexColors() const noexcept { return m_vertexColors; }
    GsResourceCache<VYR::Devices::IRenderGeom>& meshCache() noexcept { return m_meshes; }

private:
    /// Brings those up to date that follow something.
    /// Body: rendernodes/resolvePartColors.cpp
    void resolveColors(GsAttributeContext& context);

    const QOR::ZxGiRenderBuffer m_buffer;
    std::vector<uint32_t> m_vertexColors;
    std::vector<GsColorValue> m_colorKinds;
    GsResourceCache<VYR::Devices::IRenderGeom> m_meshes;
    mutable GsBounds m_bounds; ///< of the version below
    mutable uint64_t m_boundsVersion = 0;
};

/// Whether a buffer can be drawn: everything that it counts and points at is there.
bool isSoundRenderBuffer(const QOR::ZxGiRenderBufferImp& buffer);

/// Whether two buffers may become one.
bool canMergeRenderBuffers(const GsRenderBuffer& first, const GsRenderBuffer& next);
/// One buffer with the vertices of all; those that share theirs contribute them once.
GsPtr<GsRenderBuffer> mergeRenderBuffers(const std::vector<GsPtr<GsRenderBuffer>>& buffers);
