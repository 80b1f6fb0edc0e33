#include "common/GsGlobals.h"

#include "common/GsSlot.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxGsKernelReactor.h"

#include <algorithm>

namespace {
/// Makes the shared state while the library is loaded, so that its thread is known as the main thread. The state itself
/// outlives this: other exit-time code may still look at it.
struct Lifetime {
    Lifetime() { GsGlobals::get(); }
    ~Lifetime() { GsSlotBase::clearAll(GsSlotLife::Process); }
} lifetime;
} // namespace

GsGlobals::GsGlobals() = default;

constinit std::atomic<GsGlobals*> GsGlobals::s_globals{nullptr};

GsGlobals& GsGlobals::make() {
    static GsGlobals* const globals = new GsGlobals;
    s_globals.store(globals, std::memory_order_release);
    return *globals;
}

void GsGlobals::notifyFrameCallbacks(ZxGsView* view, uint8_t flag) {
    const auto callbacks = frameCallbacks; // one of them may remove itself
    for (GsFrameCallback callback : callbacks)
        callback(view, flag);
}

void GsGlobals::tellKernelReactors(void (ZxGsKernelReactor::*tell)(ZxGsView*, bool), ZxGsView* view, bool flag) {
    for (ZxGsKernelReactor* reactor : std::vector(kernelReactors)) {
        if (std::ranges::count(kernelReactors, reactor) == 0)
            continue; // one before has taken it out
        try {
            (reactor->*tell)(view, flag);
        } catch (...) { // theirs to know
        }
    }
}

void GsGlobals::askForUserBreak() {
    ZxDbHostApplicationServices* services = zxdbHostApplicationServices();
    m_userBreak = services && services->userBreak(true) == 1;
}

bool GsGlobals::recheckUserBreak() {
    if (ZxDbHostApplicationServices* services = zxdbHostApplicationServices()) {
        const uint32_t state = services->stateWord;
        services->stateWord = state | 0x10;
        m_userBreak = services->userBreak(true) == 1;
        services->stateWord = state;
    }
    return m_userBreak;
}
