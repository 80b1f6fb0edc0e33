#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>

class KV_Matrix;
struct ZxGeMatrix3d;

/// An axis-aligned box in three dimensions, a plain value. The empty box has every bit set.
struct GsBounds {
    std::array<double, 3> min;
    std::array<double, 3> max;

    GsBounds() noexcept { clear(); }
    GsBounds(const std::array<double, 3>& min, const std::array<double, 3>& max) noexcept : min(min), max(max) {}
    GsBounds(const GsBounds& other) noexcept { copy(other); }
    GsBounds& operator=(const GsBounds& other) noexcept {
        copy(other);
        return *this;
    }

    bool isEmpty() const noexcept { return std::bit_cast<uint64_t>(min[0]) == kAllBits; }
    void clear() noexcept {
        min.fill(std::bit_cast<double>(kAllBits));
        max.fill(std::bit_cast<double>(kAllBits));
    }
    /// Becomes the other box; an empty one leaves every bit set, whatever its later numbers hold.
    void copy(const GsBounds& other) noexcept {
        if (other.isEmpty()) {
            clear();
        } else {
            min = other.min;
            max = other.max;
        }
    }
    /// Grows to hold the other box.
    void add(const GsBounds& other) noexcept {
        if (other.isEmpty())
            return;
        if (isEmpty())
            return copy(other);
        for (int axis = 0; axis < 3; ++axis) {
            min[axis] = std::min(min[axis], other.min[axis]);
            max[axis] = std::max(max[axis], other.max[axis]);
        }
    }
    void add(double x, double y, double z) noexcept { add(GsBounds({x, y, z}, {x, y, z})); }
    /// Becomes the axis-aligned box around the transformed box. No matrix, an empty handle and the identity change
    /// nothing.
    void transformBy(const KV_Matrix* matrix) noexcept;
    /// Equal boxes; two empty ones are equal.
    bool operator==(const GsBounds& other) const noexcept;

private:
    static constexpr uint64_t kAllBits = ~uint64_t(0);
};
