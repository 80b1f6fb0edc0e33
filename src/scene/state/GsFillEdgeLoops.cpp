/*
 * Collects copies of the host's boundary curves, loop by loop, skipping null curves.
 */
#include "scene/state/GsFillEdgeLoops.h"

#include "host/ZxArray.h"
#include "host/ZxGeCurve2d.h"

GsFillEdgeLoops::GsFillEdgeLoops() = default;
GsFillEdgeLoops::~GsFillEdgeLoops() = default;

void GsFillEdgeLoops::addLoop(const ZxArray<ZxGeCurve2d*>& curves) {
    if (curves.isEmpty())
        return;
    Loop& loop = m_loops.emplace_back();
    // The new loop is counted already, and so are ordinary ones: a cut-out after one ordinary loop
    // gets 2.
    loop.tag = m_capturing ? int32_t(m_loops.size()) : 0;
    for (const ZxGeCurve2d* curve : curves)
        if (std::unique_ptr<ZxGeCurve2d> copy{curve ? curve->copy() : nullptr})
            loop.curves.push_back(std::move(copy));
}
