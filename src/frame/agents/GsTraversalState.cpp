/*
 * Puts a node's depth bias and rasterizer override into effect, and goes back to the device's own
 * state for nodes without an override. A record per thread holds that own state, the state set
 * last and the overrides already resolved. It is cleared at the outermost beginPass and endPass,
 * so the two must pair up.
 */
#include "frame/agents/GsTraversalState.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"

#include <map>

using namespace VYR::Devices;

namespace {

/// The state that nodes without an override are drawn with, and what was set last. Draw thread.
struct Rasterizer {
    int passes = 0;
    AutoPtr<ARasterizerState> base, applied;
    /// Overrides as they are over the base.
    std::map<const void*, AutoPtr<ARasterizerState>> resolved;

    void forget() {
        base = applied = nullptr;
        resolved.clear();
    }
};
Rasterizer& passState() {
    static thread_local Rasterizer state;
    return state;
}

} // namespace

void GsTraversalState::beginPass() {
    if (passState().passes++ == 0)
        passState().forget();
}
void GsTraversalState::endPass() {
    if (--passState().passes == 0)
        passState().forget();
}

void GsTraversalState::Assign(const ClientTraversalState& other) {
    const auto& from = static_cast<const GsTraversalState&>(other);
    rasterizer = from.rasterizer;
    bias = from.bias;
}

void GsTraversalState::Apply(ADrawContext& context) {
    // The bias adds to what the context has: 2 on top of 3 gives 5.
    context.Bias(context.Bias() + bias);
    AVirtualDevice* device = context.VirtualDevice();
    if (!device)
        return;
    Rasterizer& known = passState();
    ARasterizerState* const present = device->RasterizerState();
    // A state that is neither of the two was set elsewhere. It becomes the new base, and what was
    // resolved over the old one no longer holds.
    if (present != known.base.Get() && present != known.applied.Get()) {
        known.base = present;
        known.resolved.clear();
    }
    ARasterizerState* wanted = known.base.Get();
    if (rasterizer && rasterizer->state()) {
        AutoPtr<ARasterizerState>& resolved = known.resolved[rasterizer.Get()];
        // Without a base there is nothing to merge with, so the override's state is used as it
        // stands.
        if (!resolved)
            resolved = known.base ? known.base->Resolve(device, rasterizer->state()->Desc)
                                  : AutoPtr<ARasterizerState>(rasterizer->state());
        wanted = resolved.Get();
    }
    // Recorded so that the next call doesn't take this state for a new base.
    known.applied = wanted;
    if (wanted != present)
        device->SetRasterizerState(wanted);
}

void GsDiagTraverseState::Assign(const ClientTraversalState& other) {
    object = static_cast<const GsDiagTraverseState&>(other).object;
}

void GsDiagTraverseState::Apply(ADrawContext& context) {
    if (context.VirtualDevice())
        context.VirtualDevice()->DiagnosticObject(object.Get());
}
