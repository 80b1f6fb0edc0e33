#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

/// The library's change counter.
extern std::atomic<uint64_t> PAVON;

/// Base of every counted record. Its handles own it. Equal stamps always mean equal contents: a record takes a fresh
/// one when it is built or copied. 0: none.
class KV_Shared_Data {
public:
    KV_Shared_Data() : refCount(0), changeStamp(++PAVON) {}
    /// For records that come in great numbers and are never compared: threads would wait for each other's stamps.
    struct Unstamped {};
    explicit KV_Shared_Data(Unstamped) : refCount(0), changeStamp(0) {}
    KV_Shared_Data(const KV_Shared_Data&) : KV_Shared_Data() {}
    KV_Shared_Data& operator=(const KV_Shared_Data&) = delete;
    virtual ~KV_Shared_Data() = default;
    /// New object of the same class with count 0; null for records that are never copied.
    virtual KV_Shared_Data* copy() const = 0;

    /// From the memory for many small objects.
    static void* operator new(size_t size);
    static void operator delete(void* data, size_t size) noexcept;

    mutable std::atomic<int32_t> refCount;
    uint64_t changeStamp;
};
