/*
 * Puts the ray tracer beside the ordinary renderer by wrapping the world class and the object
 * manager class. The manager passes each change to its base M first and then, while m_forwarding
 * is set, to m_tracer. Forwarding() turns this on and off and gives the tracer the current world
 * or takes it away. Agents, draw context and device go to the tracer whether it forwards or not.
 */
#pragma once

#include "raytracer/LumexObjectManager.h"
#include "render/objects/AutoPtr.h"
#include "render/scene/ChangePacket.h"

#include <utility>

namespace VYR::Lumex {

/// A world of the render library that the ray tracer sees, too. Draw thread.
template <class W>
class LumexWorldWrapper final : public W, public LumexWorld {
public:
    // W is the first base and so is complete when this is handed to LumexWorld as a world.
    template <class... Arguments>
    explicit LumexWorldWrapper(Arguments&&... arguments)
        : W(std::forward<Arguments>(arguments)...), LumexWorld(static_cast<Objects::IWorld*>(this)) {}
};

/// Hands each change to the ordinary object manager and, while forwarding, to the ray tracer's as well. Draw thread.
template <class M>
class LumexObjectManagerDelegator final : public M, public Lumex::ILumexObjectManager {
public:
    LumexObjectManagerDelegator(Devices::AVirtualDevice* device, Objects::IWorld* world) : M(device, world) {
        m_tracer.VirtualDevice(device);
    }

    using M::World;
    // While forwarding is off the tracer isn't told of the new world; Forwarding(true) fetches it
    // from M later.
    void World(Objects::IWorld* world) override {
        M::World(world);
        if (m_forwarding)
            m_tracer.World(world);
    }
    void SyncChanges() override {
        M::SyncChanges();
        if (m_forwarding)
            m_tracer.SyncChanges();
    }
    void AddNode(Graphics::ARenderNode* node) override {
        M::AddNode(node);
        if (m_forwarding)
            m_tracer.AddNode(node);
    }
    void RemoveNode(Graphics::ARenderNode* node) override {
        M::RemoveNode(node);
        if (m_forwarding)
            m_tracer.RemoveNode(node);
    }
    void ChangeNode(Graphics::IChangePacket* packet) override {
        // This reference keeps the packet alive through both calls, whatever the ordinary manager
        // does with its own.
        const Objects::AutoPtr<Graphics::IChangePacket> held(packet);
        Objects::AutoPtr<Graphics::IChangePacket> forwarded(packet);
        // The ordinary manager may use up what it gets.
        if (auto* known = m_forwarding ? dynamic_cast<Graphics::ChangePacket*>(packet) : nullptr) {
            // The copy must be made before M sees the packet. Packets that aren't a ChangePacket
            // can't be copied this way and go to both managers as they are.
            Objects::AutoPtr<Graphics::ChangePacket> copy(known->New());
            copy->Copy(*known);
            forwarded = copy;
        }
        M::ChangeNode(packet);
        if (m_forwarding)
            m_tracer.ChangeNode(forwarded.Get());
    }
    Lumex::ILumexObjectManager* ILumexObjectManager() override { return this; }
    void Initialize() override { M::Initialize(); }

    // Reaches the tracer alone; M got its device in the constructor.
    void VirtualDevice(Devices::AVirtualDevice* device) override { m_tracer.VirtualDevice(device); }
    void Forwarding(bool on) override {
        // Without this check a repeated call would hand the tracer its world once more.
        if (on == m_forwarding)
            return;
        m_forwarding = on;
        m_tracer.World(on ? M::World() : nullptr);
    }
    const std::vector<const Objects::UString*>& Agents() const override { return m_tracer.Agents(); }
    void DrawContext(Devices::ADrawContext* context) override { m_tracer.DrawContext(context); }
    bool AddAgent(const Objects::UString* name) override { return m_tracer.AddAgent(name); }
    bool InsertAgent(const Objects::UString* name, int position) override {
        return m_tracer.InsertAgent(name, position);
    }

private:
    bool m_forwarding = false;
    LumexObjectManager m_tracer{1};
};

} // namespace VYR::Lumex
