#pragma once

#include "older/KW_Memory.h"

#include <algorithm>
#include <new>

/// Root of the containers: they live on the library's heap.
class KV_Memory {
public:
    virtual ~KV_Memory() = default;
    static void* operator new(size_t size) {
        if (void* memory = KW_AllocateMemory(size))
            return memory;
        throw std::bad_alloc();
    }
    static void operator delete(void* memory) { KW_ReleaseMemory(memory); }
};

template <class T>
class KV_Array : public KV_Memory {
public:
    T* data = nullptr;
    int capacity = 0;
    bool copyMode = false;
    int last = -1; ///< index of the top element
};

template <class T>
class KV_Growable_Array : public KV_Array<T> {
public:
    /// Below 1: twice the current one.
    void setCapacity(int newCapacity) {
        if (newCapacity < 1)
            newCapacity = std::max(this->capacity, 1) * 2;
        T* next = new T[size_t(newCapacity)];
        std::copy_n(this->data, std::min(this->capacity, newCapacity), next);
        delete[] this->data;
        this->data = next;
        this->capacity = newCapacity;
    }
};

/// Array that grows by doubling; owned by the record that it stands in.
template <class T>
class KV_Stack : public KV_Growable_Array<T> {
public:
    explicit KV_Stack(int capacity = 16) {
        if (capacity > 0)
            this->setCapacity(capacity);
    }
    KV_Stack(const KV_Stack&) = delete;
    KV_Stack& operator=(const KV_Stack&) = delete;
    ~KV_Stack() override { delete[] this->data; }
    void push(const T& value) {
        const T kept = value;
        if (++this->last >= this->capacity)
            this->setCapacity(0);
        this->data[this->last] = kept;
    }
};
