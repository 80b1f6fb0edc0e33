// Takes changes for one world, in call order. Draw thread; deleted directly, not counted.
#pragma once

#include "render/scene/IWorld.h"

#include <vector>

namespace VYR::Graphics {

class IObjectManager {
public:
    using ChangedCallback = void (*)(ARefCounted* data);

    virtual ~IObjectManager() = default;
    virtual void World(IWorld*) = 0;
    virtual IWorld* World() const = 0;
    virtual std::int64_t ChangePacketCount() const = 0;
    /// Puts the pending changes into the world.
    virtual void SyncChanges() = 0;
    virtual void AddNode(ARenderNode*) = 0;
    virtual void RemoveNode(ARenderNode*) = 0;
    virtual void ChangeNode(IChangePacket*) = 0;
    /// Called once for each SyncChanges that changed the world. The data is not owned.
    virtual void RegisterChangedCallback(ChangedCallback, ARefCounted* data) = 0;
    virtual void UnregisterChangedCallback(ChangedCallback, ARefCounted* data) = 0;
    virtual Lumex::ILumexObjectManager* ILumexObjectManager() { return nullptr; }
    virtual void AddToWorld(ARenderNode*) = 0;
    virtual void AddToWorld(IChangePacket*) = 0;
    virtual void RemoveFromWorld(ARenderNode*) = 0;
    virtual void WorldAboutToChange() = 0;
    virtual void WorldChanged() = 0;
    virtual void Initialize() = 0;
    /// The boxes of what came, went or changed in the world since these were last taken, for the one who does; an
    /// endless one: anywhere.
    virtual std::vector<SBox3> TakeChanges() = 0;
};

} // namespace VYR::Graphics
