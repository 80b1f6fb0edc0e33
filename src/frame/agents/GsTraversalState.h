#pragma once

#include "render/device/DeviceStates.h"
#include "render/scene/ClientTraversalState.h"
#include "worlds/GsOverrideState.h"

/// What the agents found out about a node beyond the library's own state: another rasterizer state and a depth bias. It
/// takes effect before the node's items are drawn. Draw thread.
class GsTraversalState final : public VYR::Graphics::ClientTraversalState {
    VYR_INTERFACE(GsTraversalState, VYR::Graphics::ClientTraversalState, L"GsTraversalState")
    using Override = GsOverrideState<VYR::Devices::ARasterizerState>;

    GsTraversalState* Clone() override { return new GsTraversalState(*this); }
    GsTraversalState* Create() override { return new GsTraversalState; }
    void Assign(const ClientTraversalState& other) override;
    void Assign(const ClientTraversalState& other, int) override { Assign(other); }
    void Apply(VYR::Devices::ADrawContext& context) override;
    void Reset() override { rasterizer = nullptr; }

    VYR::Objects::AutoPtr<Override> rasterizer;
    int32_t bias = 0;

    /// Between these the device's own state is known: what it has when the first pass begins. They nest.
    static void beginPass();
    static void endPass();
};

/// Marks what is drawn for a diagnosis. Draw thread.
class GsDiagTraverseState final : public VYR::Graphics::ClientTraversalState {
    VYR_INTERFACE(GsDiagTraverseState, VYR::Graphics::ClientTraversalState, L"GsDiagTraverseState")
    GsDiagTraverseState* Clone() override { return new GsDiagTraverseState(*this); }
    GsDiagTraverseState* Create() override { return new GsDiagTraverseState; }
    void Assign(const ClientTraversalState& other) override;
    void Assign(const ClientTraversalState& other, int) override { Assign(other); }
    void Apply(VYR::Devices::ADrawContext& context) override;
    void Reset() override { object = nullptr; }

    VYR::Objects::AutoPtr<VYR::Objects::ARefCounted> object;
};
