#include "common/GsBounds.h"

#include "host/ZxGeMatrix3d.h"
#include "older/KV_Matrix.h"

#include <algorithm>
#include <bit>

namespace {

constexpr uint64_t allBits = ~uint64_t(0);

} // namespace

GsBounds::GsBounds() noexcept {
    min.fill(std::bit_cast<double>(allBits));
    max.fill(std::bit_cast<double>(allBits));
}

bool GsBounds::isEmpty() const noexcept { return std::bit_cast<uint64_t>(min[0]) == allBits; }

void GsBounds::copy(const GsBounds& other) noexcept {
    if (other.isEmpty()) {
        min.fill(std::bit_cast<double>(allBits));
        max.fill(std::bit_cast<double>(allBits));
    } else {
        min = other.min;
        max = other.max;
    }
}

void GsBounds::add(const GsBounds& other) noexcept {
    if (other.isEmpty())
        return;
    if (isEmpty()) {
        copy(other);
        return;
    }
    for (int axis = 0; axis < 3; ++axis) {
        min[axis] = std::min(min[axis], other.min[axis]);
        max[axis] = std::max(max[axis], other.max[axis]);
    }
}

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
