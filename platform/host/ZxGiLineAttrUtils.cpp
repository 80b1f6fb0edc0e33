/*
 * Converts line weights to steps and back through one table, which must stay ascending for the
 * search to work.
 */
#include "host/ZxGiLineAttrUtils.h"

namespace {
constexpr int steps = 24;
constexpr int weights[steps] = {0,  5,  9,  13, 15, 18,  20,  25,  30,  35,  40,  50,
                                53, 60, 70, 80, 90, 100, 106, 120, 140, 158, 200, 211};
} // namespace

int zxgiIndexToLineWeight(int index) { return index >= 1 && index <= steps ? weights[index - 1] : 0; }

int zxgiLineWeightToIndex(int weight) {
    if (weight < 0)
        return 0;
    int index = 1;
    // Climbs while the next weight is at least as near: 7 lies 2 from both 5 and 9 and gets step
    // 3.
    while (index < steps && weight - weights[index - 1] >= weights[index] - weight)
        ++index;
    return index;
}
