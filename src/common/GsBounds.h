#pragma once

#include <array>
#include <cstdint>

class KV_Matrix;
struct ZxGeMatrix3d;

/// An axis-aligned box in three dimensions, a plain value. The empty box has every bit set.
struct GsBounds {
    std::array<double, 3> min;
    std::array<double, 3> max;

    GsBounds() noexcept;
    GsBounds(const std::array<double, 3>& min, const std::array<double, 3>& max) noexcept : min(min), max(max) {}
    GsBounds(const GsBounds& other) noexcept { copy(other); }
    GsBounds& operator=(const GsBounds& other) noexcept {
        copy(other);
        return *this;
    }

    bool isEmpty() const noexcept;
    void clear() noexcept { copy(GsBounds()); }
    /// Becomes the other box; an empty one leaves every bit set, whatever its later numbers hold.
    void copy(const GsBounds& other) noexcept;
    /// Grows to hold the other box.
    void add(const GsBounds& other) noexcept;
    void add(double x, double y, double z) noexcept { add(GsBounds({x, y, z}, {x, y, z})); }
    /// Becomes the axis-aligned box around the transformed box. No matrix, an empty handle and the identity change
    /// nothing.
    void transformBy(const KV_Matrix* matrix) noexcept;
    /// Equal boxes; two empty ones are equal.
    bool operator==(const GsBounds& other) const noexcept;
};
