// State that agents hang on a traversal state. Owned by its traversal state; draw thread and traversal workers.
#pragma once

#include "render/objects/IBaseInterface.h"

namespace VYR::Graphics {

class ClientTraversalState : public IClone, public IDelete, public IBaseInterface {
    VYR_INTERFACE(ClientTraversalState, IBaseInterface, L"ClientTraversalState")
    ~ClientTraversalState() override;
    ClientTraversalState* Clone() override;
    virtual ClientTraversalState* Create();
    /// Used when a child inherits the group's state.
    virtual void Assign(const ClientTraversalState& other);
    virtual void Merge(const ClientTraversalState& other);
    virtual void Assign(const ClientTraversalState& other, int itemIndex);
    /// Once before a node's items are drawn.
    virtual void Apply(ADrawContext&);
    /// Before each item is drawn.
    virtual void ApplyItem(ADrawContext&, int itemIndex);
    /// When the state is recycled.
    virtual void Reset();
    /// Item i of the other state becomes item 0 of this one.
    virtual void CopyItemState(const ClientTraversalState& other, int itemIndex);
    virtual void Update();
};

} // namespace VYR::Graphics
