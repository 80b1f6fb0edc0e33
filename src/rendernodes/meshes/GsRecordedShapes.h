#pragma once

#include "drawables/primitives/GsMergedShapes.h"
#include "older/KV_Segment_Set.h"
#include "render/meshes/SimpleMesh.h"

#include <vector>

/// What the meshes of lines or of level areas are made of: the points that the entities keep anyway, one set behind the
/// other and relative to the first point. The sets of lines hold nothing but double points and a list.
class GsRecordedShapes final : public VYR::Devices::APrimitiveSource {
public:
    /// The lines of a figure are one thing, like the strokes of a text: see-through ones cover no pixel twice.
    enum Kind { kLines, kFigures, kAreas };
    static Kind kindOf(const GsGeometry& geometry) {
        return isArea(geometry) ? kAreas : geometry.primitiveFlags & GsGeometry::kOutline ? kFigures : kLines;
    }
    explicit GsRecordedShapes(Kind kind = kLines, bool areColored = false, bool havePens = false)
        : m_kind(kind), m_areColored(areColored), m_havePens(havePens) {}

    void reserve(size_t sets) { m_parts.reserve(sets); }
    /// Before anybody reads. All segments of one that is whole say the same to picks.
    void add(const KV_Segment_Set& points, uint32_t segmentCount, bool isWhole, const GsMergedShapes::Look& look = {},
             uint32_t pen = 0);
    bool areColored() const noexcept { return m_areColored; }
    bool havePens() const noexcept { return m_havePens; }
    Kind kind() const noexcept { return m_kind; }

    uint32_t pointCount() const noexcept { return m_pointCount; }
    uint32_t segmentCount() const noexcept { return m_segmentCount; }
    /// The sets as items for picks.
    std::vector<VYR::Devices::SimpleMesh::Item> items() const;

    void Points(uint32_t first, uint32_t count, float* words) const override;
    uint32_t Corners() const override { return m_kind == kAreas ? 3 : 2; }
    void Primitives(uint32_t first, uint32_t count, uint16_t* points) const override;
    void Primitives(uint32_t first, uint32_t count, uint32_t* points) const override;

private:
    struct Part {
        KV_Segment_Set points;
        uint32_t firstPoint;
        uint32_t firstSegment;
        uint32_t color;
        float pen;
        bool isWhole, isShown;
    };
    /// Its part that holds a point or a segment.
    std::vector<Part>::const_iterator partAt(uint32_t Part::*first, uint32_t number) const;
    template <typename Index>
    void writeSegments(uint32_t first, uint32_t count, Index* points) const;

    std::vector<Part> m_parts;
    const Kind m_kind;
    const bool m_areColored, m_havePens;
    uint32_t m_pointCount = 0, m_segmentCount = 0;
};
