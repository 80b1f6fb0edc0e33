/*
 * Reports a call from the wrong thread before asserting, since assert() does nothing where NDEBUG
 * is set.
 */
#include "common/assertMainThread.h"

#include "common/GsGlobals.h"
#include "render/device/Sys.h"

#include <cassert>

void assertMainThread() {
    const bool isMain = GsGlobals::get().onMainThread();
    if (!isMain)
        VYR::Devices::Sys::Error(L"called on a thread other than the one that loaded the library");
    assert(isMain);
}
