// Holds one reference to a counted object. Never make one of `this` inside a constructor.
#pragma once

#include <cstddef>
#include <utility>

namespace VYR::Objects {

template <class T>
class AutoPtr {
public:
    AutoPtr() = default;
    AutoPtr(std::nullptr_t) {}
    AutoPtr(T* object) : mObject(object) {
        if (mObject)
            mObject->AddRef();
    }
    AutoPtr(const AutoPtr& other) : AutoPtr(other.mObject) {}
    AutoPtr(AutoPtr&& other) noexcept : mObject(std::exchange(other.mObject, nullptr)) {}
    template <class U>
    requires std::is_convertible_v<U*, T*> AutoPtr(const AutoPtr<U>& other) : AutoPtr(other.Get()) {}
    ~AutoPtr() {
        if (mObject)
            mObject->ReleaseRef();
    }

    AutoPtr& operator=(AutoPtr other) noexcept {
        std::swap(mObject, other.mObject);
        return *this;
    }

    T* Get() const { return mObject; }
    T* operator->() const { return mObject; }
    T& operator*() const { return *mObject; }
    explicit operator bool() const& { return mObject != nullptr; }
    explicit operator bool() && { return mObject != nullptr; }
    operator T*() const& { return mObject; }
    // A temporary holder would leave a dangling pointer behind: say Get() within the call.
    operator T*() && = delete;

    // Gives the object away together with its reference.
    T* Detach() { return std::exchange(mObject, nullptr); }

private:
    T* mObject = nullptr;
};

} // namespace VYR::Objects
