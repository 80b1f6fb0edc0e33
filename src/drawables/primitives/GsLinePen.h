#pragma once

#include <cstdint>

class GsLinetypeNode;

/// What an entity's lines are drawn with in the place that is being drawn. Main thread.
struct GsLinePen {
    const GsLinetypeNode* linetype = nullptr; ///< asked while it is in force, later only compared; null: no gaps
    uint64_t dashes = 0;                      ///< linetypes change under their names
    float scale = 1;                          ///< of the dashes
    bool runsOn = false, isLoop = false;      ///< they go on over corners, round a loop
    float width = 0;                          ///< in pixels; 0: a thin line, whatever its weight
    int32_t weight = 0;                       ///< from which the width comes on other devices, too; 0: it is given

    bool operator==(const GsLinePen&) const = default;
};
