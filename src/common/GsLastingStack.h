#pragma once

#include <cstddef>
#include <iterator>
#include <memory>
#include <vector>

/// A stack whose entries stay where they are while others come and go. An entry that is taken off is kept for the next
/// push: it mostly holds nearly what is to be written there again.
template <typename T>
class GsLastingStack {
    using Rooms = std::vector<std::unique_ptr<T>>;

public:
    /// Answers a new entry or a former one as it was left: the caller writes all of it.
    T& push() {
        if (m_size == m_rooms.size())
            m_rooms.push_back(std::make_unique<T>());
        m_top = m_rooms[m_size++].get();
        return *m_top;
    }
    /// One entry must stay.
    void pop() noexcept { m_top = m_rooms[--m_size - 1].get(); }
    T& top() noexcept { return *m_top; }
    const T& top() const noexcept { return *m_top; }
    const T& belowTop() const noexcept { return (*this)[m_size - 2]; }

    size_t size() const noexcept { return m_size; }
    /// From the bottom, like the walk over all.
    const T& operator[](size_t index) const noexcept { return *m_rooms[index]; }
    struct Iterator {
        using iterator_category = std::forward_iterator_tag;
        using value_type = T;
        using difference_type = ptrdiff_t;
        using pointer = const T*;
        using reference = const T&;

        reference operator*() const noexcept { return **room; }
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
