// The one counted base of the library. A new object has count 0; whoever takes the first reference owns it. Any thread.
#pragma once

#include "render/objects/IBaseInterface.h"

#include <atomic>
#include <cstddef>

namespace VYR::Objects {

// Routes new and delete of library objects, of which drawings need many small ones; a failed allocation makes the
// new-expression answer null.
class HeapOperators {
public:
    static void* operator new(std::size_t size) noexcept;
    static void* operator new(std::size_t, void* place) noexcept { return place; }
    static void operator delete(void* block, std::size_t size) noexcept;
};

// Counts live objects of T.
template <class T>
class NetObjectCountImpl {
public:
    inline static std::atomic<int> mNetObjectCount{0};

protected:
    NetObjectCountImpl() { ++mNetObjectCount; }
    NetObjectCountImpl(const NetObjectCountImpl&) { ++mNetObjectCount; }
    NetObjectCountImpl& operator=(const NetObjectCountImpl&) { return *this; }
    ~NetObjectCountImpl() { --mNetObjectCount; }
};

class ARefCounted : public HeapOperators, public IBaseInterface {
public:
    ARefCounted() = default;
    ARefCounted(const ARefCounted&) : HeapOperators(), IBaseInterface() {}
    ARefCounted& operator=(const ARefCounted&) { return *this; }

    ~ARefCounted() override = default;
    void* GetInterface(const UString* id) override;
    const UString* ClassName() const override;
    virtual void Delete();
    virtual int AddRef();
    virtual int ReleaseRef();
    virtual void RefCount(int count);
    virtual int RefCount() const;
    // Live objects of the class; 0 where nobody counts.
    virtual int CurObjectCount() const;

private:
    std::atomic<int> mCount{0};
};

} // namespace VYR::Objects
