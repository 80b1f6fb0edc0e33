/*
 * Builds connectivity lists and index maps for point sets. Points lie in `m_double` when given in
 * double precision and in the `Rare` record when given as floats. `set_natural_connectivity`
 * derives a list from the polygons if there are any and the mode asks for triangles, otherwise
 * from the point order alone. In such a list the bitwise complement marks ends: on a vertex the
 * end of a strip, on the last entry the end of the list. The complement also works for index 0,
 * which a minus sign could not mark.
 */
#include "older/KV_Segment_Set.h"

#include "older/KV_Contour_Set.h"

#include <algorithm>
#include <numeric>

const KV_Vertex_Set_Data::Rare KV_Vertex_Set_Data::kNothingRare;

KV_Vertex_Set_Data::KV_Vertex_Set_Data(int count, const KV_Point_D* points, bool copyPoints) {
    m_double.set(count, points, copyPoints);
}
KV_Vertex_Set_Data::KV_Vertex_Set_Data(int count, const KV_Point* points, bool copyPoints) {
    set(&Rare::floats, count, points, copyPoints);
}
// `Rare` is held by a unique pointer, so a copy gets its own record and later changes do not reach
// the original.
KV_Vertex_Set_Data::KV_Vertex_Set_Data(const KV_Vertex_Set_Data& other)
    : KV_Shared_Data(other), parameter_stride(other.parameter_stride), flags(other.flags), m_double(other.m_double),
      m_connectivity(other.m_connectivity), m_rare(other.m_rare ? std::make_unique<Rare>(*other.m_rare) : nullptr) {}

void KV_Vertex_Set_Data::set_connectivity(int length, const int32_t* list, bool copyList, bool) {
    m_connectivity.set(length, list, copyList);
}
void KV_Vertex_Set_Data::set_polygons(int length, const int32_t* list) { set(&Rare::polygons, length, list, true); }

// Mode 2 makes triangles; other modes make one polyline. Too few points, or polygons that yield no
// triangle, give an empty list.
void KV_Vertex_Set_Data::set_natural_connectivity(int mode) {
    std::vector<int32_t> list;
    const int count = point_count();
    if (mode == 2 && !polygons().empty()) {
        const std::span<const int32_t> faces = polygons();
        int32_t face = 0;
        for (size_t i = 0; i < faces.size(); ++face) {
            // Each face is a corner count followed by its vertices. The count is held between 0
            // and the entries that remain, so a wrong one cannot read past the end.
            const auto corners = uint32_t(std::clamp<int64_t>(faces[i], 0, int64_t(faces.size() - i - 1)));
            const std::span<const int32_t> vertices = faces.subspan(i + 1, corners);
            // Moves on before the check below, which may skip the face; otherwise the loop would
            // stay on it. `face` still counts skipped faces, so the numbers match the polygon
            // list.
            i += 1 + corners;
            if (std::any_of(vertices.begin(), vertices.end(), [&](int32_t v) { return v < 0 || v >= count; }))
                continue;
            std::vector<KV_Point_D> points;
            for (int32_t v : vertices)
                points.push_back(m_double.span().empty()
                                     ? KV_Point_D{float_points()[size_t(v)].x, float_points()[size_t(v)].y,
                                                  float_points()[size_t(v)].z}
                                     : m_double.span()[size_t(v)]);
            // The callback is a plain function pointer and cannot capture, so its data travels
            // through this struct.
            struct Context {
                std::vector<int32_t>& list;
                std::span<const int32_t> vertices;
                int32_t face;
            } context{list, vertices, face};
            KV_Contour_Set(1, &corners, points.data(), false)
                ->triangulate(
                    [](const int indices[3], const KV_Point_D*, void* context) {
                        auto& [list, vertices, face] = *static_cast<Context*>(context);
                        if (indices[0] < 0 || indices[1] < 0 || indices[2] < 0)
                            return; // a face that crosses itself: no vertex stands there
                        // The indices count corners within this face and are mapped back to
                        // points. Each triangle is a strip of its own: three vertices, the third
                        // complemented, then the face number. A single face 0, 1, 2 ends up as 0,
                        // 1, ~2, ~0.
                        list.insert(list.end(), {vertices[size_t(indices[0])], vertices[size_t(indices[1])],
                                                 ~vertices[size_t(indices[2])], face});
                    },
                    &context);
        }
    } else {
        // `lead` is the number of vertices before the first segment or triangle is complete. Each
        // later vertex is followed by the index of the one it completes: three points of a
        // polyline give 0, 1, 0, ~2, ~1, and four points in mode 2 give 0, 1, 2, 0, ~3, ~1.
        const int lead = mode == 2 ? 2 : 1;
        if (count > lead) {
            list.resize(size_t(lead));
            std::iota(list.begin(), list.end(), 0);
            for (int vertex = lead; vertex < count; ++vertex)
                list.insert(list.end(), {vertex, vertex - lead});
            list[list.size() - 2] = ~list[list.size() - 2];
        }
    }
    if (!list.empty())
        list.back() = ~list.back();
    set_connectivity(int(list.size()), list.data());
}

// With fewer than 3 points there is no strip and all maps become empty.
void KV_Complex_Segment_Set_Data::set_natural_connectivity() {
    const int count = point_count();
    strip_lengths.clear();
    if (count >= 3)
        strip_lengths.push_back(count);
    // Clears the map even when its array is absent, so no old entries remain. A vertex completes
    // the triangle two places back, hence the shift of 2 for segment data: five vertices give 0,
    // 0, 0, 1, 2, where the first two complete none and fall back to 0.
    const auto fill = [&](std::vector<int32_t>& map, bool present, int shift) {
        map.clear();
        for (int i = 0; present && count >= 3 && i < count; ++i)
            map.push_back(std::max(i - shift, 0));
    };
    fill(position_map, true, 0);
    fill(vertex_normal_map, !vertex_normals().empty(), 0);
    fill(vertex_color_map, !vertex_colors().empty(), 0);
    fill(parameter_map, !vertex_parameters().empty(), 0);
    fill(segment_normal_map, !segment_normals().empty(), 2);
    fill(segment_color_map, !segment_colors().empty(), 2);
}
