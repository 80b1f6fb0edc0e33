#pragma once

#include "drawables/primitives/GsPolyline.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <vector>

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
    bool isUndashed = false;              ///< it would, but for now there is none
    bool isLetter = false;                ///< has no linetype
    bool hasWalls = false;                ///< whose corners its arcs keep
    const int64_t* markers = nullptr;     ///< one a vertex, may be null
    const uint8_t* arcFlags = nullptr;    ///< non-zero at i: vertices i-1, i, i+1 lie on an arc; may be null
    const std::vector<GsArcChain::Arc>* arcs = nullptr; ///< whose chords are among the segments; may be null
};

/// Whether some of its vertices lie on arcs.
inline bool hasArcs(const CapturedPolyline& polyline) {
    const uint8_t* flags = polyline.arcFlags;
    return flags && std::any_of(flags, flags + polyline.count - 1, [](uint8_t flag) { return flag != 0; });
}
/// The drawables of a polyline with arcs.
std::vector<GsPtr<GsPolyline>> makeArcPieces(const ZxGiCommonDraw& draw, const CapturedPolyline& polyline,
                                             uint32_t drawFlags);
/// What a polyline without arcs says beside its points. An overridden marker stands for those of all segments.
struct StraightPiece {
    StraightPiece(const CapturedPolyline& polyline, std::optional<int64_t> overriddenMarker);
    uint32_t primitiveFlags = 0;
    int64_t baseMarker = -1;
};
/// Its drawable.
GsPtr<GsPolyline> makeStraightPiece(const CapturedPolyline& polyline, uint32_t drawFlags,
                                    std::optional<int64_t> overriddenMarker);

/// Hands on the drawables of any polyline.
template <typename Use>
void makePolylinePieces(const ZxGiCommonDraw& draw, const CapturedPolyline& polyline, uint32_t drawFlags,
                        std::optional<int64_t> overriddenMarker, const Use& use) {
    if (!hasArcs(polyline))
        return use(makeStraightPiece(polyline, drawFlags, overriddenMarker));
    for (GsPtr<GsPolyline>& piece : makeArcPieces(draw, polyline, drawFlags))
        use(std::move(piece));
}

/// All points of the polyline, those along its arcs as well.
std::vector<ZxGePoint3d> pointsWithArcs(const ZxGiCommonDraw& draw, const CapturedPolyline& polyline);
