#pragma once

#include "older/KV_Matrix.h"
#include "older/KV_Values.h"

#include <cstdint>
#include <vector>

/// The arcs of a wide polyline whose bands are its chords, so that more of them can be made when it is seen from near.
/// By value.
struct GsBandArcs {
    struct Arc {
        KV_Point_D centre, start, quarter; ///< the middle of the band at its start, and a quarter of a turn later
        double sweep = 0;
        double startShare = 0, endShare = 0; ///< how far the left side lies outside of the middle, in radii
    };
    /// What a band covers of its arc, if it belongs to one.
    struct Piece {
        int32_t arc = -1;
        double from = 0, to = 0;
    };

    std::vector<Arc> arcs;
    std::vector<Piece> pieces; ///< one for each band

    void transformBy(const KV_Matrix& matrix) {
        for (Arc& arc : arcs)
            for (KV_Point_D* point : {&arc.centre, &arc.start, &arc.quarter})
                matrix->transform(1, point, point);
    }
};
