#pragma once

#include "render/traversal/AAgent.h"
#include "worlds/DrawOrderWorld.h"

namespace VYR::Tessaro {

/// An agent that works for one draw-order world: the one that it was given, else that of the pass. Draw thread and
/// traversal workers.
class DrawOrderAgent : public AAgent {
public:
    /// Null: not while such a world is walked.
    BaseDrawOrderWorld* world() const { return m_world; }
    /// The world outlives the agent, or its last pass.
    void serve(BaseDrawOrderWorld* world) { m_own = world; }

    /// Whether it keeps items for the end of their segment.
    virtual bool drawsDeferred() const { return false; }
    virtual void drawDeferred(ADrawContext&, StateSetter&, DrawContextPool*) {}

protected:
    void beginPass(IWorld* walked) { m_world = m_own ? m_own : InterfaceOf<BaseDrawOrderWorld>(walked); }
    template <class A>
    A* copy() const {
        auto* made = new A;
        made->serve(m_own);
        return made;
    }

private:
    BaseDrawOrderWorld* m_own = nullptr;
    BaseDrawOrderWorld* m_world = nullptr;
};

} // namespace VYR::Tessaro
