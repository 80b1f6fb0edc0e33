#pragma once

#include "common/GsPtr.h"
#include "twod/GsFillEdgeLoops.h"

#include "drawables/GsBounds.h"

class ZxGiFill;

/// What a filled area is made of: its boundary and what lies inside. Shared by the fill and its render nodes; read only
/// once it is recorded.
class GsFillData : public GsRefCounted {
public:
    /// The data of a fill of this kind. None are made yet: the collector draws the lines and faces
    /// of an area itself.
    static GsPtr<GsFillData> create(const ZxGiFill& fill, GsPtr<GsFillEdgeLoops> loops);

    /// In the plane of the boundary; empty without any curve.
    GsBounds bounds() const;
    const GsFillEdgeLoops& edgeLoops() const noexcept { return *m_loops; }

    double deviation = 1.0; ///< that the boundary may be drawn with

protected:
    explicit GsFillData(GsPtr<GsFillEdgeLoops> loops) : m_loops(std::move(loops)) {}

private:
    GsPtr<GsFillEdgeLoops> m_loops;
};
