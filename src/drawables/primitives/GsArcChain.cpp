/*
 * Keeps a polyline together with the centre of the arc behind each curved segment, so that chords
 * can be cut finer when seen larger. The constructor finds the centres, the deepest sag of a chord
 * and the box. SampleCount turns a size in pixels into a number of points, and Tessellate gets the
 * number of parts per chord back from it.
 */
#include "drawables/primitives/GsArcChain.h"

#include <algorithm>
#include <cmath>
#include <optional>

using VYR::Objects::double3;

namespace {

double3 toVector(const KV_Point_D& p) { return {p.x, p.y, p.z}; }

/// Of the circle through three points; none when they lie on one line.
std::optional<double3> centreOf(const double3& a, const double3& b, const double3& c) {
    const double3 u = b - a, v = c - a, normal = Cross(u, v);
    const double area = Dot(normal, normal);
    // The limit grows with the lengths of both sides, so the test is about the angle and not the
    // scale. Coinciding points give 0 > 0 and so have no centre either.
    if (!(area > 1e-24 * Dot(u, u) * Dot(v, v)))
        return std::nullopt;
    return a + (Cross(normal, u) * Dot(v, v) + Cross(v, normal) * Dot(u, u)) * (1 / (2 * area));
}

} // namespace

GsArcChain::GsArcChain(KV_Segment_Set points, std::span<const Arc> arcs) : m_points(std::move(points)) {
    const std::span<const KV_Point_D> all = m_points->double_points();
    m_centres.reserve(all.size());
    for (const KV_Point_D& point : all) {
        // A point as its own centre marks the segment as straight until an arc replaces it.
        m_centres.push_back(toVector(point));
        m_box.IncludePoint(m_centres.back());
    }
    for (const Arc& arc : arcs) {
        for (size_t i = arc.first; i < arc.end && arc.end - arc.first > 1; ++i) {
            // The first chord has no point before it and looks ahead instead: for an arc from 3 to
            // 5, both segment 3 and segment 4 use points 3, 4 and 5.
            const size_t from = i > arc.first ? i - 1 : i;
            const std::optional<double3> centre =
                centreOf(toVector(all[from]), toVector(all[from + 1]), toVector(all[from + 2]));
            if (!centre)
                continue;
            m_centres[i] = *centre;
            const double3 a = toVector(all[i]) - *centre, b = toVector(all[i + 1]) - *centre;
            // Radius less the distance from the centre to the chord's middle: a chord of 60
            // degrees at radius 10 gives 10 - 8.66 = 1.34.
            m_sag = std::max(m_sag, Length(a) - Length(a + b) / 2);
            ++m_chords;
        }
        // The arc bulges beyond its chords, so its own box has to be added to that of the points.
        m_box.IncludeBox(VYR::Objects::CircleArc<double>(
                             toVector(all[arc.first]), toVector(all[(arc.first + arc.end) / 2]), toVector(all[arc.end]))
                             .ModelBox());
    }
}

int GsArcChain::SampleCount(double pixels) const {
    const double3 sides = m_box.mMax - m_box.mMin;
    const double size = std::max({sides.x, sides.y, sides.z});
    const auto points = m_centres.size();
    const int parts = size > 0 ? partsOfChords(m_sag * pixels / size, points) : 1;
    return int(points) + (parts - 1) * m_chords;
}

bool GsArcChain::Tessellate(VYR::Objects::ListOfPoints3D<double>& out, int count) const {
    const std::span<const KV_Point_D> all = m_points->double_points();
    // The reverse of SampleCount: 10 points with 4 chords in 4 parts make 22, and 1 + (22 - 10) /
    // 4 is 4 again. A count of 0 leaves the chords whole.
    const int parts = m_chords > 0 ? 1 + std::max(0, count - int(all.size())) / m_chords : 1;
    out.push_back(toVector(all.front()));
    for (size_t i = 0; i + 1 < all.size(); ++i) {
        const double3 &centre = m_centres[i], end = toVector(all[i + 1]);
        const double3 a = toVector(all[i]) - centre, b = end - centre;
        const double angle = a == double3() ? 0 : std::atan2(Length(Cross(a, b)), Dot(a, b));
        for (int part = 1; part < parts && angle > 0; ++part) {
            const double share = double(part) / parts;
            // Weights both radii by sines, which keeps the point on the circle and the steps equal
            // in angle.
            out.push_back(centre +
                          (a * std::sin((1 - share) * angle) + b * std::sin(share * angle)) * (1 / std::sin(angle)));
        }
        out.push_back(end);
    }
    return true;
}

int partsOfChords(double sag, size_t chords) {
    constexpr double shown = 0.25;   // pixels
    constexpr size_t most = 1 << 18; // chords: a circle is round up to a million times nearer
    int parts = 1;
    // Four times the parts leave a sixteenth of the sag: 5 pixels become 0.31 and then 0.02, so
    // the answer is 16.
    for (; sag > shown && size_t(parts) * 4 * chords <= most; sag /= 16)
        parts *= 4;
    return parts;
}
