#pragma once

#include "drawables/primitives/GsMergedShapes.h"
#include "older/KV_Segment_Set.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/APrimitiveNode.h"

#include <memory>
#include <span>
#include <vector>

/// What the meshes of merged shapes are made of: the points that the entities keep anyway, one set behind the other and
/// relative to the first point. The sets of lines hold nothing but double points and a list, others have normals.
class GsRecordedShapes final : public VYR::Devices::APrimitiveSource {
public:
    enum Kind { kLines, kFaces, kPoints };
    static Kind kindOf(const GsGeometry& geometry) {
        const GsShapeKind kind = shapeKindOf(geometry);
        return kind == GsShapeKind::kLines ? kLines : kind == GsShapeKind::kPoints ? kPoints : kFaces;
    }
    explicit GsRecordedShapes(Kind kind = kLines, bool areColored = false, bool havePens = false)
        : m_kind(kind), m_areColored(areColored), m_havePens(havePens) {}

    void reserve(size_t sets) { m_parts.reserve(sets); }
    /// Before anybody reads.
    void add(const GsGeometry& shape, uint32_t segmentCount, GsMergedShapes::Look look = {}, uint32_t pen = 0);
    /// The same with curves that are smooth for these sizes, and which segment each of the new ones is part of. Curves
    /// have the plain size here.
    std::shared_ptr<const GsRecordedShapes> withCorners(std::span<const double> sizes,
                                                        std::vector<uint32_t>& originals) const;
    /// Lines that don't all lie in one plane take their depth each from its own. Once all are added; the bounds hold
    /// them.
    void findPlanes(const GsBounds& bounds);
    /// Null when they do.
    const VYR::Devices::SimpleMesh::PartPlanes& planes() const noexcept { return m_planes; }
    bool areColored() const noexcept { return m_areColored; }
    bool havePens() const noexcept { return m_havePens; }
    Kind kind() const noexcept { return m_kind; }
    /// Some of them.
    bool haveFigures() const noexcept { return m_haveFigures; }

    uint32_t pointCount() const noexcept { return m_pointCount; }
    uint32_t segmentCount() const noexcept { return m_segmentCount; }
    /// The sets as items for picks.
    std::vector<VYR::Devices::SimpleMesh::Item> items() const;

    void Points(uint32_t first, uint32_t count, float* words) const override;
    uint32_t Corners() const override { return m_kind == kFaces ? 3 : m_kind == kLines ? 2 : 1; }
    void Primitives(uint32_t first, uint32_t count, uint16_t* points) const override;
    void Primitives(uint32_t first, uint32_t count, uint32_t* points) const override;

    struct Part {
        KV_Segment_Set points;
        uint32_t firstPoint;
        uint32_t firstSegment;
        GsMergedShapes::Look look;
        float pen;
        float plane;   ///< its number, 0: none
        bool isWhole;  ///< all segments say the same to picks
        bool isFigure; ///< like the strokes of a text: see-through lines cover no pixel twice
        VYR::Objects::AutoPtr<VYR::Objects::Curve<double>> curve; ///< null unless the points are its chords
        double smoothFor = VYR::Graphics::ALineNode<double>::kPlainSize;
    };
    const std::vector<Part>& parts() const noexcept { return m_parts; }
    bool hasCurves() const noexcept { return m_hasCurves; }

private:
    void add(Part part, uint32_t segmentCount);
    /// Its part that holds a point or a segment.
    std::vector<Part>::const_iterator partAt(uint32_t Part::*first, uint32_t number) const;
    template <typename Index>
    void writeSegments(uint32_t first, uint32_t count, Index* points) const;

    std::vector<Part> m_parts;
    VYR::Devices::SimpleMesh::PartPlanes m_planes;
    const Kind m_kind;
    const bool m_areColored, m_havePens;
    bool m_hasCurves = false, m_haveFigures = false;
    uint32_t m_pointCount = 0, m_segmentCount = 0;
};
