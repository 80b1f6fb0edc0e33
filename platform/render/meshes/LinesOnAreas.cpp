/*
 * Gives a mesh of lines a copy in which each vertex carries the number of a plane, so that
 * straight lines can be treated by a plane of their own and the rest by that of the whole mesh.
 * LinesOnAreas decides whether this is worthwhile and keeps the copy attached to the mesh. Place
 * makes it in two passes over the items: the first collects planes and numbers the items, the
 * second writes these numbers into the widened vertices.
 */
#include "render/meshes/LinesOnAreas.h"

#include "render/lines/WideLines.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/SeenPlanes.h"
#include "render/meshes/SimpleMesh.h"

#include <bit>

namespace VYR::Devices {

namespace {

// Belongs to a mesh; copies of that make their own.
struct Placed final : public IDelete {
    Placed(std::uint32_t version, AutoPtr<SimpleMesh> mesh) : version(version), mesh(std::move(mesh)) {}

    const std::uint32_t version;    // of the vertices that it was made from
    const AutoPtr<SimpleMesh> mesh; // null: none of the lines is straight
};

// With a plane for each straight line.
AutoPtr<SimpleMesh> Place(const SimpleMesh& mesh) {
    const MeshReader reader(mesh.VertexBuffer(), mesh.IndexBuffer());
    if (!reader)
        return nullptr;
    std::vector<SimpleMesh::Item> items = mesh.Items();
    // A mesh without items is treated as a single one that begins at 0, so that the passes below
    // need no case of their own for it.
    if (items.empty()) {
        items.push_back({0, {}, mesh.IsOneShape(), (mesh.TypeWord() & Graphics::kCoversOnce) != 0});
        std::copy_n(mesh.ModelBox(), 6, items.front().box);
    }
    const auto forEachPoint = [&](std::size_t item, const auto& f) {
        // An item ends where the next begins, so items have to be in ascending order; the last one
        // has no upper limit.
        const std::uint32_t end = item + 1 < items.size() ? items[item + 1].first : ~0u;
        const auto both = [&](std::uint32_t, std::uint32_t a, std::uint32_t b) { return f(a), f(b), true; };
        reader.Segments(kLineList, both, items[item].first, end);
    };
    // In the order of the lines, for some passes draw one plane after the other.
    const auto planes = std::make_shared<std::vector<FlatPlace>>();
    const FlatPlace* const ofAll = mesh.Plane();
    std::vector<double3> points;
    bool isAnyStraight = false, isLatestStraight = true;
    for (std::size_t i = 0; i < items.size(); ++i) {
        points.clear();
        SBox3 box;
        forEachPoint(i, [&](std::uint32_t point) {
            points.emplace_back(reader.Position(point));
            box.IncludePoint(points.back());
        });
        if (points.empty())
            continue;
        const auto own = FlatPlace::OfThing(box, static_cast<std::uint32_t>(points.size()),
                                            [&](std::uint32_t point) { return points[point]; });
        const bool isStraight = own && !(own->way == double3());
        if (!isStraight && !ofAll)
            continue;
        // Neighbours that aren't straight share one entry for the common plane: straight, other,
        // other, straight makes three planes and the numbers 1, 2, 2, 3.
        if (isStraight || isLatestStraight)
            planes->push_back(isStraight ? *own : *ofAll);
        // Taken after the push, so that the numbers begin at 1.
        items[i].plane = static_cast<std::uint32_t>(planes->size());
        isAnyStraight = isAnyStraight || isStraight;
        isLatestStraight = isStraight;
    }
    if (!isAnyStraight)
        return nullptr;

    const AutoPtr<AVertexFormat> format = Graphics::WithNumber(*mesh.VertexFormat(), kPlaneUsage);
    const std::size_t size = format->VertexSize();
    std::vector<std::uint32_t> words(reader.VertexCount() * size);
    for (std::size_t point = 0; point < reader.VertexCount(); ++point)
        std::copy_n(reader.Words(static_cast<std::uint32_t>(point)), size - 1, &words[point * size]);
    for (std::size_t i = 0; i < items.size(); ++i)
        forEachPoint(i, [&](std::uint32_t point) {
            // The number is the last word of a vertex, stored as a float: with 5 words each, point
            // 2 has it in word 14. Points that no line uses keep 0.
            words[(point + 1) * size - 1] = std::bit_cast<std::uint32_t>(static_cast<float>(items[i].plane));
        });
    const AutoPtr<AVertexBuffer> vertices = new AVertexBuffer(
        format.Get(), reader.VertexCount(), static_cast<std::uint32_t>(words.size()), words.data(), 0, 3, 2);
    AutoPtr<SimpleMesh> placed = Graphics::CopyOfLines(mesh);
    placed->VertexBuffer(vertices.Get());
    placed->PlanesOfParts(planes);
    placed->Items([items = std::move(items)] { return items; });
    return placed;
}

} // namespace

SimpleMesh& LinesOnAreas(SimpleMesh& mesh, const SeenPlanes& planes, const Matrix4<double>& world) {
    // Having planes of parts already, a copy made here comes back as it is when it is passed in
    // again.
    if (!planes.HaveAreas() || mesh.PrimitiveType() != kLineList || mesh.PlanesOfParts() || !mesh.ModelBox() ||
        mesh.StreamCount() != 1)
        return mesh;
    const FlatPlace* ofAll = mesh.Plane();
    const bool isStraight = ofAll && !(ofAll->way == double3()); // it finds its plane by itself
    if (isStraight || !planes.HaveAreas(mesh, world))
        return mesh;
    static const UString* const key = Intern(L"LinesOnAreas");
    auto* known = static_cast<const Placed*>(mesh.DeleteAttachment(key));
    // A Placed without a mesh is kept as well, so that lines with no straight one among them
    // aren't searched again until their vertices change.
    if (const std::uint32_t version = mesh.VertexBuffer()->Version(); !known || known->version != version) {
        auto made = std::make_unique<Placed>(version, Place(mesh));
        known = made.get();
        mesh.AddDeleteAttachment(key, std::move(made));
    }
    return known->mesh ? *known->mesh : mesh;
}

} // namespace VYR::Devices
