#pragma once

#include "render/AutoPtr.h"
#include "render/Forward.h"

#include <cstdint>

/// The way into one world of a draw view. Draw thread.
class GsObjectManager {
public:
    explicit GsObjectManager(VYR::Graphics::PersistentObjectManager* manager) : m_manager(manager) {}
    virtual ~GsObjectManager() = default;

    /// Null while there is no world.
    VYR::Graphics::PersistentObjectManager* renderManager() const noexcept { return m_manager; }
    /// Whether the world consists of sub-worlds with keys; nodes then go into those.
    virtual bool hasSubWorlds() const { return false; }
    virtual VYR::Graphics::GroupNode* subWorld(int64_t key) const { return nullptr; }

protected:
    VYR::Graphics::PersistentObjectManager* m_manager;
};
