/// Root of all host interfaces; knows its run-time class.
#pragma once
#include "host/ErrorStatus.h"
#include "host/ZxRxClass.h"
#include <compare>
#include <memory>

// Gives host objects a run-time type check, and defaults for cloning, copying and querying that
// refuse, so derived classes override what they support.
class ZxRxObject {
public:
    virtual ~ZxRxObject() = default;
    /// May be null: then the object is of no known class.
    virtual ZxRxClass* isA() const { return desc(); }
    virtual std::unique_ptr<ZxRxObject> clone() const { return nullptr; }
    virtual Quor::ErrorStatus copyFrom(const ZxRxObject* other) { return Quor::ErrorStatus::eFailed; }
    virtual bool isEqualTo(const ZxRxObject* other) const { return this == other; }
    // Unordered makes <, > and == all false, even for an object compared with itself, where
    // isEqualTo() says true.
    virtual std::partial_ordering comparedTo(const ZxRxObject* other) const { return std::partial_ordering::unordered; }
    virtual ZxRxObject* subQueryX(const ZxRxClass* c) const { return nullptr; }

    // An object without a class is no kind of anything.
    bool isKindOf(const ZxRxClass* c) const {
        const ZxRxClass* own = isA();
        return own && own->isDerivedFrom(c);
    }
    static ZxRxClass* desc() { return zxrxFindZxRxClass(L"ZxRxObject"); }

protected:
    ZxRxObject() = default;
    ZxRxObject(const ZxRxObject&) = default;
    ZxRxObject& operator=(const ZxRxObject&) = default;
};
