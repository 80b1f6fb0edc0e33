#pragma once

#include "older/KV_Handle.h"
#include "older/KV_Values.h"

#include <span>
#include <vector>

/// One array of a vertex set: its own, or borrowed from a caller who keeps it alive. Copies always own.
template <class T>
class KV_Kept_Array {
public:
    KV_Kept_Array() = default;
    KV_Kept_Array(const KV_Kept_Array& other) : m_own(other.m_span.begin(), other.m_span.end()), m_span(m_own) {}
    KV_Kept_Array& operator=(const KV_Kept_Array&) = delete;
    /// Without a source: zeroed, to be written in place. Count 0: absent.
    void set(int count, const T* source, bool copy) {
        const size_t size = count > 0 ? size_t(count) : 0;
        std::vector<T> own;
        if (source && copy)
            own.assign(source, source + size);
        else if (!source)
            own.resize(size);
        m_span = source && !copy ? std::span<T>(const_cast<T*>(source), size) : std::span<T>(own);
        m_own = std::move(own);
    }
    std::span<T> span() const { return m_span; }

private:
    std::vector<T> m_own;
    std::span<T> m_span;
};

/// Points in one precision with optional arrays (an empty span is an absent one) and a connectivity list.
///
/// Lines: runs of a start vertex, then (vertex, segment) pairs. Triangles: strips of two start vertices, then (vertex,
/// segment) pairs, one a triangle. The last vertex of each run or strip and the very last segment index are stored
/// complemented.
class KV_Vertex_Set_Data : public KV_Shared_Data {
public:
    KV_Vertex_Set_Data(int count, const KV_Point_D* points, bool copyPoints = true);
    KV_Vertex_Set_Data(int count, const KV_Point* points, bool copyPoints = true);
    KV_Shared_Data* copy() const override { return new KV_Vertex_Set_Data(*this); }

    int point_count() const { return int(m_double.span().size() + m_float.span().size()); }
    /// One of the two is empty.
    std::span<const KV_Point_D> double_points() const { return m_double.span(); }
    std::span<KV_Point_D> double_points() { return m_double.span(); }
    std::span<const KV_Point> float_points() const { return m_float.span(); }
    std::span<KV_Point> float_points() { return m_float.span(); }

    std::span<const int32_t> connectivity() const { return m_connectivity.span(); }
    std::span<int32_t> connectivity() { return m_connectivity.span(); }
    void set_connectivity(int length, const int32_t* list = nullptr, bool copyList = true, bool flag = false);
    /// 0: one run over all points. 2: one triangle strip over all points, or strips that triangulate the polygons when
    /// there are any. Too few points: no list.
    void set_natural_connectivity(int mode = 0);

    void set_vertex_colors(int count, const KV_RGB32* source = nullptr, bool copySource = true) {
        m_vertexColors.set(count, source, copySource);
    }
    std::span<const KV_RGB32> vertex_colors() const { return m_vertexColors.span(); }
    std::span<KV_RGB32> vertex_colors() { return m_vertexColors.span(); }
    void set_vertex_normals(int count, const KV_Point* source = nullptr, bool copySource = true) {
        m_vertexNormals.set(count, source, copySource);
    }
    std::span<const KV_Point> vertex_normals() const { return m_vertexNormals.span(); }
    std::span<KV_Point> vertex_normals() { return m_vertexNormals.span(); }
    /// Texture coordinates.
    void set_vertex_parameters(int count, const KV_Point* source = nullptr, bool copySource = true) {
        m_vertexParameters.set(count, source, copySource);
    }
    std::span<const KV_Point> vertex_parameters() const { return m_vertexParameters.span(); }
    std::span<KV_Point> vertex_parameters() { return m_vertexParameters.span(); }

    int32_t parameter_stride = 1;
    uint32_t flags = 0; ///< bit 0: the winding agrees with the normals

    /// Faces, each with its count before it.
    void set_polygons(int length, const int32_t* list);
    std::span<const int32_t> polygons() const { return m_polygons.span(); }

private:
    KV_Kept_Array<KV_Point_D> m_double;
    KV_Kept_Array<KV_Point> m_float;
    KV_Kept_Array<int32_t> m_connectivity, m_polygons;
    KV_Kept_Array<KV_RGB32> m_vertexColors;
    KV_Kept_Array<KV_Point> m_vertexNormals, m_vertexParameters;
};
