#pragma once

#include <utility>

/// Sets a value for the length of a scope, then puts the former one back.
template <typename T>
class Scoped {
public:
    template <typename Value>
    Scoped(T& place, Value value) : m_place(place), m_former(std::exchange(place, T(value))) {}
    ~Scoped() { m_place = m_former; }
    Scoped(const Scoped&) = delete;

private:
    T& m_place;
    T m_former;
};
