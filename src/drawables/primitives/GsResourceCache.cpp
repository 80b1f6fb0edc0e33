#include "drawables/primitives/GsResourceCache.h"

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/Threads.h"

void releaseOnDrawThread(VYR::Objects::ARefCounted* object) {
    GsDrawThread* drawThread = GsGlobals::get().drawThread;
    if (drawThread && GsGlobals::get().onMainThread())
        drawThread->releaseRef(object);
    else
        object->ReleaseRef();
}

int64_t resourceClockTicks() { return VYR::OS::ClockTicks(); }
