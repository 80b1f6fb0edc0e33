// Base of every world: the set of nodes that a pipeline walks. Changed on the draw thread only.
#pragma once

#include "render/geometry/SBox.h"
#include "render/objects/ARefCounted.h"
#include "render/scene/IWorldIterator.h"

namespace VYR::Lumex {
class ILumexWorld;
class ILumexObjectManager;
} // namespace VYR::Lumex

namespace VYR::Objects {

class IWorld : public ARefCounted {
    VYR_INTERFACE(IWorld, ARefCounted, L"IWorld")
    /// False: the node is already there, or absent.
    virtual bool Add(Graphics::ARenderNode*) = 0;
    virtual bool Remove(Graphics::ARenderNode*) = 0;
    virtual std::int64_t Count() const = 0;
    virtual IteratorPtr GetIterator(int sceneFilter) = 0;
    virtual IteratorPtr GetIterator();
    /// The world's change count; callers compare it with a kept value.
    virtual std::uint32_t WorldBoxInvalidateCount() const = 0;
    /// Nodes that have a flag bit of the filter are left out; 0x10000000 stands for the non-spatial ones.
    virtual SBox3 WorldBox(double tolerance, std::uint32_t filter = 0) = 0;
    virtual void NodeAboutToChange(Graphics::ARenderNode*, std::uint32_t flags);
    virtual void NodeChanged(Graphics::ARenderNode*, std::uint32_t flags);
    virtual bool Load(Graphics::DataPackage&);
    virtual bool Save(Graphics::DataPackage&);
    virtual void Clear() = 0;
    virtual bool IsConsolidated() const;
    virtual bool SupportsNotification() const;
    virtual void SupportsNotification(bool);
    virtual Lumex::ILumexWorld* ILumexWorld();
};

} // namespace VYR::Objects
