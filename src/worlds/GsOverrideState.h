#pragma once

#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

/// A device state that render nodes carry to replace the view's own. One object for each distinct state; shared by the
/// nodes, read on the draw thread.
template <typename State>
class GsOverrideState final : public VYR::Objects::ARefCounted,
                              public VYR::Objects::NetObjectCountImpl<GsOverrideState<State>> {
public:
    explicit GsOverrideState(State* state) : m_state(state) {}
    State* state() const { return m_state.Get(); }
    int CurObjectCount() const override { return VYR::Objects::NetObjectCountImpl<GsOverrideState>::mNetObjectCount; }

private:
    VYR::Objects::AutoPtr<State> m_state;
};
