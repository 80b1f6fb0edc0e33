/*
 * Makes one loop from each set of host curves. Closed curves stand by themselves as rings, while
 * the others are chained in the given order, turned round where that joins better, with straight
 * segments in the gaps.
 */
#include "fills/GsFillEdgeLoops.h"

#include "host/ZxArray.h"
#include "host/ZxGeLineSeg2d.h"

#include <cmath>

namespace {

struct Ends {
    ZxGePoint2d from, to;
};

/// In the order of the loop.
Ends endsOf(const GsFillEdgeLoops::Piece& piece) {
    ZxGeInterval interval;
    Ends ends;
    piece.curve->getInterval(interval, ends.from, ends.to);
    if (piece.isReversed)
        std::swap(ends.from, ends.to);
    return ends;
}

/// Far from the origin neighbouring numbers lie further apart.
bool isGap(const ZxGePoint2d& a, const ZxGePoint2d& b) {
    // At (1e6, 1e6) the limit is about 2e-7, near the origin 1e-10.
    return a.distanceTo(b) > 1e-10 + 1e-13 * (std::abs(a.x) + std::abs(a.y));
}

/// Hosts draw some pieces the other way round.
void orient(GsFillEdgeLoops::Piece& first, GsFillEdgeLoops::Piece& second) {
    const Ends one = endsOf(first), other = endsOf(second);
    const auto distance = [&](const ZxGePoint2d& p) {
        return std::min(p.distanceTo(other.from), p.distanceTo(other.to));
    };
    // A first piece from (5, 0) to (0, 0) before one that starts at (5, 0) is reversed: its start
    // is the nearer end.
    first.isReversed = isGap(one.from, one.to) && distance(one.from) < distance(one.to);
}

} // namespace

GsFillEdgeLoops::GsFillEdgeLoops() = default;
GsFillEdgeLoops::~GsFillEdgeLoops() = default;

void GsFillEdgeLoops::addLoop(const ZxArray<ZxGeCurve2d*>& curves) {
    if (curves.isEmpty())
        return;
    Loop& loop = m_loops.emplace_back();
    // The new loop is already counted, so a cut-out never gets 0; the second loop gets 2.
    loop.tag = m_capturing ? int32_t(m_loops.size()) : 0;
    std::vector<Piece> chain;
    for (const ZxGeCurve2d* curve : curves)
        if (std::unique_ptr<ZxGeCurve2d> copy{curve ? curve->copy() : nullptr}) {
            const bool isRing = copy->isClosed();
            (isRing ? loop.pieces : chain).push_back({std::move(copy), false, isRing});
        }
    if (chain.empty())
        return;

    if (chain.size() > 1)
        orient(chain[0], chain[1]);
    const ZxGePoint2d start = endsOf(chain[0]).from;
    ZxGePoint2d end = start;
    const auto closeGap = [&](const ZxGePoint2d& to) {
        if (isGap(end, to))
            loop.pieces.push_back({std::make_unique<ZxGeLineSeg2d>(end, to), false, false});
    };
    for (Piece& piece : chain) {
        if (&piece != &chain[0]) {
            const Ends ends = endsOf(piece);
            // A piece whose start already touches the chain is never turned.
            piece.isReversed = end.distanceTo(ends.to) < end.distanceTo(ends.from) && isGap(end, ends.from);
            closeGap(endsOf(piece).from);
        }
        end = endsOf(piece).to;
        loop.pieces.push_back(std::move(piece));
    }
    // Joins the last end to the start of the chain.
    closeGap(start);
}
