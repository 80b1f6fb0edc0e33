// Roots of the library's objects: cast by name, deletion and cloning without counting.
#pragma once

#include "render/objects/UString.h"

namespace VYR::Objects {

class IBaseInterface {
public:
    virtual ~IBaseInterface() = default;
    // The object as the class of that name, or null.
    virtual void* GetInterface(const UString* id);
    virtual const UString* ClassName() const;
};

class IDelete {
public:
    virtual ~IDelete() = default;
    virtual void Delete() { delete this; }
};

class IClone {
public:
    virtual ~IClone() = default;
    // A new object that nobody holds yet.
    virtual IClone* Clone() = 0;
};

template <class T>
class IValueEquals {
public:
    virtual ~IValueEquals() = default;
    virtual bool ValueEquals(const T& other) const {
        return static_cast<const void*>(&other) == dynamic_cast<const void*>(this);
    }
};

template <class T>
T* InterfaceOf(IBaseInterface* object) {
    return object ? static_cast<T*>(object->GetInterface(T::InterfaceID)) : nullptr;
}

} // namespace VYR::Objects

// Gives a class its name and answers it from GetInterface and ClassName; public, at the top of the class.
#define VYR_INTERFACE(Type, Base, text)                                                                                \
public:                                                                                                                \
    inline static const ::VYR::Objects::UString* const InterfaceID = ::VYR::Objects::Intern(text);                     \
    void* GetInterface(const ::VYR::Objects::UString* id) override {                                                   \
        return id == InterfaceID ? static_cast<void*>(static_cast<Type*>(this)) : Base::GetInterface(id);              \
    }                                                                                                                  \
    const ::VYR::Objects::UString* ClassName() const override { return InterfaceID; }
