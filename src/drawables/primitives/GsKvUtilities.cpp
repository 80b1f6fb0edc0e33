#include "drawables/primitives/GsKvUtilities.h"

#include "older/KV_Segment_Set.h"
#include "older/KV_Shader.h"

#include <algorithm>

void setKvConnectivity(KV_Segment_Set& set, int32_t length, const int32_t* words, bool flag) {
    if (set)
        set.writable().set_connectivity(length, words, true, flag);
}

int32_t connectivityMaxSegmentIndex(const KV_Segment_Set& set) {
    int32_t most = -1;
    const std::span<const int32_t> list = set ? set->connectivity() : std::span<const int32_t>();
    for (size_t i = 0; i < list.size();) {
        ++i; // the run's start
        bool last = false;
        while (!last && i + 1 < list.size()) {
            last = list[i] < 0;
            most = std::max(most, list[i + 1] < 0 ? ~list[i + 1] : list[i + 1]);
            i += 2;
        }
        if (!last)
            break;
    }
    return most;
}

bool hasExtendedMaterialData(const KV_Shader& material) { return material && material->extended; }

GsColorValue colorFromUnitFloats(double red, double green, double blue, double alpha) {
    const auto byte = [](double part) { return uint8_t(part > 0 ? std::min(part * 255, 255.0) : 0); };
    return GsColorValue::trueColor(byte(red), byte(green), byte(blue), byte(alpha));
}
