/*
 * Chooses the fill data by the runtime class of the host's fill; one that is neither pattern nor
 * gradient becomes an area of one colour. The base constructor then walks the loops once for the
 * reference point and the bounds. Neither is worked out again, so the loops must be complete
 * before.
 */
#include "fills/GsFillData.h"

#include "fills/GsGradientFillData.h"
#include "fills/GsHatchTesseData.h"
#include "host/ZxGeCurve2d.h"
#include "host/ZxGiGradientFill.h"
#include "host/ZxGiHatchPattern.h"

using namespace VYR::Objects;

GsPtr<GsFillData> GsFillData::create(const ZxGiFill& fill, GsPtr<GsFillEdgeLoops> loops) {
    if (const auto* pattern = dynamic_cast<const ZxGiHatchPattern*>(&fill))
        return new GsHatchTesseData(*pattern, std::move(loops));
    if (const auto* gradient = dynamic_cast<const ZxGiGradientFill*>(&fill))
        return new GsGradientFillData(*gradient, std::move(loops));
    return new GsGradientFillData(std::move(loops));
}

GsFillData::GsFillData(GsPtr<GsFillEdgeLoops> loops) : m_loops(std::move(loops)) {
    bool isFirst = true;
    for (const GsFillEdgeLoops::Loop& loop : m_loops->loops())
        for (const GsFillEdgeLoops::Piece& piece : loop.pieces) {
            ZxGePoint2d from, to;
            if (std::exchange(isFirst, false)) {
                ZxGeInterval interval;
                // Only the first piece counts: one from (0, 0) to (10, 4) gives (5, 2).
                piece.curve->getInterval(interval, from, to);
                // A float, so that meshes lie exactly relative to it.
                m_referencePoint = {(float(from.x) + float(to.x)) * 0.5f, (float(from.y) + float(to.y)) * 0.5f, 0};
            }
            // Both points are reused, now as corners of the curve's box.
            piece.curve->boundBlock().getMinMaxPoints(from, to);
            m_bounds.IncludePoint({from.x, from.y, 0});
            m_bounds.IncludePoint({to.x, to.y, 0});
        }
}
GsFillData::~GsFillData() = default;
