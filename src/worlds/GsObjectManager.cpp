/*
 * Makes the world for each world type and the manager through which nodes enter it. recreate()
 * either makes a fresh world or carries the old one over, puts a new manager in front of it, and
 * reports a replaced world through worldReplaced(). The sprite variant keeps its groups in a map
 * beside the world, so they outlast a released or replaced one and are added to the next. Between
 * releaseWorld() and recreate() there is no world, hence the null checks in the sub-world methods.
 */
#include "worlds/GsObjectManager.h"

#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "render/scene/ARenderList.h"
#include "render/scene/GroupNode.h"
#include "render/scene/SpatialCells.h"
#include "worlds/GsSelectionWorld.h"
#include "worlds/GsWorldTypes.h"
#include "worlds/LumexObjectManagerDelegator.h"
#include "worlds/RenderOrderedList.h"
#include "worlds/RenderSkipList.h"
#include "worlds/newDrawOrderWorld.h"

using namespace VYR::Graphics;

GsObjectManager::~GsObjectManager() = default;

std::unique_ptr<GsObjectManager> GsObjectManager::create(uint32_t worldType) {
    if (worldType == GsWorldType::Sprite || worldType == GsWorldType::TransientSelection)
        return std::make_unique<GsSpriteOM>(worldType);
    return std::make_unique<GsObjectManager>(worldType);
}

/// What the main world and the highlights show is made anew after every reset.
bool GsObjectManager::keepsWorld() const {
    // The highlights are taken as one range of values, so a type numbered between HighlightFace
    // and HighlightLegacy counts as a highlight too.
    return m_worldType != GsWorldType::Main &&
           (m_worldType < GsWorldType::HighlightFace || m_worldType > GsWorldType::HighlightLegacy);
}

AutoPtr<IWorld> GsObjectManager::makeWorld(const GsObjectManagerParams& params) const {
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    using VYR::Lumex::LumexWorldWrapper;
    using VYR::Tessaro::DrawZDepthWorld, VYR::Tessaro::RenderSkipList;
    const bool isTraced = params.rayTracer && m_worldType == GsWorldType::Main;
    // Tested before plain tracing, so a main world with both settings gets the wrapper around the
    // depth world. HighlightLegacy is never traced, since isTraced holds for the main world alone.
    if (params.drawOrder && (m_worldType == GsWorldType::Main || m_worldType == GsWorldType::HighlightLegacy))
        return isTraced ? newDrawOrderWorld<LumexWorldWrapper<DrawZDepthWorld>>(device)
                        : newDrawOrderWorld<DrawZDepthWorld>(device);
    if (isTraced)
        return new LumexWorldWrapper<RenderSkipList>(device, RenderSkipList::kLocaleCell);
    // A TransientSelection world is kept across resets, yet needs the same kind of list as those
    // that are not, so it is named here.
    if (!keepsWorld() || m_worldType == GsWorldType::TransientSelection)
        return new RenderSkipList(device, RenderSkipList::kLocaleCell);
    if (isOrderedWorld(m_worldType))
        return new VYR::Tessaro::RenderOrderedList(device);
    if (m_worldType == GsWorldType::Selection)
        return new GsSelectionWorld;
    return new ARenderList(device, 0);
}

void GsObjectManager::recreate(const GsObjectManagerParams& params) {
    AutoPtr<IWorld> world;
    // After releaseWorld() there is no manager to take a world from, so a new one is made even if
    // newWorlds is false.
    const bool replaced = params.newWorlds || !keepsWorld() || !m_manager;
    if (replaced) {
        world = makeWorld(params);
    } else {
        // Changes still waiting belong to the old manager, which is replaced below; they have to
        // reach the kept world before that.
        syncChanges();
        world = m_manager->World();
    }
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    if (params.rayTracer && m_worldType == GsWorldType::Main) {
        using Delegator = VYR::Lumex::LumexObjectManagerDelegator<PersistentObjectManager>;
        auto delegator = std::make_unique<Delegator>(device, world.Get());
        delegator->InsertAgent(GsName::GsLayerFilterAgent, 0);
        delegator->InsertAgent(GsName::GsLMXSkip2DAgent, 4);
        m_manager = std::move(delegator);
    } else {
        m_manager = std::make_unique<PersistentObjectManager>(device, world.Get());
    }
    // Comes after m_manager is set, because the override reaches the new world through it.
    if (replaced)
        worldReplaced();
}

void GsObjectManager::releaseWorld() {
    // Without a manager world() is null and so is the cast, which makes a second release harmless.
    if (auto* released = dynamic_cast<AWorld*>(world()))
        released->ReleaseDeviceResources(); // others may hold its nodes
    m_manager.reset();
}

void GsSpriteOM::releaseWorld() {
    // Only the contents of the groups go. The groups stay in the map with their keys and orders
    // until worldReplaced() adds them to the next world.
    GsObjectManager::releaseWorld();
    for (auto& [model, group] : m_subWorlds)
        if (group->World())
            group->World()->Clear();
}

// The manager is a member of the base and still exists here, so the groups can be taken out of the
// world properly.
GsSpriteOM::~GsSpriteOM() { destroySubWorld(0); }

GroupNode* GsSpriteOM::subWorld(int64_t key) const {
    const auto found = m_subWorlds.find(key);
    return found == m_subWorlds.end() ? nullptr : found->second.Get();
}

bool GsSpriteOM::createSubWorld(int64_t key, double order) {
    // The lookup makes an empty entry for a new key, which is filled through the reference; an
    // existing group keeps its order and contents.
    AutoPtr<GroupNode>& group = m_subWorlds[key];
    if (group)
        return false;
    // The group gets its order and its own list before it is added, so the outer world never holds
    // it half made.
    group = new GroupNode;
    ASpatialCell::SetOrder(*group, order);
    group->World(new VYR::Tessaro::RenderOrderedList(GsGlobals::get().virtualDevice));
    if (world())
        world()->Add(group.Get());
    return true;
}

void GsSpriteOM::drop(GroupNode& group) {
    if (group.World())
        group.World()->Clear();
    if (world() && world()->Remove(&group))
        m_manager->WorldChanged(); // the panes don't see it otherwise
}

bool GsSpriteOM::destroySubWorld(int64_t key) {
    if (key == 0) {
        for (auto& [model, group] : m_subWorlds)
            drop(*group.Get());
        m_subWorlds.clear();
        return true;
    }
    const auto found = m_subWorlds.find(key);
    if (found == m_subWorlds.end())
        return false;
    // Must come before the erase, which gives up the map's reference to the group.
    drop(*found->second.Get());
    m_subWorlds.erase(found);
    return true;
}

bool GsSpriteOM::moveSubWorld(int64_t key, const VYR::Objects::Matrix4<double>& toWorld) {
    GroupNode* group = subWorld(key);
    VYR::Objects::Matrix4<double> present;
    if (group)
        group->WorldMatrix(present);
    if (!group || present == toWorld)
        return false;
    // The two notices enclose the change: the first goes out while the old matrix still holds, the
    // second once the new one is set.
    if (world())
        world()->NodeAboutToChange(group, VYR::Graphics::Matrix);
    group->WorldMatrix(toWorld, nullptr);
    if (world())
        world()->NodeChanged(group, VYR::Graphics::Matrix);
    return true;
}

/// The models stay attached to the view, and their nodes come again: into empty groups of the new world.
void GsSpriteOM::worldReplaced() {
    for (auto& [model, group] : m_subWorlds) {
        if (group->World())
            group->World()->Clear();
        world()->Add(group.Get());
    }
}
