#pragma once

#include "older/KV_Vertex_Set.h"

/// Adds arrays by segment index: a line segment, or a face of a triangle set.
class KV_Segment_Set_Data : public KV_Vertex_Set_Data {
public:
    using KV_Vertex_Set_Data::KV_Vertex_Set_Data;
    KV_Shared_Data* copy() const override { return new KV_Segment_Set_Data(*this); }

    void set_segment_colors(int count, const KV_RGB32* source = nullptr, bool copySource = true) {
        set(&Rare::segmentColors, count, source, copySource);
    }
    std::span<const KV_RGB32> segment_colors() const { return rare().segmentColors.span(); }
    std::span<KV_RGB32> segment_colors() { return rare().segmentColors.span(); }
    void set_segment_normals(int count, const KV_Point* source = nullptr, bool copySource = true) {
        set(&Rare::segmentNormals, count, source, copySource);
    }
    std::span<const KV_Point> segment_normals() const { return rare().segmentNormals.span(); }
    std::span<KV_Point> segment_normals() { return rare().segmentNormals.span(); }
};

/// The point set of polylines, linestrips and tristrips.
class KV_Segment_Set : public KV_Handle<KV_Segment_Set_Data> {
public:
    KV_Segment_Set() = default;
    /// `count` zero points in double precision.
    explicit KV_Segment_Set(int count)
        : KV_Handle(new KV_Segment_Set_Data(count, static_cast<const KV_Point_D*>(nullptr))) {}
    explicit KV_Segment_Set(KV_Segment_Set_Data* data) : KV_Handle(data) {}
    KV_Segment_Set(int count, const KV_Point_D* points, bool copyPoints = true)
        : KV_Handle(new KV_Segment_Set_Data(count, points, copyPoints)) {}
    KV_Segment_Set(int count, const KV_Point* points, bool copyPoints = true)
        : KV_Handle(new KV_Segment_Set_Data(count, points, copyPoints)) {}
};

/// Strips with an index map for each array, one entry a strip vertex, numbered over all strips. Strips have at least 3
/// vertices.
class KV_Complex_Segment_Set_Data : public KV_Segment_Set_Data {
public:
    using KV_Segment_Set_Data::KV_Segment_Set_Data;
    KV_Shared_Data* copy() const override { return new KV_Complex_Segment_Set_Data(*this); }

    std::vector<int32_t> strip_lengths, position_map, vertex_normal_map, segment_normal_map, vertex_color_map,
        segment_color_map, parameter_map;
    /// One strip over all points.
    void set_natural_connectivity();
};
