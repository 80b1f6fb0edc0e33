// The object managers in use: a queue of additions, removals and change packets for one world. Draw thread.
#pragma once

#include <optional>
#include <vector>

#include "render/objects/AutoPtr.h"
#include "render/scene/IChangePacket.h"
#include "render/scene/IObjectManager.h"

namespace VYR::Graphics {

// AddNode, RemoveNode and ChangeNode only fill the queue. AddToWorld and RemoveFromWorld act at
// once and need a world, since they don't test for one as SyncChanges does.
class StandardObjectManager : public IObjectManager {
public:
    /// Without a world makes a render list.
    explicit StandardObjectManager(AVirtualDevice*, IWorld* = nullptr);
    ~StandardObjectManager() override;

    void World(IWorld*) override;
    IWorld* World() const override { return mWorld.Get(); }
    // Additions and removals count too: two added nodes and one packet make 3.
    std::int64_t ChangePacketCount() const override { return static_cast<std::int64_t>(mQueue.size()); }
    void SyncChanges() override;
    void AddNode(ARenderNode*) override;
    void RemoveNode(ARenderNode*) override;
    void ChangeNode(IChangePacket*) override;
    void RegisterChangedCallback(ChangedCallback, ARefCounted* data) override;
    void UnregisterChangedCallback(ChangedCallback, ARefCounted* data) override;
    void AddToWorld(ARenderNode*) override;
    void AddToWorld(IChangePacket*) override;
    void RemoveFromWorld(ARenderNode*) override;
    void WorldAboutToChange() override;
    void WorldChanged() override;
    void Initialize() override;
    std::vector<SBox3> TakeChanges() override;

private:
    void NoteChange(ARenderNode*);
    // Either Packet is set, or Node is and Add tells whether it comes or goes. The references keep
    // both alive until the entry has been applied.
    struct Entry {
        AutoPtr<ARenderNode> Node;
        AutoPtr<IChangePacket> Packet;
        bool Add;
    };
    struct Callback {
        ChangedCallback Function;
        // Held without a reference: whoever registers it keeps it alive until it is unregistered.
        // Together with Function it identifies the registration.
        ARefCounted* Data;
    };
    AutoPtr<IWorld> mWorld;
    std::vector<Entry> mQueue;
    std::vector<Callback> mCallbacks;
    // Gathers the outcomes of the changes between WorldAboutToChange and WorldChanged, both of
    // which clear it.
    bool mChanged = false;
    std::optional<std::vector<SBox3>> mChanges; ///< once somebody has taken them
};

class PersistentObjectManager : public StandardObjectManager {
public:
    explicit PersistentObjectManager(AVirtualDevice*, IWorld* = nullptr);
    void Initialize() override;
};

} // namespace VYR::Graphics
