/*
 * Hands out one shared object and forwards the Lumex calls to function pointers, which may be
 * null.
 */
#include "render/fragments/VYRGlobals.h"

#include "render/device/Sys.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Tessaro {

VYRGlobals* VYRGlobals::Instance() {
    static Objects::AutoPtr<VYRGlobals> instance(new VYRGlobals);
    return instance;
}

void VYRGlobals::InitStyleEngine() { Devices::Sys::StyleEngine(); }
void VYRGlobals::InitText() {}
// Without a start function the answer is false.
bool VYRGlobals::initializeLumex() { return mStartLumex && mStartLumex(); }
void VYRGlobals::ShutDownRayTracer() {
    if (mStopLumex)
        mStopLumex();
}

} // namespace VYR::Tessaro
