#include "common/GsGlobals.h"

#include "common/GsSlot.h"
#include "host/ZxDbHostApplicationServices.h"
#include "kernel/GsDrawableReactor.h"
#include "view/GsView.h"

namespace {
/// Makes the shared state while the library is loaded, so that its thread is known as the main thread and drawable
/// events are heard before a kernel exists. The state itself outlives this: other exit-time code may still look at it.
struct Lifetime {
    Lifetime() { GsGlobals::get(); }
    ~Lifetime() { GsSlotBase::clearAll(GsSlotLife::Process); }
    GsDrawableReactor reactor;
} lifetime;
} // namespace

GsGlobals::GsGlobals() = default;

GsGlobals& GsGlobals::get() {
    static GsGlobals* const globals = new GsGlobals;
    return *globals;
}

void GsGlobals::notifyFrameCallbacks(ZxGsView* view, uint8_t flag) {
    const auto callbacks = frameCallbacks; // one of them may remove itself
    for (GsFrameCallback callback : callbacks)
        callback(view, flag);
}

bool GsGlobals::pollUserBreak(const GsView* view) {
    if (++m_breakPolls % 64 == 0 && !(view && view->isDrawing() && m_userBreak)) {
        ZxDbHostApplicationServices* services = zxdbHostApplicationServices();
        m_userBreak = services && services->userBreak(true) == 1;
    }
    m_breaks += m_userBreak;
    return m_userBreak;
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
