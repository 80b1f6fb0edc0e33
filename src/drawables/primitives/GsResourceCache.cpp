/*
 * Forwards the cache's releases and clock reads, so that its template header needs neither draw
 * thread nor clock.
 */
#include "drawables/primitives/GsResourceCache.h"

#include "drawthread/GsDrawThread.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/Threads.h"

void releaseOnDrawThread(VYR::Objects::ARefCounted* object) { GsDrawThread::releaseRef(object); }

int64_t resourceClockTicks() { return VYR::OS::ClockTicks(); }
