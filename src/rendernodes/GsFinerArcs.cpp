/*
 * Splits the chords of arcs in a line strip into shorter ones that end on the arcs. The
 * constructor finds a centre for each segment, attach measures how far the chords lie inside their
 * arcs and passes that to GsFinerChords, which calls make with a number of parts when a finer
 * strip is wanted. A straight segment has its own start as its centre, and both attach and make
 * tell it by that.
 */
#include "rendernodes/GsFinerArcs.h"

#include "render/meshes/MeshMaker.h"
#include "render/meshes/SimpleMesh.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

using VYR::Devices::SimpleMesh;
using VYR::Objects::double3;

namespace {

double3 toVector(const KV_Point_D& p) { return {p.x, p.y, p.z}; }

/// Of the circle through three points; none when they lie on one line.
std::optional<double3> centreOf(const double3& a, const double3& b, const double3& c) {
    const double3 u = b - a, v = c - a, normal = Cross(u, v);
    const double area = Dot(normal, normal);
    // Both sides are squares of lengths, so scale doesn't matter: the sine of the angle at a must
    // exceed 1e-12. Written with a negation to turn away coinciding points and NaN too.
    if (!(area > 1e-24 * Dot(u, u) * Dot(v, v)))
        return std::nullopt;
    return a + (Cross(normal, u) * Dot(v, v) + Cross(v, normal) * Dot(u, u)) * (1 / (2 * area));
}

} // namespace

GsFinerArcs::GsFinerArcs(KV_Segment_Set points, const std::vector<Arc>& arcs) : m_points(std::move(points)) {
    const std::span<const KV_Point_D> all = m_points->double_points();
    m_centres.reserve(all.size());
    for (const KV_Point_D& point : all)
        m_centres.push_back(toVector(point));
    for (const Arc& arc : arcs)
        for (size_t i = arc.first; i < arc.end && arc.end - arc.first > 1; ++i) {
            // The first segment looks ahead for its third point, the others look back, so from + 2
            // stays within arc.end. An arc of one segment has just two points and stays straight.
            const size_t from = i > arc.first ? i - 1 : i;
            m_centres[i] =
                centreOf(toVector(all[from]), toVector(all[from + 1]), toVector(all[from + 2])).value_or(m_centres[i]);
        }
}

void GsFinerArcs::attach(SimpleMesh& mesh, const KV_Segment_Set& points, const std::vector<Arc>& arcs) {
    const VYR::Objects::AutoPtr<GsFinerArcs> finer = new GsFinerArcs(points, arcs);
    const std::span<const KV_Point_D> all = points->double_points();
    double sag = 0;
    double3 normal;
    for (size_t i = 0; i + 1 < all.size(); ++i) {
        const double3 a = toVector(all[i]) - finer->m_centres[i], b = toVector(all[i + 1]) - finer->m_centres[i];
        if (a == double3())
            continue;
        // Radius less the distance of the chord's middle from the centre: a quarter of a circle of
        // radius 1 gives 1 - 0.707 = 0.293.
        sag = std::max(sag, Length(a) - Length(a + b) / 2);
        normal = Normalize(Cross(a, b));
    }
    if (sag > 0)
        GsFinerChords::attach(mesh, *finer, all.size(), sag, normal);
}

VYR::Objects::AutoPtr<SimpleMesh> GsFinerArcs::make(const SimpleMesh& coarse, int parts) const {
    const std::span<const KV_Point_D> all = m_points->double_points();
    VYR::Graphics::MeshMaker finer;
    std::vector<uint32_t> originals;
    finer.Points.push_back(toVector(all.front()));
    for (size_t i = 0; i + 1 < all.size(); ++i) {
        const double3 &centre = m_centres[i], end = toVector(all[i + 1]);
        const double3 a = toVector(all[i]) - centre, b = end - centre;
        const double angle = a == double3() ? 0 : std::atan2(Length(Cross(a, b)), Dot(a, b));
        for (int part = 1; part < parts && angle > 0; ++part) {
            const double share = double(part) / parts;
            // Weighting by sines keeps the radius: halfway along a quarter both weights are 0.707.
            finer.Points.push_back(centre + (a * std::sin((1 - share) * angle) + b * std::sin(share * angle)) *
                                                (1 / std::sin(angle)));
        }
        finer.Points.push_back(end);
        // A strip has one segment fewer than points, so the segments just added get i: a straight
        // one and an arc in 4 parts give 0, 1, 1, 1, 1.
        originals.resize(finer.Points.size() - 1, uint32_t(i));
    }
    const VYR::Objects::AutoPtr<SimpleMesh> mesh = finer.Make(nullptr, VYR::Objects::kLineStrip, toVector(all.front()));
    if (mesh) {
        mesh->ModelBox(coarse.ModelBox());
        mesh->PiecesOf(std::move(originals));
    }
    return mesh;
}
