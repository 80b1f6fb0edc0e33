// Memory that an image hands to the device together with its ownership.
#pragma once

#include <memory>

namespace VYR::Objects {

template <class T>
class IMemoryWrapper {
public:
    virtual ~IMemoryWrapper() = default;
    virtual T* Data() const = 0; // may be null
};

template <class T, class E>
class MemoryArrayWrapper : public IMemoryWrapper<T> {
public:
    explicit MemoryArrayWrapper(std::unique_ptr<E[]> array) : mArray(std::move(array)) {}
    T* Data() const override { return mArray.get(); }

private:
    std::unique_ptr<E[]> mArray;
};

} // namespace VYR::Objects
