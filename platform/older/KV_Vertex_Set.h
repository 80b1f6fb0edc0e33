#pragma once

#include "older/KV_Handle.h"
#include "older/KV_Values.h"

#include <algorithm>
#include <memory>
#include <span>
#include <vector>

/// One array of a vertex set: its own, or borrowed from a caller who keeps it alive. Copies always own. Most arrays of
/// most sets are absent, so it takes no more than it must.
template <class T>
class KV_Kept_Array {
    static_assert(std::is_trivially_destructible_v<T>);

public:
    KV_Kept_Array() = default;
    /// Borrowed.
    KV_Kept_Array(int count, const T* source) : m_data(const_cast<T*>(source), Keeper{uint32_t(count), false}) {}
    KV_Kept_Array(const KV_Kept_Array& other) { set(int(other.span().size()), other.m_data.get(), true); }
    KV_Kept_Array& operator=(const KV_Kept_Array&) = delete;
    /// Without a source: zeroed, to be written in place. Count 0: absent.
    void set(int count, const T* source, bool copy) {
        if (count <= 0) {
            m_data = Data();
        } else if (source && !copy) {
            m_data = Data(const_cast<T*>(source), Keeper{uint32_t(count), false});
        } else {
            T* const own = static_cast<T*>(::operator new(size_t(count) * sizeof(T)));
            if (source)
                std::uninitialized_copy_n(source, count, own);
            else
                std::uninitialized_value_construct_n(own, count);
            m_data = Data(own, Keeper{uint32_t(count), true});
        }
    }
    std::span<T> span() const { return {m_data.get(), m_data.get_deleter().count}; }

private:
    struct Keeper {
        uint32_t count = 0;
        bool owns = false;
        void operator()(T* data) const {
            if (owns)
                ::operator delete(data);
        }
    };
    using Data = std::unique_ptr<T[], Keeper>;
    Data m_data;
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
    /// Points and a connectivity list that the caller keeps alive.
    KV_Vertex_Set_Data(int count, const KV_Point_D* points, int length, const int32_t* list)
        : KV_Shared_Data(Unstamped()), m_double(count, points), m_connectivity(length, list) {}
    KV_Vertex_Set_Data(const KV_Vertex_Set_Data& other);
    KV_Shared_Data* copy() const override { return new KV_Vertex_Set_Data(*this); }

    int point_count() const { return int(m_double.span().size() + rare().floats.span().size()); }
    /// One of the two is empty.
    std::span<const KV_Point_D> double_points() const { return m_double.span(); }
    std::span<KV_Point_D> double_points() { return m_double.span(); }
    std::span<const KV_Point> float_points() const { return rare().floats.span(); }
    std::span<KV_Point> float_points() { return rare().floats.span(); }

    std::span<const int32_t> connectivity() const { return m_connectivity.span(); }
    std::span<int32_t> connectivity() { return m_connectivity.span(); }
    void set_connectivity(int length, const int32_t* list = nullptr, bool copyList = true, bool flag = false);
    /// 0: one run over all points. 2: one triangle strip over all points, or strips that triangulate the polygons when
    /// there are any. Too few points: no list.
    void set_natural_connectivity(int mode = 0);

    void set_vertex_colors(int count, const KV_RGB32* source = nullptr, bool copySource = true) {
        set(&Rare::vertexColors, count, source, copySource);
    }
    std::span<const KV_RGB32> vertex_colors() const { return rare().vertexColors.span(); }
    std::span<KV_RGB32> vertex_colors() { return rare().vertexColors.span(); }
    void set_vertex_normals(int count, const KV_Point* source = nullptr, bool copySource = true) {
        set(&Rare::vertexNormals, count, source, copySource);
    }
    std::span<const KV_Point> vertex_normals() const { return rare().vertexNormals.span(); }
    std::span<KV_Point> vertex_normals() { return rare().vertexNormals.span(); }
    /// Texture coordinates.
    void set_vertex_parameters(int count, const KV_Point* source = nullptr, bool copySource = true) {
        set(&Rare::vertexParameters, count, source, copySource);
    }
    std::span<const KV_Point> vertex_parameters() const { return rare().vertexParameters.span(); }
    std::span<KV_Point> vertex_parameters() { return rare().vertexParameters.span(); }

    int32_t parameter_stride = 1;
    uint32_t flags = 0; ///< bit 0: the winding agrees with the normals

    /// Faces, each with its count before it.
    void set_polygons(int length, const int32_t* list);
    std::span<const int32_t> polygons() const { return rare().polygons.span(); }

protected:
    /// What most sets lack.
    struct Rare {
        KV_Kept_Array<KV_Point> floats;
        KV_Kept_Array<int32_t> polygons;
        KV_Kept_Array<KV_RGB32> vertexColors, segmentColors;
        KV_Kept_Array<KV_Point> vertexNormals, vertexParameters, segmentNormals;
    };
    const Rare& rare() const { return m_rare ? *m_rare : kNothingRare; }
    template <class T>
    void set(KV_Kept_Array<T> Rare::*array, int count, const T* source, bool copy) {
        if (count <= 0 && !m_rare)
            return;
        if (!m_rare)
            m_rare = std::make_unique<Rare>();
        ((*m_rare).*array).set(count, source, copy);
    }

private:
    static const Rare kNothingRare;

    KV_Kept_Array<KV_Point_D> m_double;
    KV_Kept_Array<int32_t> m_connectivity;
    std::unique_ptr<Rare> m_rare;
};
