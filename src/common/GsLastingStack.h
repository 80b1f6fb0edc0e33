#pragma once

#include <cstddef>
#include <iterator>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

/// A stack whose entries stay where they are while others come and go, and whose room is kept for the next ones.
template <typename T>
class GsLastingStack {
    using Rooms = std::vector<std::unique_ptr<std::optional<T>>>;

public:
    template <typename... Arguments>
    T& push(Arguments&&... arguments) {
        if (m_size == m_rooms.size())
            m_rooms.push_back(std::make_unique<std::optional<T>>());
        m_top = &m_rooms[m_size]->emplace(std::forward<Arguments>(arguments)...);
        ++m_size;
        return *m_top;
    }
    /// One entry must stay.
    void pop() noexcept {
        m_rooms[--m_size]->reset();
        m_top = &**m_rooms[m_size - 1];
    }
    T& top() noexcept { return *m_top; }
    const T& top() const noexcept { return *m_top; }
    const T& belowTop() const noexcept { return (*this)[m_size - 2]; }

    size_t size() const noexcept { return m_size; }
    /// From the bottom, like the walk over all.
    const T& operator[](size_t index) const noexcept { return **m_rooms[index]; }
    struct Iterator {
        using iterator_category = std::forward_iterator_tag;
        using value_type = T;
        using difference_type = ptrdiff_t;
        using pointer = const T*;
        using reference = const T&;

        reference operator*() const noexcept { return ***room; }
        Iterator& operator++() noexcept { return ++room, *this; }
        Iterator operator++(int) noexcept { return {room++}; }
        bool operator==(const Iterator&) const = default;

        typename Rooms::const_iterator room;
    };
    Iterator begin() const noexcept { return {m_rooms.begin()}; }
    Iterator end() const noexcept { return {m_rooms.begin() + ptrdiff_t(m_size)}; }

private:
    Rooms m_rooms;
    size_t m_size = 0;
    T* m_top = nullptr;
};
