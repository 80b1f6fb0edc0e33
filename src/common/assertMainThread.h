#pragma once

#include "common/GsGlobals.h"

#include <cassert>

/// At the doors of what belongs to the host's user-interface thread. Costs nothing in release builds.
inline void assertMainThread() { assert(GsGlobals::get().onMainThread()); }
