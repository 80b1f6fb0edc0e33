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
    /// The lines of a figure are one thing, like the strokes of a text: see-through ones cover no pixel twice.
    enum Kind { kLines, kFigures, kFaces };
    static Kind kindOf(const GsGeometry& geometry) {
        return shapeKindOf(geometry) != GsShapeKind::kLines     ? kFaces
               : geometry.primitiveFlags & GsGeometry::kOutline ? kFigures
                                                                : kLines;
    }
    explicit GsRecordedShapes(Kind kind = kLines, bool areColored = false, bool havePens = false)
        : m_kind(kind), m_areColored(areColored), m_havePens(havePens) {}

    void reserve(size_t sets) { m_parts.reserve(sets); }
    /// Before anybody reads. All segments of one that is whole say the same to picks.
    void add(const KV_Segment_Set& points, uint32_t segmentCount, bool isWhole, GsMergedShapes::Look look = {},
             uint32_t pen = 0, VYR::Objects::Curve<double>* curve = nullptr);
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

    uint32_t pointCount() const noexcept { return m_pointCount; }
    uint32_t segmentCount() const noexcept { return m_segmentCount; }
    /// The sets as items for picks.
    std::vector<VYR::Devices::SimpleMesh::Item> items() const;

    void Points(uint32_t first, uint32_t count, float* words) const override;
    uint32_t Corners() const override { return m_kind == kFaces ? 3 : 2; }
    void Primitives(uint32_t first, uint32_t count, uint16_t* points) const override;
    void Primitives(uint32_t first, uint32_t count, uint32_t* points) const override;

    struct Part {
        KV_Segment_Set points;
        uint32_t firstPoint;
        uint32_t firstSegment;
        GsMergedShapes::Look look;
        float pen;
        float plane; ///< its number, 0: none
        bool isWhole;
        VYR::Objects::AutoPtr<VYR::Objects::Curve<double>> curve; ///< null unless the points are its chords
        double smoothFor = VYR::Graphics::ALineNode<double>::kPlainSize;
    };
    const std::vector<Part>& parts() const noexcept { return m_parts; }
    bool hasCurves() const noexcept { return m_hasCurves; }

private:
    /// Its part that holds a point or a segment.
    std::vector<Part>::const_iterator partAt(uint32_t Part::*first, uint32_t number) const;
    template <typename Index>
    void writeSegments(uint32_t first, uint32_t count, Index* points) const;

    std::vector<Part> m_parts;
    VYR::Devices::SimpleMesh::PartPlanes m_planes;
    const Kind m_kind;
    const bool m_areColored, m_havePens;
    bool m_hasCurves = false;
    uint32_t m_pointCount = 0, m_segmentCount = 0;
};
