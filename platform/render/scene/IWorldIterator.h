// Walk of a world. A returned cell stands for its nodes.
#pragma once

#include <memory>

#include "render/Forward.h"

namespace VYR::Objects {

class IWorldIterator {
public:
    virtual void Reset() {}
    /// Null at the end.
    virtual Graphics::ARenderNode* Next() = 0;
    /// True: after an element was given and before it is drawn, the walk finishes all earlier drawing and calls
    /// Synchronized.
    virtual bool IsNextDeferred() const { return false; }
    virtual void* SyncObject() { return nullptr; }
    virtual void Synchronized(Devices::ADrawContext&, Graphics::Pipeline&, Graphics::DrawContextPool*) {}
    /// Destroys the iterator.
    virtual void Release() { delete this; }
    virtual ~IWorldIterator() = default;
};

struct IteratorRelease {
    void operator()(IWorldIterator* iterator) const { iterator->Release(); }
};
using IteratorPtr = std::unique_ptr<IWorldIterator, IteratorRelease>;

class EmptyIterator : public IWorldIterator {
public:
    Graphics::ARenderNode* Next() override { return nullptr; }
};

} // namespace VYR::Objects
