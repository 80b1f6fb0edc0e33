/*
 * Keeps its elements in one block of raw storage, where the first m_length places hold live
 * objects and the rest are unconstructed. Additions go through grow, which picks a capacity and
 * leaves the move to reserve, so pointers, references and iterators may dangle after them.
 * Assignment builds a temporary and swaps with it, and the old elements die with the temporary.
 */
#pragma once

#include <algorithm>
#include <cassert>
#include <cstddef>
#include <limits>
#include <memory>
#include <utility>

/// Growable array that carries lists over the host's border; owns its elements and copies them. Any thread, one at a
/// time.
template <class T>
class ZxArray {
public:
    ZxArray() = default;
    explicit ZxArray(int physicalLength, int growLength = 8) : m_growLength(std::max(growLength, 1)) {
        reserve(physicalLength);
    }
    ZxArray(const ZxArray& other) : m_growLength(other.m_growLength) {
        // The copy gets just enough storage for the elements, not the other's spare capacity.
        reserve(other.m_length);
        std::uninitialized_copy_n(other.m_data, other.m_length, m_data);
        m_length = other.m_length;
    }
    ZxArray(ZxArray&& other) noexcept { swap(other); }
    ZxArray& operator=(const ZxArray& other) {
        // The copy is complete before the swap, so an exception while copying leaves this array as
        // it was.
        if (this != &other)
            ZxArray(other).swap(*this);
        return *this;
    }
    ZxArray& operator=(ZxArray&& other) noexcept {
        // The temporary first empties the source, then trades with this array. Moving an array
        // onto itself thus gives it its contents back.
        ZxArray(std::move(other)).swap(*this);
        return *this;
    }
    ~ZxArray() { release(); }

    int length() const { return m_length; }
    bool isEmpty() const { return m_length == 0; }
    int physicalLength() const { return m_capacity; }
    int growLength() const { return m_growLength; }
    void setGrowLength(int step) { m_growLength = std::max(step, 1); }

    T& operator[](int i) {
        assert(i >= 0 && i < m_length);
        return m_data[i];
    }
    const T& operator[](int i) const {
        assert(i >= 0 && i < m_length);
        return m_data[i];
    }
    T& last() { return (*this)[m_length - 1]; }
    const T& last() const { return (*this)[m_length - 1]; }
    T* data() { return m_data; }
    const T* data() const { return m_data; }
    T* begin() { return m_data; }
    T* end() { return m_data + m_length; }
    const T* begin() const { return m_data; }
    const T* end() const { return m_data + m_length; }

    /// Answers the new element's index.
    int append(T value) {
        // The parameter is already a separate object when the storage moves, so an element of this
        // same array may be passed.
        grow(m_length + 1);
        std::construct_at(m_data + m_length, std::move(value));
        return m_length++;
    }
    /// The other array may be this one.
    void appendAll(const ZxArray& other) {
        // The count is taken first because m_length rises in the loop, also that of the other
        // array when it is this one. Its data pointer is read after growing for the same reason.
        const int count = other.m_length;
        grow(m_length + count);
        for (int i = 0; i < count; ++i, ++m_length)
            std::construct_at(m_data + m_length, other.m_data[i]);
    }
    void insertAt(int i, T value) {
        // The value goes to the end and is then rotated into place: X at 1 in A B C gives A B C X,
        // then A X B C. The index may run from 0 to the old length.
        append(std::move(value));
        std::rotate(m_data + i, m_data + m_length - 1, m_data + m_length);
    }
    void removeAt(int i) {
        assert(i >= 0 && i < m_length);
        // Later elements move down one place and keep their order; the moved-from last one is then
        // destroyed.
        std::move(m_data + i + 1, m_data + m_length, m_data + i);
        std::destroy_at(m_data + --m_length);
    }
    void reverse() { std::reverse(begin(), end()); }
    /// New elements are value-initialised; the storage never shrinks.
    void setLogicalLength(int n) {
        n = std::max(n, 0);
        if (n > m_length) {
            grow(n);
            // The destructor also compiles this line, through release and clear, so T needs a
            // default constructor even in arrays that are never lengthened.
            std::uninitialized_value_construct(m_data + m_length, m_data + n);
        } else {
            std::destroy(m_data + n, m_data + m_length);
        }
        m_length = n;
    }
    /// Keeps the storage; `release` frees it.
    void clear() { setLogicalLength(0); }
    void release() {
        clear();
        if (m_data)
            std::allocator<T>().deallocate(m_data, size_t(m_capacity));
        m_data = nullptr;
        m_capacity = 0;
    }
    /// Capacity becomes exactly `n` when it is smaller, without the growth rule.
    void reserve(int n) {
        if (n <= m_capacity)
            return;
        T* data = std::allocator<T>().allocate(size_t(n));
        // Elements are moved into the new block and their old shells destroyed before the old
        // block is freed.
        std::uninitialized_move_n(m_data, m_length, data);
        std::destroy_n(m_data, m_length);
        if (m_data)
            std::allocator<T>().deallocate(m_data, size_t(m_capacity));
        m_data = data;
        m_capacity = n;
    }

private:
    void swap(ZxArray& other) noexcept {
        std::swap(m_data, other.m_data);
        std::swap(m_length, other.m_length);
        std::swap(m_capacity, other.m_capacity);
        std::swap(m_growLength, other.m_growLength);
    }
    // Doubles while the array is small; from 1 MiB on it grows by that much, so that big lists don't waste memory.
    void grow(int needed) {
        if (needed <= m_capacity)
            return;
        constexpr int64_t mebibyte = 1 << 20;
        // 64 bits keep the sums below from overflowing before the result is capped at the largest
        // int.
        const int64_t size = sizeof(T), capacity = m_capacity;
        const int64_t more = capacity * size < mebibyte ? capacity : mebibyte / size;
        // With 4-byte elements and a step of 8, a full array of 8 grows to 16, but one of 524288
        // grows by 262144. The step is the least growth, also for elements above 1 MiB, where the
        // division gives 0.
        const int64_t wanted = std::max<int64_t>(needed, capacity + std::max<int64_t>(m_growLength, more));
        reserve(int(std::min<int64_t>(wanted, std::numeric_limits<int>::max())));
    }

    T* m_data = nullptr;
    int m_length = 0;
    int m_capacity = 0;
    int m_growLength = 8;
};
