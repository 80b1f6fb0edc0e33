// Common part of worlds: change count, cached boxes and the order of adding and removing. Draw thread.
#pragma once

#include <vector>

#include "render/objects/ARefCounted.h"
#include "render/scene/IWorld.h"

namespace VYR::Graphics {

class AWorld : public IWorld, public NetObjectCountImpl<AWorld> {
    VYR_INTERFACE(AWorld, IWorld, L"AWorld")
    AWorld();
    ~AWorld() override;
    int CurObjectCount() const override;

    bool Add(ARenderNode*) override;
    bool Remove(ARenderNode*) override;
    std::int64_t Count() const override;
    using IWorld::GetIterator;
    std::uint32_t WorldBoxInvalidateCount() const override { return mChangeCount; }
    SBox3 WorldBox(double tolerance, std::uint32_t filter = 0) override;
    void NodeChanged(ARenderNode*, std::uint32_t flags) override;
    bool Load(DataPackage&) override;
    bool Save(DataPackage&) override;
    bool IsConsolidated() const override;
    bool SupportsNotification() const override;
    void SupportsNotification(bool) override;
    Lumex::ILumexWorld* ILumexWorld() override;

    virtual bool AddNode(ARenderNode*) = 0;
    virtual bool RemoveNode(ARenderNode*) = 0;
    virtual bool IsEmpty() const = 0;

    /// Before the device goes: drops what the nodes made for it, so that they make it again.
    void ReleaseDeviceResources();

protected:
    void RaiseChangeCount() { ++mChangeCount; }
    void InvalidateWorldBox() { mBoxes.clear(); }

private:
    struct FilteredBox {
        std::uint32_t Filter;
        SBox3 Box;
    };
    std::vector<FilteredBox> mBoxes;
    std::uint32_t mChangeCount = 0;
    bool mNotification = false;
};

} // namespace VYR::Graphics
