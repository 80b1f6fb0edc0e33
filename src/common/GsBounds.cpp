#include "common/GsBounds.h"

#include "host/ZxGeMatrix3d.h"
#include "older/KV_Matrix.h"

#include <algorithm>

void GsBounds::transformBy(const KV_Matrix* matrix) noexcept {
    if (isEmpty() || !matrix || !*matrix || (*matrix)->flags() == 0)
        return;
    const KV_Matrix_Data& m = *matrix->get();
    GsBounds box;
    for (int out = 0; out < 3; ++out) {
        box.min[out] = box.max[out] = m.element(3, out);
        for (int in = 0; in < 3; ++in) {
            const double a = m.element(in, out) * min[in];
            const double b = m.element(in, out) * max[in];
            box.min[out] += std::min(a, b);
            box.max[out] += std::max(a, b);
        }
    }
    copy(box);
}

bool GsBounds::operator==(const GsBounds& other) const noexcept {
    if (isEmpty() || other.isEmpty())
        return isEmpty() && other.isEmpty();
    return min == other.min && max == other.max;
}
