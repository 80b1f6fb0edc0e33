/*
 * Rebuilds the mesh of a wide polyline so that the pieces of its arcs look round at the size they
 * are seen. Attaching measures how far the pieces lie inside their arcs and widens the mesh's box
 * by that; on drawing, meshFor turns this distance into pixels, picks a number of parts and keeps
 * one mesh for each number. The rebuilding reads the coarse vertices back, matches them to the
 * four points of each band and writes new bands whose corners lie on the arc's edges. Whatever
 * fails on the way leaves the coarse mesh in use.
 */
#include "rendernodes/GsFinerBands.h"

#include "drawables/primitives/GsArcChain.h"
#include "drawables/primitives/KvPointSets.h"
#include "render/device/ADrawContext.h"
#include "render/device/BufferBuilders.h"
#include "render/device/IRenderEffect.h"
#include "render/lines/WideLines.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/TraversalState.h"
#include "render/scene/ViewFrustum.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <span>

using namespace VYR::Graphics;
using VYR::Devices::SimpleMesh;
using VYR::Objects::double3;
using VYR::Objects::float3;

namespace {

double3 toVector(const KV_Point_D& p) { return {p.x, p.y, p.z}; }

/// A corner of a band, on the left or the right, so far along its arc.
double3 cornerAt(const GsBandArcs::Arc& arc, double place, bool isLeft) {
    const double3 centre = toVector(arc.centre);
    // The angle and the half width both grow evenly with place: shares of 0.1 and 0.3 give 0.2 in
    // the middle, so the left corner lies at 1.2 times the way out from the centre and the right
    // one at 0.8.
    const double angle = arc.sweep * place, share = arc.startShare + (arc.endShare - arc.startShare) * place;
    const double3 out =
        (toVector(arc.start) - centre) * std::cos(angle) + (toVector(arc.quarter) - centre) * std::sin(angle);
    return centre + out * (isLeft ? 1 + share : 1 - share);
}

/// The two triangles of each band, which may stand in any order; none when something is missing.
std::vector<std::array<uint32_t, 2>> trianglesOfBands(const KV_Segment_Set& points, size_t count) {
    constexpr uint32_t kNone = ~0u;
    std::vector<std::array<uint32_t, 2>> found(count, {kNone, kNone});
    uint32_t triangle = 0;
    forEachSegment(points->connectivity(), 2, [&](int32_t band) {
        // The comparison serves as the index: 0 while the band has no triangle yet, then 1. A
        // negative band becomes a huge size_t and is passed over, but its triangle still counts,
        // as the numbers must match those in the index buffer.
        if (size_t(band) < count)
            found[size_t(band)][found[size_t(band)][0] != kNone] = triangle;
        ++triangle;
    });
    // The second place is filled after the first, so looking at the second is enough.
    const bool isWhole = std::ranges::all_of(found, [](const auto& both) { return both[1] != kNone; });
    return isWhole ? found : std::vector<std::array<uint32_t, 2>>();
}

} // namespace

GsFinerBands::GsFinerBands(std::shared_ptr<const GsBandArcs> arcs, KV_Segment_Set points, const double3& origin)
    : m_arcs(std::move(arcs)), m_points(std::move(points)), m_origin(origin) {}

void GsFinerBands::attach(SimpleMesh& mesh, std::shared_ptr<const GsBandArcs> arcs, const KV_Segment_Set& points,
                          const double3& origin) {
    double sag = 0;
    for (const GsBandArcs::Piece& piece : arcs->pieces) {
        if (piece.arc < 0)
            continue;
        const GsBandArcs::Arc& arc = arcs->arcs[size_t(piece.arc)];
        // The outer edge lies farthest from its chord, so it sets the measure for the whole band.
        const double widest = 1 + std::max(std::abs(arc.startShare), std::abs(arc.endShare));
        const double radius = Length(toVector(arc.start) - toVector(arc.centre)) * widest;
        // Radius less the distance of the chord from the centre: an outer radius of 11 and a piece
        // of 60 degrees give 11 * (1 - cos 30°), about 1.47.
        sag = std::max(sag, radius * (1 - std::cos(arc.sweep * (piece.to - piece.from) / 2)));
    }
    double3 normal;
    if (!arcs->arcs.empty()) {
        const GsBandArcs::Arc& arc = arcs->arcs.front();
        const double3 centre = toVector(arc.centre);
        normal = Normalize(Cross(toVector(arc.start) - centre, toVector(arc.quarter) - centre));
    }
    // Arcs bulge out of the mesh's box, but never out of their plane, which tells what lies on them.
    if (const float* box = mesh.ModelBox(); box && sag > 0) {
        float wider[6];
        for (int i = 0; i < 6; ++i) {
            // The farthest that a vector of length sag in the plane can reach along this axis.
            // With a normal along z the box grows by all of sag in x and y and not at all in z.
            // The max keeps rounding from giving the root of a negative number.
            const double bulge = sag * std::sqrt(std::max(0.0, 1 - normal[i % 3] * normal[i % 3]));
            wider[i] = box[i] + float(i < 3 ? -bulge : bulge);
        }
        mesh.ModelBox(wider);
    }
    // The arcs are moved away here, so everything that reads them has to come before.
    const VYR::Objects::AutoPtr<GsFinerBands> finer = new GsFinerBands(std::move(arcs), points, origin);
    finer->m_sag = sag;
    GsFinerMeshes::attach(mesh, *finer);
}

VYR::Objects::AutoPtr<SimpleMesh> GsFinerBands::meshFor(SimpleMesh& mesh, SimpleMesh*, const ADrawContext& context,
                                                        const TraversalState& state) {
    constexpr double most = 1e9;
    const float* own = mesh.ModelBox();
    // A missing box gives 0, which the test below turns away before anything is divided by it.
    const double size = own ? std::max({own[3] - own[0], own[4] - own[1], own[5] - own[2]}) : 0;
    const SBox3 box = state.PlacedBox();
    if (!(size > 0) || state.OnScreen() || !box.IsBounded())
        return &mesh;
    // Pixels for one unit of the mesh: a box 200 wide seen 800 pixels large gives 4, and a sag of
    // 1.47 then counts as 5.9 pixels. The cap keeps the scale finite very near the eye.
    const double scale = std::min(ViewFrustum(context).PixelSize(box), most) / size;
    const int parts = partsOfChords(m_sag * scale, m_arcs->pieces.size());
    if (parts == 1)
        return &mesh;
    // A reference into the map, so the mesh made below is kept for later draws. A failure leaves
    // null there: the coarse mesh is shown and the next draw tries again.
    VYR::Objects::AutoPtr<SimpleMesh>& made = m_made[parts];
    if (!made)
        made = make(mesh, parts);
    return made ? made : VYR::Objects::AutoPtr<SimpleMesh>(&mesh);
}

VYR::Objects::AutoPtr<SimpleMesh> GsFinerBands::make(const SimpleMesh& coarse, int parts) const {
    VYR::Devices::AVertexBuffer* vertices = coarse.VertexBuffer();
    VYR::Devices::AIndexBuffer* indices = coarse.IndexBuffer();
    const VYR::Devices::AVertexFormat* format = vertices ? vertices->SubBuffer(0)->VertexFormat() : nullptr;
    const auto* position = format ? format->Field(0) : nullptr;
    const auto* band = format ? format->Field(kStrokeUsage) : nullptr;
    const auto* across = format ? format->Field(kStrokeAcrossUsage) : nullptr;
    const auto* words = across ? static_cast<const float*>(vertices->SubBuffer(0)->MapRead()) : nullptr;
    const size_t bands = m_arcs->pieces.size(), size = format ? format->VertexSize() : 0;
    const std::span<const KV_Point_D> points = m_points->double_points();
    // Every index computed below relies on four points and six indices for each band, and on
    // vertices that have the stroke's fields.
    if (!words || !position || !band || !indices || points.size() != bands * 4 || indices->IndexCount() != bands * 6)
        return nullptr;

    const std::vector<std::array<uint32_t, 2>> trianglesOf = trianglesOfBands(m_points, bands);
    if (trianglesOf.empty())
        return nullptr;

    VYR::Devices::VertexBufferBuilder finer(0, vertices->SubBuffer(0)->VertexFormat());
    VYR::Devices::IndexBufferBuilder list;
    std::vector<uint32_t> originals;
    std::vector<float> own(size * 4);
    for (size_t i = 0; i < bands; ++i) {
        const GsBandArcs::Piece& piece = m_arcs->pieces[i];
        // Right, right, left, left. The triangles may have corners of their own.
        const float* corners[4] = {};
        uint32_t triangles[6];
        for (uint32_t k = 0; k < 6; ++k) {
            // A vertex's size counts floats here, not bytes, as do the offsets of its fields.
            const float* const vertex = words + indices->At(trianglesOf[i][k / 3] * 3 + k % 3) * size;
            float3 place;
            std::memcpy(&place, vertex + position->Offset, sizeof place);
            uint32_t corner = 0;
            // Exact comparison is meant: the points are brought to floats relative to the origin
            // just as those of the mesh were. What matches none of the first three is taken as the
            // fourth; of coinciding points the first one wins, so a later one may stay without a
            // vertex.
            while (corner < 3 && !(place == float3(toVector(points[i * 4 + corner]) - m_origin)))
                ++corner;
            corners[corner] = vertex;
            triangles[k] = corner;
        }
        for (const float*& corner : corners) // some lie in one place
            corner = corner ? corner : words + indices->At(trianglesOf[i][0] * 3) * size;
        const auto placeOf = [&](int corner) { return float3(toVector(points[i * 4 + size_t(corner)]) - m_origin); };
        const int count = piece.arc < 0 ? 1 : parts;
        for (int part = 0; part < count; ++part) {
            float3 places[4];
            for (int corner = 0; corner < 4; ++corner) {
                // Corners 0 and 3 lie at the start of the part, 1 and 2 at its end.
                const bool isLeft = corner >= 2, isEnd = corner == 1 || corner == 2;
                // Part 1 of 4 runs from 0.25 to 0.5 of the piece; a straight piece has one part,
                // from 0 to 1.
                const double share = double(part + isEnd) / count;
                const double place = piece.from + (piece.to - piece.from) * share;
                // The ends are cut to meet the neighbours.
                const bool isGiven = piece.arc < 0 || (place <= 0 && !isEnd) || (place >= 1 && isEnd);
                places[corner] = isGiven ? placeOf(corner)
                                         : float3(cornerAt(m_arcs->arcs[size_t(piece.arc)], place, isLeft) - m_origin);
                float* const to = own.data() + size_t(corner) * size;
                // What else there is changes evenly, but for words of colours.
                const float *const start = corners[isLeft ? 3 : 0], *const end = corners[isLeft ? 2 : 1];
                // Copied whole first, so that fields which can't be blended keep the words of the
                // start.
                std::copy_n(start, size, to);
                for (const VYR::Devices::VertexField& field : format->Fields())
                    for (uint32_t word = field.Offset; field.Type <= 3 && word <= field.Offset + field.Type; ++word)
                        to[word] = start[word] + (end[word] - start[word]) * float(share);
                // Overwrites the blended position, which would lie on the chord.
                std::memcpy(to + position->Offset, &places[corner], sizeof places[corner]);
            }
            // The sum of the right and the left edge. It needs the places of all four corners,
            // hence the second loop over them.
            const float3 way = places[1] - places[0] + places[2] - places[3];
            const auto base = uint32_t(finer.VertexCount());
            for (int corner = 0; corner < 4; ++corner) {
                float* const to = own.data() + size_t(corner) * size;
                // 3 - corner is the one across the band at the same end: 0 and 3 face each other,
                // as do 1 and 2.
                const float3 over = places[3 - corner] - places[corner];
                std::memcpy(to + band->Offset, &way, sizeof way);
                std::memcpy(to + across->Offset, &over, sizeof over);
                to[across->Offset + 3] = corner == 1 || corner == 2 ? 1.0f : -1.0f;
            }
            finer.AddFloats(own.data(), uint32_t(own.size()));
            // The corners come in the order of the coarse triangles, so each new one keeps its
            // winding.
            for (const uint32_t corner : triangles)
                list.Add(base + corner);
            // Two triangles were added, and each is entered under the number of the coarse one it
            // stands for.
            originals.insert(originals.end(), trianglesOf[i].begin(), trianglesOf[i].end());
        }
    }
    const auto madeVertices = finer.ToVertexBuffer(nullptr);
    const auto madeIndices = list.ToIndexBuffer(nullptr, false);
    if (!madeVertices || !madeIndices)
        return nullptr;
    const VYR::Objects::AutoPtr<SimpleMesh> mesh =
        new SimpleMesh(coarse.TypeWord(), madeVertices.Get(), madeIndices.Get(), coarse.ModelBox());
    mesh->PiecesOf(std::move(originals));
    return mesh;
}
