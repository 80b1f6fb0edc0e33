#pragma once

#include "common/GsPtr.h"
#include "host/ZxGePoint3d.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

class GsPolyline;
class ZxGeVector3d;
class ZxGiCommonDraw;

// Polylines of host entities, for both ways of capture.

/// A polyline as the capture hands it on.
struct CapturedPolyline {
    uint32_t count = 0;
    const ZxGePoint3d* points = nullptr;
    const ZxGeVector3d* normal = nullptr; ///< null: the Z axis
    int64_t baseMarker = -1;              ///< of the first segment; negative for none
    bool isCurve = false;                 ///< one piece of a curve
    bool endToEnd = false;                ///< a linetype runs on across the vertices
    const int64_t* markers = nullptr;     ///< one a vertex, may be null
    const uint8_t* arcFlags = nullptr;    ///< non-zero at i: vertices i-1, i, i+1 lie on an arc; may be null
};

/// Hands on the drawables of a polyline: one, or more when some of its vertices lie on arcs. An overridden marker
/// stands for those of all segments.
void makePolylinePieces(const ZxGiCommonDraw& draw, const CapturedPolyline& polyline, uint32_t drawFlags,
                        std::optional<int64_t> overriddenMarker, const std::function<void(GsPtr<GsPolyline>)>& use);

/// All points of the polyline, those along its arcs as well.
std::vector<ZxGePoint3d> pointsWithArcs(const ZxGiCommonDraw& draw, const CapturedPolyline& polyline);
