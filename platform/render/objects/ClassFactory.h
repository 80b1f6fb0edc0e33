// Process-wide table of prototypes by class name. Any thread; a clone may ask for further classes.
#pragma once

#include "render/objects/ARefCounted.h"
#include "render/objects/Threads.h"

#include <unordered_map>

namespace VYR::Objects {

class ClassFactory {
public:
    ~ClassFactory();

    bool Find(const UString* name) const;
    // A clone of the prototype, held by nobody; null for an unknown name.
    IClone* Create(const UString* name);
    // The same as a T; an object of another kind is destroyed and null answered.
    template <class T>
    T* Create(const UString* name) {
        IClone* clone = Create(name);
        T* object = dynamic_cast<T*>(clone);
        if (!object)
            delete clone;
        return object;
    }
    // Takes the prototype over. A refused one that nobody holds is destroyed.
    bool AddObject(const UString* name, IClone* prototype) { return AddObject(name, nullptr, nullptr, prototype); }
    bool AddObject(const UString* name, const UString* superClass, const UString* third, IClone* prototype);
    void RemoveObject(const UString* name);

private:
    struct Entry {
        IClone* prototype;
        const UString* superClass;
    };
    static void Drop(IClone* prototype);

    mutable Threads::Mutex mMutex;
    std::unordered_map<const UString*, Entry> mEntries;
};

} // namespace VYR::Objects
