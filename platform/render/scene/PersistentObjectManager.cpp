/*
 * Collects additions, removals and change packets in a queue and applies them to one world, in the
 * order of arrival, when SyncChanges is called. Each applied entry adds its outcome to mChanged,
 * so a sync runs the callbacks once at its end, and only if something changed. Alongside,
 * NoteChange records the boxes of the nodes concerned for TakeChanges, which has to be called once
 * before any recording starts.
 */
#include "render/scene/PersistentObjectManager.h"

#include <algorithm>
#include <utility>

#include "render/scene/ARenderList.h"

namespace VYR::Graphics {

StandardObjectManager::StandardObjectManager(AVirtualDevice* device, IWorld* world)
    : mWorld(world ? world : new ARenderList(device, 0)) {}
StandardObjectManager::~StandardObjectManager() = default;

void StandardObjectManager::World(IWorld* world) {
    mWorld = world;
    // The boxes belong to the former world. Without them the next TakeChanges answers the whole
    // space. Queued entries stay and go to the new world.
    mChanges.reset();
}
void StandardObjectManager::AddNode(ARenderNode* node) {
    if (node)
        mQueue.push_back({node, nullptr, true});
}
void StandardObjectManager::RemoveNode(ARenderNode* node) {
    if (node)
        mQueue.push_back({node, nullptr, false});
}
void StandardObjectManager::ChangeNode(IChangePacket* packet) {
    if (packet)
        mQueue.push_back({nullptr, packet, false});
}

void StandardObjectManager::SyncChanges() {
    if (mQueue.empty() || !mWorld)
        return;
    // Clears mChanged, so that the test after the loop sees just what these entries did.
    WorldAboutToChange();
    // What a change queues in turn is left for the next call.
    std::vector<Entry> queue;
    queue.swap(mQueue);
    for (const Entry& entry : queue) {
        if (entry.Packet)
            AddToWorld(entry.Packet.Get());
        else if (entry.Add)
            AddToWorld(entry.Node.Get());
        else
            RemoveFromWorld(entry.Node.Get());
    }
    if (mChanged)
        WorldChanged();
}

std::vector<SBox3> StandardObjectManager::TakeChanges() {
    if (mChanges)
        return std::exchange(*mChanges, {});
    // Nothing was recorded before the first call, so it answers the whole space and starts the
    // recording with an empty list.
    mChanges.emplace();
    return {SBox3::Whole()};
}

void StandardObjectManager::NoteChange(ARenderNode* node) {
    if (!mChanges || !node)
        return;
    constexpr std::size_t kMostBoxes = 32;
    const SBox3 box = node->WorldBox();
    // The list never grows past 32 boxes: a 33rd change turns the last one into the whole space,
    // which covers the box it replaces and those to come.
    if (mChanges->size() < kMostBoxes)
        mChanges->push_back(box.IsEmpty() ? SBox3::Whole() : box);
    else
        mChanges->back() = SBox3::Whole();
}

void StandardObjectManager::AddToWorld(ARenderNode* node) {
    // The call stands left of the || so that it runs even if mChanged is set already.
    mChanged = mWorld->Add(node) || mChanged;
    NoteChange(node);
}
void StandardObjectManager::RemoveFromWorld(ARenderNode* node) {
    // Noted before the removal, so that the box is the one the node had while it was in the world.
    NoteChange(node);
    mChanged = mWorld->Remove(node) || mChanged;
}

void StandardObjectManager::AddToWorld(IChangePacket* packet) {
    const std::uint32_t flags = packet->mFlags;
    AutoPtr<ARenderNode> node = packet->Node();
    // Such a packet only adds or removes its node: UpdateNode isn't called. With both flags set,
    // adding wins.
    if (flags & (Graphics::AddToWorld | Graphics::RemoveFromWorld)) {
        if (flags & Graphics::AddToWorld)
            AddToWorld(node.Get());
        else
            RemoveFromWorld(node.Get());
        return;
    }
    // Noted before and after the update: a node that moves changes the place it leaves as well as
    // the one it reaches.
    NoteChange(node.Get());
    mWorld->NodeAboutToChange(node.Get(), flags);
    mChanged = packet->UpdateNode() || mChanged;
    NoteChange(node.Get());
    // Read again, because UpdateNode may have altered the flags since they were copied above.
    if (const std::uint32_t now = packet->mFlags) {
        mWorld->NodeChanged(node.Get(), now);
        mChanged = true;
    }
}

void StandardObjectManager::RegisterChangedCallback(ChangedCallback function, ARefCounted* data) {
    mCallbacks.push_back({function, data});
}
void StandardObjectManager::UnregisterChangedCallback(ChangedCallback function, ARefCounted* data) {
    // Erases one match only, so a pair registered twice has to be unregistered twice.
    const auto found = std::find_if(mCallbacks.begin(), mCallbacks.end(), [&](const Callback& callback) {
        return callback.Function == function && callback.Data == data;
    });
    if (found != mCallbacks.end())
        mCallbacks.erase(found);
}

void StandardObjectManager::WorldAboutToChange() { mChanged = false; }
void StandardObjectManager::WorldChanged() {
    mChanged = false;
    // A callback may register or unregister others; one that is gone by now isn't called.
    const std::vector<Callback> callbacks = mCallbacks;
    for (const Callback& callback : callbacks)
        if (std::any_of(mCallbacks.begin(), mCallbacks.end(), [&](const Callback& left) {
                return left.Function == callback.Function && left.Data == callback.Data;
            }))
            callback.Function(callback.Data);
}
void StandardObjectManager::Initialize() {}

PersistentObjectManager::PersistentObjectManager(AVirtualDevice* device, IWorld* world)
    : StandardObjectManager(device, world) {}
void PersistentObjectManager::Initialize() { StandardObjectManager::Initialize(); }

} // namespace VYR::Graphics
