/*
 * Walks a connectivity list run by run to find the highest segment index.
 */
#include "drawables/primitives/GsKvUtilities.h"

#include "older/KV_Segment_Set.h"
#include "older/KV_Shader.h"

#include <algorithm>

int32_t connectivityMaxSegmentIndex(const KV_Segment_Set& set) {
    int32_t most = -1;
    const std::span<const int32_t> list = set ? set->connectivity() : std::span<const int32_t>();
    for (size_t i = 0; i < list.size();) {
        ++i; // the run's start
        bool last = false;
        while (!last && i + 1 < list.size()) {
            last = list[i] < 0;
            // The list's last index is stored inverted, so it is turned back before comparing: 0,
            // ~1, 0, 2, ~3, ~1 gives 1.
            most = std::max(most, list[i + 1] < 0 ? ~list[i + 1] : list[i + 1]);
            i += 2;
        }
        if (!last)
            break;
    }
    return most;
}
