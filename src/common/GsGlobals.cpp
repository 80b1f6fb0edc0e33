/*
 * Creates the one globals object and carries frame, reactor and user-break calls to the host. They
 * go through GsDoor, so an exception from the host ends there.
 */
#include "common/GsGlobals.h"

#include "common/GsDoor.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxGsKernelReactor.h"

namespace {
/// Made while the library is loaded, so that its thread is known as the main thread.
[[maybe_unused]] const GsGlobals& madeAtStart = GsGlobals::get();
} // namespace

GsGlobals::GsGlobals() = default;

// Null before any dynamic initializer runs, so make() may be called from one and its store isn't
// overwritten later.
constinit std::atomic<GsGlobals*> GsGlobals::s_globals{nullptr};

GsGlobals& GsGlobals::make() {
    static GsGlobals globals;
    s_globals.store(&globals, std::memory_order_release);
    return globals;
}

void GsGlobals::notifyFrameCallbacks(ZxGsView* view, uint8_t flag) {
    const auto callbacks = frameCallbacks; // one of them may remove others
    // Walks the copy but asks the live set, so a callback removed meanwhile is skipped.
    for (GsFrameCallback callback : callbacks)
        if (frameCallbacks.contains(callback))
            GsDoor::callHost([&] { callback(view, flag); });
}

void GsGlobals::tellKernelReactors(void (ZxGsKernelReactor::*tell)(ZxGsView*, bool), ZxGsView* view, bool flag) {
    GsDoor::tellAll(kernelReactors, [&](ZxGsKernelReactor& reactor) { (reactor.*tell)(view, flag); });
}

void GsGlobals::askForUserBreak() {
    ZxDbHostApplicationServices* services = zxdbHostApplicationServices();
    // Without services, or when the host throws, the answer is no break.
    m_userBreak = services && GsDoor::callHost([=] { return services->userBreak(true); }, 0) == 1;
}

bool GsGlobals::recheckUserBreak() {
    if (ZxDbHostApplicationServices* services = zxdbHostApplicationServices()) {
        const uint32_t state = services->stateWord;
        services->stateWord = state | 0x10;
        m_userBreak = GsDoor::callHost([=] { return services->userBreak(true); }, 0) == 1;
        // Reached even when userBreak throws, because callHost answers 0 then.
        services->stateWord = state;
    }
    return m_userBreak;
}
