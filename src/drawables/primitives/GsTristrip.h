#pragma once

#include "common/GsColorValue.h"
#include "drawables/primitives/GsResourceCache.h"
#include "older/KV_Segment_Set.h"
#include "scene/GsGeometry.h"

#include <memory>

class GsAttributeContext;
struct GsBandArcs;

/// Triangles in strips, with a marker for each triangle or one for all. Main thread.
class GsTristrip final : public GsGeometry {
public:
    enum TristripFlag : uint32_t {
        kHasParameters = 0x1,   ///< texture coordinates of its own
        kFollowingColors = 0x4, ///< vertices or faces have colours by layer, by block or by the background
        kTextured = 0x40,       ///< texture coordinates have been made
        kAlwaysFilled = 0x80,   ///< filled polygons and wide polylines: also in styles that hide faces
        kWithoutEdges = 0x100,  ///< letters and bands, whatever the visual style shows of faces
        kLetters = 0x200,       ///< not lit either
        kBands = 0x400,         ///< four points each (right, right, left, left), never narrower than a pixel
        kCutByHost = 0x800,     ///< the host cuts it where its linetype has dashes
        kEdgeLooks = 0x1000,    ///< some edges have colours of their own or are hidden
        kCells = 0x2000,        ///< each two triangles are a cell of a net, not a face each
        kBandArcs = 0x4000,     ///< some bands are chords of arcs
        kNamedEdges = 0x8000,   ///< its edges are there as lines, too, which picks find in place of those that it draws
    };

    /// What only strips that are drawn and picked alike share.
    static constexpr uint32_t kDrawnAlikeFlags =
        kAlwaysFilled | kWithoutEdges | kLetters | kBands | kCutByHost | kCells | kNamedEdges;
    /// What belongs to the single strip.
    static constexpr uint32_t kNeverMergedFlags =
        kHasParameters | kFollowingColors | kTextured | kEdgeLooks | kBandArcs;

    GsTristrip(KV_Segment_Set points, uint32_t drawFlags);
    ~GsTristrip() override;

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::Tristrip; }
    std::string className() const override { return "GsTristrip"; }
    void accept(GsVisitor& visitor) override;
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    /// Of a triangle, in the order of the strips.
    int64_t gsMarker(int32_t index) const override;
    bool hasSingleMarker() const override { return m_markers.empty(); }
    bool segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const override;
    GsPtr<GsDrawable> cloneForSubHighlight(const GsMarkerList& markers) override;
    bool canTransformBy(const KV_Matrix&) const override { return true; }
    void computeBounds(GsBounds& bounds) const override;
    void transformBy(const KV_Matrix& matrix) override;

    /// What the colours of vertices and faces stand for, each none or one for every colour of the point set.
    void setColorSpecs(std::vector<GsColorValue> vertices, std::vector<GsColorValue> faces);
    /// Gives vertices, faces and edges the colours that hold where the view draws now, faded as the style says.
    /// Body: rendernodes/resolvePartColors.cpp
    void resolveColors(GsAttributeContext& context);

    /// How one edge differs from the others.
    struct EdgeLook {
        int32_t from, to; ///< points
        GsColorValue color;
        bool isHidden = false;
        uint32_t resolved = 0; ///< 0xFFRRGGBB as it was drawn last; 0: like the others
    };
    void setEdgeLooks(std::vector<EdgeLook> looks);
    const std::vector<EdgeLook>& edgeLooks() const noexcept { return m_edgeLooks; }
    void setBandArcs(std::shared_ptr<const GsBandArcs> arcs);
    const std::shared_ptr<const GsBandArcs>& bandArcs() const noexcept { return m_bandArcs; }

    void setFaceMarkers(std::vector<int64_t> markers) { m_markers = std::move(markers); }
    const std::vector<int64_t>& faceMarkers() const noexcept { return m_markers; }
    const KV_Segment_Set& segmentSet() const noexcept { return m_points; }
    /// Gives a point set without strips its natural ones.
    void makeConnectivity();
    GsResourceCache<VYR::Devices::IRenderGeom>& meshCache() noexcept { return m_meshes; }

    uint32_t tristripFlags = 0;

private:
    /// Colours that don't stay as they were recorded.
    struct OwnColors {
        std::vector<GsColorValue> specs; ///< none: all are fixed
        std::vector<KV_RGB32> recorded;
    };
    struct ChangingColors {
        OwnColors vertices, faces;
    };

    GsResourceCache<VYR::Devices::IRenderGeom> m_meshes;
    KV_Segment_Set m_points;
    std::vector<int64_t> m_markers;
    std::vector<EdgeLook> m_edgeLooks;
    std::shared_ptr<const GsBandArcs> m_bandArcs; ///< null without any
    std::unique_ptr<ChangingColors> m_colors;     ///< null as long as the colours are what was recorded
};

/// Tristrips that don't order before each other may be merged.
bool compareTristripsForMerge(const GsTristrip* a, const GsTristrip* b);
GsPtr<GsTristrip> mergeTristrips(const std::vector<GsPtr<GsTristrip>>& tristrips);
