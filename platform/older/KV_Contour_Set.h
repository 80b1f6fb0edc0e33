#pragma once

#include "older/KV_Handle.h"
#include "older/KV_Values.h"

#include <vector>

class KV_Contour_Set;

/// Difference: the first operand minus the second.
enum KV_Contour_Operation { KV_CONTOUR_INTERSECTION = 0, KV_CONTOUR_DIFFERENCE = 2 };

/// Closed loops filled by the even-odd rule; a loop may repeat its first point at the end.
class KV_Contour_Set_Data : public KV_Shared_Data {
public:
    KV_Contour_Set_Data(std::vector<uint32_t> counts, std::vector<KV_Point_D> points)
        : m_counts(std::move(counts)), m_points(std::move(points)) {}
    KV_Shared_Data* copy() const override { return new KV_Contour_Set_Data(*this); }
    int loop_count() const { return int(m_counts.size()); }
    const uint32_t* counts() const { return m_counts.data(); }
    int point_count() const { return int(m_points.size()); }
    /// Points of all loops in order.
    const KV_Point_D* points() const { return m_points.data(); }

    /// In the xy plane. Loops of the result are open; an empty handle when no area is left.
    KV_Contour_Set process(KV_Contour_Operation operation, const KV_Contour_Set_Data& other) const;
    /// Loops that cross one another so often that nobody can cut by them in good time become some rectangles that show
    /// the same from afar; an empty handle for all others. In the xy plane.
    KV_Contour_Set simplified() const;
    /// In the xy plane; points on an edge are inside.
    bool point_inside(float x, float y) const;
    using Polygon_Callback = void (*)(int count, const KV_Point_D* points, void* context);
    /// Once for each loop, at once.
    void polygonize(Polygon_Callback callback, void* context) const;
    using Triangle_Callback = void (*)(const int indices[3], const KV_Point_D points[3], void* context);
    /// In the plane of the outer loop and with its winding; concave faces and holes. A point that had to be made has
    /// index -1 - k, k counting such points.
    void triangulate(Triangle_Callback callback, void* context) const;

private:
    std::vector<uint32_t> m_counts;
    std::vector<KV_Point_D> m_points;
};

/// The arrays given are always copied.
class KV_Contour_Set : public KV_Handle<KV_Contour_Set_Data> {
public:
    KV_Contour_Set() = default;
    explicit KV_Contour_Set(KV_Contour_Set_Data* data) : KV_Handle(data) {}
    KV_Contour_Set(int loops, const uint32_t* counts, const KV_Point* points, bool flag);
    KV_Contour_Set(int count, const KV_Point* points, bool flag);
    KV_Contour_Set(int loops, const uint32_t* counts, const KV_Point_D* points, bool flag);
};
