#pragma once

#include "render/Forward.h"
#include "render/objects/AutoPtr.h"
#include "render/scene/PersistentObjectManager.h"

#include <cstdint>
#include <map>
#include <memory>

/// What the object managers of a view are remade for.
struct GsObjectManagerParams {
    bool newWorlds = true; ///< false: worlds that can, keep their nodes
    bool rayTracer = false;
    bool drawOrder = false;
};

/// The way into one world of a draw view. The view owns one for each world type; draw thread.
class GsObjectManager {
public:
    explicit GsObjectManager(uint32_t worldType) : m_worldType(worldType) {}
    virtual ~GsObjectManager();
    GsObjectManager(const GsObjectManager&) = delete;
    /// The kind that serves the world type.
    static std::unique_ptr<GsObjectManager> create(uint32_t worldType);

    /// Makes a new manager, and a new world unless the old one is kept.
    void recreate(const GsObjectManagerParams& params);
    /// Before the virtual device goes. The next recreate makes a new world.
    virtual void releaseWorld();

    /// Null while there is no world.
    VYR::Graphics::PersistentObjectManager* renderManager() const noexcept { return m_manager.get(); }
    VYR::Objects::IWorld* world() const noexcept { return m_manager ? m_manager->World() : nullptr; }
    /// Puts what was changed since into the world.
    void syncChanges() {
        if (m_manager && m_manager->ChangePacketCount() > 0)
            m_manager->SyncChanges();
    }

    /// Whether the world consists of sub-worlds with keys; nodes then go into those.
    virtual bool hasSubWorlds() const { return false; }
    virtual VYR::Graphics::GroupNode* subWorld(int64_t key) const { return nullptr; }

protected:
    virtual VYR::Objects::AutoPtr<VYR::Objects::IWorld> makeWorld(const GsObjectManagerParams& params) const;
    virtual bool keepsWorld() const;
    virtual void worldReplaced() {}

    const uint32_t m_worldType;
    std::unique_ptr<VYR::Graphics::PersistentObjectManager> m_manager;
};

/// Sprites, and where they are picked: each model's nodes are in a group of its own, which can be moved as a whole.
/// What has no key stands beside the groups.
class GsSpriteOM final : public GsObjectManager {
public:
    using GsObjectManager::GsObjectManager;
    ~GsSpriteOM() override;

    /// Those with a greater order are drawn later. False when there is one already.
    bool createSubWorld(int64_t key, double order = 0);
    /// 0: all. False when there is none.
    bool destroySubWorld(int64_t key);
    /// False when it is there already.
    bool moveSubWorld(int64_t key, const VYR::Objects::Matrix4<double>& toWorld);
    void releaseWorld() override;
    bool hasSubWorlds() const override { return true; }
    VYR::Graphics::GroupNode* subWorld(int64_t key) const override;

private:
    void worldReplaced() override;
    void drop(VYR::Graphics::GroupNode& group);

    std::map<int64_t, VYR::Objects::AutoPtr<VYR::Graphics::GroupNode>> m_subWorlds;
};
