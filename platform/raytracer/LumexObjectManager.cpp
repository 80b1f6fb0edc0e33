/*
 * Counts the changes of a world in two stages: node calls raise a pending count, and SyncChanges
 * folds what is pending into the change count that a scene compares. A new world, a new context or
 * a new agent counts at once. Each manager enters a static list when built and leaves it when
 * destroyed, which lets Of find it by its world.
 */
#include "raytracer/LumexObjectManager.h"

#include <algorithm>

#include "render/device/ADrawContext.h"
#include "render/objects/UString.h"
#include "render/scene/IChangePacket.h"
#include "render/traversal/ListOfAgents.h"

namespace VYR::Lumex {

static std::vector<LumexObjectManager*>& All() {
    static std::vector<LumexObjectManager*> all;
    return all;
}

LumexObjectManager::LumexObjectManager(int) {
    for (const wchar_t* name : {L"DrawFilterAgent", L"LODAgent", L"SwapAgent"})
        m_agents.push_back(Objects::Intern(name));
    All().push_back(this);
}
LumexObjectManager::~LumexObjectManager() { std::erase(All(), this); }

void LumexObjectManager::World(Objects::IWorld* world) {
    m_world = world;
    m_pending = 0;
    ++m_changes;
}

void LumexObjectManager::SyncChanges() {
    // Five nodes added before one sync raise the count by 1, not by 5; a sync with nothing pending
    // leaves it alone.
    if (m_pending)
        ++m_changes;
    m_pending = 0;
}

void LumexObjectManager::ChangeNode(Graphics::IChangePacket* packet) {
    if (packet)
        ++m_pending;
}

void LumexObjectManager::DrawContext(Devices::ADrawContext*) { ++m_changes; }

bool LumexObjectManager::InsertAgent(const Objects::UString* name, int position) {
    if (!name || !Graphics::ListOfAgents().AddAgent(name))
        return false;
    // With three agents, position 7 becomes 3 and appends, and -1 becomes 0.
    const auto at = std::clamp<std::ptrdiff_t>(position, 0, std::ptrdiff_t(m_agents.size()));
    m_agents.insert(m_agents.begin() + at, name);
    ++m_changes;
    return true;
}

const LumexObjectManager* LumexObjectManager::Of(const Objects::IWorld* world) {
    for (const LumexObjectManager* manager : All())
        if (world && manager->m_world == world)
            return manager;
    return nullptr;
}

} // namespace VYR::Lumex
