#pragma once

#include "common/GsBounds.h"
#include "older/KV_Matrix.h"
#include "render/geometry/AModel.h"

// What points and curves, kept as the render library's models, have in common.

inline GsBounds toBounds(const VYR::Objects::SBox3& box) {
    if (box.IsEmpty())
        return {};
    return {{box.mMin.x, box.mMin.y, box.mMin.z}, {box.mMax.x, box.mMax.y, box.mMax.z}};
}

inline bool changesNothing(const KV_Matrix& matrix) { return !matrix || matrix->flags() == 0; }
