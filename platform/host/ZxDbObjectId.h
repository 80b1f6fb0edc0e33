/// Identifies one object of a database for good: a 64-bit value, copied freely. Main thread, except for its
/// comparisons.
#pragma once
#include <compare>
#include <cstdint>
#include <functional>

class ZxDbDatabase;

class ZxDbObjectId {
public:
    constexpr ZxDbObjectId() = default;
    constexpr explicit ZxDbObjectId(uint64_t value) : m_value(value) {}
    constexpr uint64_t value() const { return m_value; }
    constexpr bool isNull() const { return m_value == 0; }
    friend constexpr bool operator==(ZxDbObjectId a, ZxDbObjectId b) { return a.m_value == b.m_value; }
    friend constexpr std::strong_ordering operator<=>(ZxDbObjectId a, ZxDbObjectId b) {
        return int64_t(a.m_value) <=> int64_t(b.m_value);
    }

    /// An object exists, erased ones included. False for any number that names none.
    bool isValid() const;
    /// Erased itself or through an owner.
    bool isEffectivelyErased() const;
    bool isTransient() const;
    ZxDbDatabase* database() const;
    /// The id that stands for it now: itself, unless redirected.
    ZxDbObjectId redirected() const;
    static void redirect(ZxDbObjectId from, ZxDbObjectId to);

private:
    uint64_t m_value = 0;
};

template <>
struct std::hash<ZxDbObjectId> {
    size_t operator()(ZxDbObjectId id) const noexcept { return std::hash<uint64_t>()(id.value()); }
};
