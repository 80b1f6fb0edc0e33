// The tracer's side of a world: which of its nodes are traced, and that they have changed. The nodes themselves are
// read where they are, once the world has taken its changes. Draw thread.
#pragma once

#include <vector>

#include "render/objects/AutoPtr.h"
#include "render/scene/IObjectManager.h"

namespace VYR::Lumex {

/// What a world of the render library may answer as its tracer side.
class ILumexWorld {
public:
    virtual ~ILumexWorld() = default;
};

class LumexWorld : public ILumexWorld {
public:
    /// Takes no reference.
    explicit LumexWorld(Objects::IWorld* world) : m_world(world) {}
    Objects::IWorld* World() const { return m_world; }

private:
    Objects::IWorld* m_world;
};

class ILumexObjectManager {
public:
    virtual void VirtualDevice(Devices::AVirtualDevice* device) = 0;
    virtual void Forwarding(bool on) = 0;
    virtual const std::vector<const Objects::UString*>& Agents() const = 0;
    virtual void DrawContext(Devices::ADrawContext* context) = 0;
    virtual bool AddAgent(const Objects::UString* name) = 0;
    virtual bool InsertAgent(const Objects::UString* name, int position) = 0;
    virtual void Initialize() = 0;

protected:
    ~ILumexObjectManager() = default;
};

class LumexObjectManager {
public:
    explicit LumexObjectManager(int kind);
    ~LumexObjectManager();
    LumexObjectManager(const LumexObjectManager&) = delete;

    /// Null: nothing is traced.
    void World(Objects::IWorld* world);
    /// Until this is called, changes don't count.
    void SyncChanges();
    void AddNode(Graphics::ARenderNode*) { ++m_pending; }
    void RemoveNode(Graphics::ARenderNode*) { ++m_pending; }
    void ChangeNode(Graphics::IChangePacket* packet);

    void VirtualDevice(Devices::AVirtualDevice* device) { m_device = device; }
    void DrawContext(Devices::ADrawContext* context);
    const std::vector<const Objects::UString*>& Agents() const { return m_agents; }
    bool AddAgent(const Objects::UString* name) { return InsertAgent(name, int(m_agents.size())); }
    /// A position beyond the end appends; false for an unknown agent.
    bool InsertAgent(const Objects::UString* name, int position);
    void Initialize() {}

    /// The manager that serves the world, or null.
    static const LumexObjectManager* Of(const Objects::IWorld* world);
    /// Differs after each change that counts.
    std::uint64_t ChangeCount() const { return m_changes; }

private:
    Objects::IWorld* m_world = nullptr;
    Devices::AVirtualDevice* m_device = nullptr;
    std::vector<const Objects::UString*> m_agents;
    std::uint64_t m_pending = 0, m_changes = 0;
};

} // namespace VYR::Lumex
