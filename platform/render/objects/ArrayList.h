// Growable array without ownership of what its entries point to.
#pragma once

#include <algorithm>
#include <memory>
#include <new>

namespace VYR::Objects {

template <class T>
struct NoLifetime {};

// Entries 0 to mCount - 1 are in use, while the places up to mCapacity are constructed objects
// too, so T needs a default constructor and assignment. Indexing isn't checked.
template <class T, class Lifetime = NoLifetime<T>>
class _ArrayList {
public:
    _ArrayList() = default;
    explicit _ArrayList(int capacity) { Grow(capacity); }
    _ArrayList(const _ArrayList& other) {
        // Without storage the copy stays empty; an assignment that fails keeps its old entries
        // instead.
        if (Grow(other.mCount)) {
            std::copy(other.begin(), other.end(), mData.get());
            mCount = other.mCount;
        }
    }
    _ArrayList& operator=(const _ArrayList& other) {
        if (this != &other && Grow(other.mCount)) {
            std::copy(other.begin(), other.end(), mData.get());
            mCount = other.mCount;
        }
        return *this;
    }
    virtual ~_ArrayList() = default;

    int Count() const { return mCount; }
    int Capacity() const { return mCapacity; }
    T& operator[](int index) { return mData[index]; }
    const T& operator[](int index) const { return mData[index]; }
    T* Data() { return mData.get(); }
    T* begin() { return mData.get(); }
    T* end() { return mData.get() + mCount; }
    const T* begin() const { return mData.get(); }
    const T* end() const { return mData.get() + mCount; }

    // False when storage can't be had; the list is then unchanged.
    bool Grow(int capacity) {
        // Never shrinks, and a capacity of 0 or less allocates nothing.
        if (capacity <= mCapacity)
            return true;
        // The trailing parentheses set plain types and pointers to zero instead of leaving them
        // undefined.
        std::unique_ptr<T[]> data(new (std::nothrow) T[static_cast<std::size_t>(capacity)]());
        if (!data)
            return false;
        std::move(begin(), end(), data.get());
        mData = std::move(data);
        mCapacity = capacity;
        return true;
    }
    bool Append(const T& entry) { return Insert(mCount, entry); }
    bool Insert(int index, const T& entry) {
        if (index < 0 || index > mCount)
            return false;
        T copy = entry; // may be an entry of this list
        // Capacity runs 0, 2, 6, 14, 30, so repeated appends seldom move the entries.
        if (mCount == mCapacity && !Grow(2 * mCount + 2))
            return false;
        // Works from the back because the ranges overlap: inserting at 1 into three entries moves
        // 2 to 3, then 1 to 2. At mCount nothing moves, which makes it an append.
        std::move_backward(begin() + index, end(), end() + 1);
        mData[index] = std::move(copy);
        ++mCount;
        return true;
    }
    // Takes out the first equal entry only; later duplicates stay.
    bool Remove(const T& entry) {
        T* found = std::find(begin(), end(), entry);
        if (found == end())
            return false;
        RemoveAt(static_cast<int>(found - begin()));
        return true;
    }
    void RemoveAt(int index) {
        if (index < 0 || index >= mCount)
            return;
        std::move(begin() + index + 1, end(), begin() + index);
        // The vacated last place is reset so that it doesn't keep a resource: removing 1 of four
        // entries moves 2 and 3 down and resets 3.
        mData[--mCount] = T();
    }
    // Keeps the storage for the next entries.
    void Clear() {
        std::fill(begin(), end(), T());
        mCount = 0;
    }
    virtual std::unique_ptr<_ArrayList> CloneList() const { return std::make_unique<_ArrayList>(*this); }

private:
    std::unique_ptr<T[]> mData;
    int mCount = 0;
    int mCapacity = 0;
};

} // namespace VYR::Objects
