/*
 * Gives the box of a fill's boundary, flat at z 0, by adding up the bound blocks of its curves;
 * create() returns null for every fill.
 */
#include "twod/GsFillData.h"

#include "host/ZxGeCurve2d.h"

GsPtr<GsFillData> GsFillData::create(const ZxGiFill&, GsPtr<GsFillEdgeLoops>) { return nullptr; }

GsBounds GsFillData::bounds() const {
    GsBounds box;
    for (const GsFillEdgeLoops::Loop& loop : m_loops->loops())
        for (const std::unique_ptr<ZxGeCurve2d>& curve : loop.curves) {
            ZxGePoint2d min, max;
            curve->boundBlock().getMinMaxPoints(min, max);
            box.add({{min.x, min.y, 0}, {max.x, max.y, 0}});
        }
    return box;
}
