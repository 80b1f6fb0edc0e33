#pragma once

#include "older/KV_Segment_Set.h"
#include "render/geometry/Curve.h"

#include <span>
#include <vector>

/// A line some of whose segments are the chords of arcs, as a curve: the larger it is seen, the more parts on the arc
/// stand in place of a chord. All points that it is made of stay. Any thread.
class GsArcChain final : public VYR::Objects::Curve<double> {
public:
    /// Its chords, from one segment up to another one; two at least, which tell the circle.
    struct Arc {
        size_t first, end;
    };
    GsArcChain(KV_Segment_Set points, std::span<const Arc> arcs);

    VYR::Objects::SBox3 ModelBox() const override { return m_box; }
    int SampleCount(double pixels = 0) const override;
    bool Tessellate(VYR::Objects::ListOfPoints3D<double>& out, int count = 0) const override;

private:
    const KV_Segment_Set m_points;
    std::vector<VYR::Objects::double3> m_centres; ///< of each segment's arc; those of a straight one: its start
    int m_chords = 0;
    double m_sag = 0; ///< how far they lie inside their arcs at most
    VYR::Objects::SBox3 m_box;
};

/// How many parts a chord must have to seem round when it lies so many pixels inside its arc: 1, 4, 16 and so on, but
/// no more than a mesh with so many chords can do with.
int partsOfChords(double sag, size_t chords);
