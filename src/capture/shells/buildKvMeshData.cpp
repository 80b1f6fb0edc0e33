// Meshes: a grid of points becomes one strip for each pair of rows.

#include "capture/shells/ColorSourceResolver.h"
#include "capture/shells/buildKvShellData.h"
#include "capture/shells/kvNormals.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiVertexData.h"

#include <algorithm>
#include <numeric>
#include <utility>
#include <vector>

namespace {

/// The cells of a mesh and their corners.
struct Grid {
    // Neither may be zero: cells() and cellColumns() subtract one from unsigned numbers, which
    // would wrap.
    size_t rows, columns;
    const ZxGePoint3d* points;

    size_t cellColumns() const { return columns - 1; }
    size_t cells() const { return (rows - 1) * (columns - 1); }
    const ZxGePoint3d& at(size_t row, size_t column) const { return points[row * columns + column]; }
};

// One normal for each cell, row by row, so that cell (i, j) is at i * cellColumns() + j. A cell
// without area keeps its place with a zero vector.
std::vector<ZxGeVector3d> computeMeshCellNormals(const Grid& grid) {
    std::vector<ZxGeVector3d> normals;
    normals.reserve(grid.cells());
    for (size_t i = 0; i + 1 < grid.rows; ++i)
        for (size_t j = 0; j + 1 < grid.columns; ++j) {
            const ZxGePoint3d &p00 = grid.at(i, j), &p01 = grid.at(i, j + 1), &p10 = grid.at(i + 1, j),
                              &p11 = grid.at(i + 1, j + 1);
            // The two edges at p00 span the cell. When one has collapsed, as at the tip of a cone,
            // the diagonal replaces it: with p00 = p01 = (0,0,0), p10 = (0,1,0) and p11 = (1,1,0),
            // across becomes (1,1,0) and the product points along +z instead of vanishing.
            ZxGeVector3d across = p01 - p00, down = p10 - p00;
            if (p00.isEqualTo(p01))
                across = p11 - p00;
            else if (p00.isEqualTo(p10))
                down = p11 - p00;
            normals.push_back(unitOrZero(across.crossProduct(down)));
        }
    return normals;
}

/// For each vertex the one that stands for all vertices at its place, as far as they are neighbours: the seam of a
/// closed mesh and the tip of a cone are smooth.
std::vector<size_t> joinEqualNeighbours(const Grid& grid) {
    std::vector<size_t> group(grid.rows * grid.columns);
    std::iota(group.begin(), group.end(), size_t(0));
    // A union-find: group holds a parent for each vertex, and a root is its own parent. Each step
    // also points the vertex at its grandparent, which shortens later searches.
    const auto find = [&](size_t vertex) {
        while (group[vertex] != vertex)
            vertex = group[vertex] = group[group[vertex]];
        return vertex;
    };
    const auto join = [&](size_t a, size_t b) {
        if (a != b && grid.points[a].isEqualTo(grid.points[b]))
            group[find(a)] = find(b);
    };
    for (size_t i = 0; i < grid.rows; ++i)
        for (size_t j = 0; j < grid.columns; ++j) {
            const size_t vertex = i * grid.columns + j;
            // The left neighbour, where column 0 wraps to the last column, and then the upper one,
            // where row 0 wraps to the last row. With 3 rows of 4, vertex 4 is compared with 7 and
            // 0, vertex 1 with 0 and 9.
            join(vertex, i * grid.columns + (j == 0 ? grid.columns : j) - 1);
            join(vertex, ((i == 0 ? grid.rows : i) - 1) * grid.columns + j);
        }
    // Afterwards each entry is the root itself, so the caller can use group as a plain index.
    for (size_t vertex = 0; vertex < group.size(); ++vertex)
        group[vertex] = find(vertex);
    return group;
}

// Adds each cell's normal to the groups at its corners. All vertices of a group read the same sum,
// so they end up with the same normal.
void computeMeshVertexNormals(const Grid& grid, const std::vector<ZxGeVector3d>& cellNormals,
                              KV_Segment_Set_Data& set) {
    const std::vector<size_t> group = joinEqualNeighbours(grid);
    std::vector<ZxGeVector3d> sums(group.size());
    for (size_t i = 0; i + 1 < grid.rows; ++i)
        for (size_t j = 0; j + 1 < grid.columns; ++j) {
            const size_t corner = i * grid.columns + j;
            size_t groups[] = {group[corner], group[corner + 1], group[corner + grid.columns],
                               group[corner + grid.columns + 1]};
            // Corners that share a group must count the cell once: groups {5, 5, 9, 10} add its
            // normal to 5, 9 and 10. unique drops only adjacent duplicates, hence the sort.
            std::ranges::sort(groups);
            const auto end = std::unique(std::begin(groups), std::end(groups));
            for (auto place = std::begin(groups); place != end; ++place)
                sums[*place] += cellNormals[i * grid.cellColumns() + j];
        }
    set.set_vertex_normals(set.point_count());
    for (size_t vertex = 0; vertex < group.size(); ++vertex)
        set.vertex_normals()[vertex] = toKvPoint(unitOrZero(sums[group[vertex]]));
}

/// A strip for each pair of rows; it is interrupted by hidden cells.
void setGridConnectivity(const Grid& grid, const uint8_t* visibility, KV_Segment_Set_Data& set) {
    std::vector<int32_t> strips;
    // A full row takes two start vertices and four entries for each cell. Hidden cells never need
    // more: a gap costs two entries for a new start but saves four.
    strips.reserve((grid.rows - 1) * (4 * grid.columns - 2));
    const int32_t columns = int32_t(grid.columns);
    int32_t cell = 0;
    for (int32_t row = 0; row + 1 < int32_t(grid.rows); ++row) {
        const int32_t upper = row * columns, lower = upper + columns;
        bool isOpen = false;
        // The last vertex of a strip, just before its segment, is stored as its complement, which
        // can mark vertex 0 too. A second call in a row does nothing, so hidden cells may follow
        // one another.
        const auto close = [&] {
            if (std::exchange(isOpen, false))
                strips[strips.size() - 2] = ~strips[strips.size() - 2];
        };
        // cell advances over hidden cells too, so the segment numbers still match the colours and
        // normals stored by cell.
        for (int32_t j = 1; j < columns; ++j, ++cell) {
            if (visibility && !visibility[cell]) {
                close();
                continue;
            }
            if (!std::exchange(isOpen, true))
                strips.insert(strips.end(), {upper + j - 1, lower + j - 1});
            // Each vertex after the first two completes a triangle and is followed by its segment.
            // A mesh of 2 rows and 3 columns gives 0, 3, 1, 0, 4, 1, 2, 2, ~5, ~3.
            strips.insert(strips.end(), {upper + j, 2 * cell, lower + j, 2 * cell + 1});
        }
        close();
    }
    if (strips.empty())
        return;
    strips.back() = ~strips.back();
    set.set_connectivity(int(strips.size()), strips.data());
}

} // namespace

KvShellResult buildKvMeshData(const KvMeshSource& mesh, GsViewState* view, bool computeNormals) {
    const ZxGiFaceData noFaceData;
    const ZxGiVertexData noVertexData;
    const ZxGiFaceData& faces = mesh.faceData ? *mesh.faceData : noFaceData;
    const ZxGiVertexData& vertices = mesh.vertexData ? *mesh.vertexData : noVertexData;
    const Grid grid{mesh.rows, mesh.columns, mesh.points};
    const size_t count = grid.rows * grid.columns;
    const int triangles = int(2 * grid.cells());

    KvShellResult result;
    result.set = KV_Segment_Set(int(count));
    KV_Segment_Set_Data& set = *result.set.object();
    std::transform(mesh.points, mesh.points + count, set.double_points().begin(), [](const ZxGePoint3d& p) {
        return KV_Point_D{p.x, p.y, p.z};
    });

    // Both triangles of a cell share its normal; 2 * cell and 2 * cell + 1 are the segments that
    // setGridConnectivity writes.
    const auto setSegmentNormals = [&](const ZxGeVector3d* normals) {
        set.set_segment_normals(triangles);
        for (size_t cell = 0; cell < grid.cells(); ++cell)
            set.segment_normals()[2 * cell] = set.segment_normals()[2 * cell + 1] = toKvPoint(normals[cell]);
    };
    const auto setGivenVertexNormals = [&] {
        set.set_vertex_normals(int(count));
        std::transform(vertices.normals(), vertices.normals() + count, set.vertex_normals().begin(), toKvPoint);
    };

    const ColorSourceResolver colors(view, faces.colors(), faces.trueColors());
    // A ribbon with nothing but normals is one strip as it stands.
    if (grid.columns == 2 && faces.normals() && vertices.normals() && !mesh.edgeData && !colors.hasColors() &&
        !faces.visibility() && !vertices.trueColors() && !vertices.mappingCoords(0)) {
        // With two columns the points already zigzag along the ribbon: 0, 1, 2 and 1, 2, 3 are
        // triangles 0 and 1 of cell 0, so no connectivity list is needed.
        setSegmentNormals(faces.normals());
        setGivenVertexNormals();
        return result;
    }

    if (colors.hasColors()) {
        set.set_segment_colors(triangles);
        for (size_t cell = 0; cell < grid.cells(); ++cell)
            set.segment_colors()[2 * cell] = set.segment_colors()[2 * cell + 1] = colors.resolveSourceColor(cell);
    }
    if (colors.hasColors()) {
        for (size_t cell = 0; cell < grid.cells(); ++cell)
            result.faceColors.insert(result.faceColors.end(), 2, colors.colorKind(cell));
        ColorSourceResolver::keepFollowing(result.faceColors);
    }
    // Stays empty only when the host gives no normals of either kind and none are to be computed.
    // computeMeshVertexNormals relies on it being filled whenever computeNormals is set.
    std::vector<ZxGeVector3d> cellNormals;
    if (!faces.normals() && (computeNormals || vertices.normals()))
        cellNormals = computeMeshCellNormals(grid);
    else if (faces.normals())
        cellNormals.assign(faces.normals(), faces.normals() + grid.cells());
    if (!cellNormals.empty())
        setSegmentNormals(cellNormals.data());
    if (vertices.normals())
        setGivenVertexNormals();
    else if (computeNormals)
        computeMeshVertexNormals(grid, cellNormals, set);
    setVertexAttributes(set, result, vertices, count, view);
    setGridConnectivity(grid, faces.visibility(), set);
    return result;
}
