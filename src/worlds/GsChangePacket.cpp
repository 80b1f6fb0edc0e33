/*
 * Applies queued changes to the render library's scene through its PersistentObjectManager. Each
 * apply fetches that manager from the GsObjectManager it is given and changes nothing without one.
 * Adding and removing try the sub-world of the entry's key before they fall back to the manager
 * itself. The other packets end in ChangeNode, with a packet that was wrapped beforehand or is
 * built on the spot.
 */
#include "worlds/GsChangePacket.h"

#include "render/scene/ARenderNode.h"
#include "render/scene/ChangePacket.h"
#include "render/scene/GroupNode.h"
#include "render/scene/IWorld.h"
#include "render/scene/PersistentObjectManager.h"
#include "worlds/DrawOrderPackets.h"
#include "worlds/GsObjectManager.h"

using namespace VYR::Graphics;

namespace {

PersistentObjectManager* renderManager(GsObjectManager* manager) {
    return manager ? manager->renderManager() : nullptr;
}

/// Changes a sub-world through its group node. False when the world has no sub-worlds.
bool changeSubWorld(GsObjectManager& manager, int64_t key, uint32_t flag,
                    void (GroupChangePacket::*change)(ARenderNode*), ARenderNode* node) {
    // Key 0 names no sub-world. False leaves the change to the caller, who then uses the manager's
    // own world.
    if (!manager.hasSubWorlds() || key == 0)
        return false;
    // A key without a group still ends in true: the change is dropped, and the node doesn't land
    // in the manager's own world instead.
    if (GroupNode* group = manager.subWorld(key)) {
        const AutoPtr<GroupChangePacket> packet = group->NewChangePacket();
        // Assigned, not added, so the packet has just this flag when the child goes in.
        packet->mFlags = flag;
        (packet.Get()->*change)(node);
        manager.renderManager()->ChangeNode(packet.Get());
    }
    return true;
}

} // namespace

void GsCustomizedChangePacket::apply(GsObjectManager* manager, const GsChangePacketEntry&) {
    // Made before the target is looked up, so makeRenderPacket runs even when there is no manager
    // to take the result.
    const AutoPtr<IChangePacket> packet = makeRenderPacket();
    if (PersistentObjectManager* target = renderManager(manager); packet && target)
        target->ChangeNode(packet.Get());
}

GsAddNodePacket::GsAddNodePacket(ARenderNode* node) : m_node(node) {}
GsAddNodePacket::~GsAddNodePacket() = default;
void GsAddNodePacket::apply(GsObjectManager* manager, const GsChangePacketEntry& entry) {
    PersistentObjectManager* target = renderManager(manager);
    // A target implies a manager, so it can be dereferenced here. With sub-worlds, key 7 goes to
    // the group of 7, while key 0 reaches AddNode.
    if (target && !changeSubWorld(*manager, entry.worldKey, 0x10000000, &GroupChangePacket::ChildToAdd, m_node.Get()))
        target->AddNode(m_node.Get());
}

GsRemoveNodePacket::GsRemoveNodePacket(ARenderNode* node) : m_node(node) {}
GsRemoveNodePacket::~GsRemoveNodePacket() = default;
void GsRemoveNodePacket::apply(GsObjectManager* manager, const GsChangePacketEntry& entry) {
    PersistentObjectManager* target = renderManager(manager);
    if (target &&
        !changeSubWorld(*manager, entry.worldKey, 0x20000000, &GroupChangePacket::ChildToRemove, m_node.Get()))
        target->RemoveNode(m_node.Get());
}

GsVyrChangePacketWrapper::GsVyrChangePacketWrapper(IChangePacket* packet) : m_packet(packet) {}
GsVyrChangePacketWrapper::~GsVyrChangePacketWrapper() = default;
void GsVyrChangePacketWrapper::apply(GsObjectManager* manager, const GsChangePacketEntry&) {
    if (PersistentObjectManager* target = renderManager(manager))
        target->ChangeNode(m_packet.Get());
}

GsZDepthChangePacketWrapper::GsZDepthChangePacketWrapper(ARenderNode* node, uint32_t segment, float z, float secondZ)
    : m_node(node), m_segment(segment), m_z(z), m_secondZ(secondZ) {}
GsZDepthChangePacketWrapper::~GsZDepthChangePacketWrapper() = default;
void GsZDepthChangePacketWrapper::apply(GsObjectManager* manager, const GsChangePacketEntry&) {
    PersistentObjectManager* target = renderManager(manager);
    // Segments need a DrawZDepthWorld; a world without that interface is left alone. The entry's
    // key plays no part, so the change goes to the manager's own world.
    auto* world = VYR::Objects::InterfaceOf<VYR::Tessaro::DrawZDepthWorld>(target ? target->World() : nullptr);
    if (!world)
        return;
    const AutoPtr<IChangePacket> packet =
        new VYR::Tessaro::ZDepthChangePacket(m_node.Get(), world, int32_t(m_segment), m_z, m_secondZ);
    target->ChangeNode(packet.Get());
}

GsRenderOrderChangePacketWrapper::GsRenderOrderChangePacketWrapper(ARenderNode* node, double order)
    : m_node(node), m_order(order) {}
GsRenderOrderChangePacketWrapper::~GsRenderOrderChangePacketWrapper() = default;
void GsRenderOrderChangePacketWrapper::apply(GsObjectManager* manager, const GsChangePacketEntry& entry) {
    PersistentObjectManager* target = renderManager(manager);
    IWorld* world = target ? target->World() : nullptr;
    // The packet needs the world that the node stands in, so a key replaces the manager's world by
    // its group's. A key without a group leaves null, and nothing is changed.
    if (world && manager->hasSubWorlds() && entry.worldKey != 0) {
        const GroupNode* group = manager->subWorld(entry.worldKey);
        world = group ? group->World() : nullptr;
    }
    if (!world)
        return;
    const AutoPtr<IChangePacket> packet = new VYR::Tessaro::RenderOrderChangePacket(m_node.Get(), world, m_order);
    target->ChangeNode(packet.Get());
}
