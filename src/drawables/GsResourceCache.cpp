/*
 * Gives up a reference through the draw thread when called on the main thread, else at once, and
 * supplies clock ticks for resources.
 */
#include "drawables/GsResourceCache.h"

#include "drawthread/GsDrawThread.h"
#include "kernel/GsGlobals.h"
#include "render/ARefCounted.h"
#include "render/Threads.h"

void releaseOnDrawThread(VYR::Objects::ARefCounted* object) {
    GsDrawThread* drawThread = GsGlobals::get().drawThread;
    if (drawThread && GsGlobals::get().onMainThread())
        drawThread->releaseRef(object);
    else
        object->ReleaseRef();
}

int64_t resourceClockTicks() { return VYR::OS::ClockTicks(); }
