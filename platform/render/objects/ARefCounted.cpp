/*
 * Default behaviour of the object roots: they answer to no interface, allocate through the
 * small-object memory and delete themselves when the last reference goes.
 */
#include "render/objects/ARefCounted.h"

#include "render/objects/ObjModel.h"
#include "render/objects/SmallMemory.h"

#include <new>

namespace VYR::Objects {

void* IBaseInterface::GetInterface(const UString*) { return nullptr; }

const UString* IBaseInterface::ClassName() const {
    static const UString* const name = Intern(L"IBaseInterface");
    return name;
}

void* HeapOperators::operator new(std::size_t size) noexcept {
    for (;;) {
        // Tries again as long as the handler reports freed memory. Null, allowed by noexcept,
        // makes the new-expression skip the constructor.
        try {
            return SmallObject::operator new(size);
        } catch (const std::bad_alloc&) {
            if (!ObjModel::AskForMemory())
                return nullptr;
        }
    }
}

void HeapOperators::operator delete(void* block, std::size_t size) noexcept {
    SmallObject::operator delete(block, size);
}

void* ARefCounted::GetInterface(const UString*) { return nullptr; }

const UString* ARefCounted::ClassName() const {
    static const UString* const name = Intern(L"ARefCounted");
    return name;
}

void ARefCounted::Delete() { delete this; }

int ARefCounted::AddRef() { return mCount.fetch_add(1, std::memory_order_relaxed) + 1; }

int ARefCounted::ReleaseRef() {
    // Going from 1 to 0 deletes; acquire and release make other holders' writes visible first. The
    // result is kept locally because the object may be gone after Delete.
    int count = mCount.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (count == 0)
        Delete();
    return count;
}

void ARefCounted::RefCount(int count) { mCount = count; }
int ARefCounted::RefCount() const { return mCount; }
int ARefCounted::CurObjectCount() const { return 0; }

} // namespace VYR::Objects
