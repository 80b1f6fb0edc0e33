#pragma once

#include "drawables/primitives/GsLinestrip.h"

#include <cstddef>
#include <optional>

/// A long linestrip that the host wants kept small: its points are packed, and unpacked only while somebody needs them.
/// The points of the one that was asked last stay at hand. Main thread.
class GsCompressedLinestrip final : public GsLinestrip {
public:
    /// Takes over points, flags and markers.
    explicit GsCompressedLinestrip(const GsLinestrip& source);
    ~GsCompressedLinestrip() override;

    uint32_t drawableType() const noexcept override { return GsDrawableType::CompressedLinestrip; }
    std::string className() const override { return "GsCompressedLinestrip"; }
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    GsPtr<GsDrawable> cloneForSubHighlight(const GsMarkerList& markers) override;
    void computeBounds(GsBounds& bounds) const override;
    void transformBy(const KV_Matrix& matrix) override;
    size_t segmentCount() const override;
    int32_t maxSegmentIndex() const override;

    size_t packedSize() const noexcept { return m_packed.size(); }
    bool hasPlainConnectivity() const noexcept { return m_connectivity.empty(); }

private:
    class Expanded;

    void compress(const KV_Segment_Set& points);
    KV_Segment_Set expand() const;

    std::vector<std::byte> m_packed;
    size_t m_rawSize = 0;
    std::vector<int32_t> m_connectivity; ///< empty: every segment has two points of its own, in order
    size_t m_connectivityLength = 0;
    bool m_doublePrecision = false;
    mutable std::optional<GsBounds> m_bounds;
};

/// Packs the linestrips of the list that are marked for it and long enough.
void compressLinestrips(GsDrawableList& drawables);
