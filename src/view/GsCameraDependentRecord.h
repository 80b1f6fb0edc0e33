#pragma once

#include "common/GsClipSet.h"
#include "scene/GsDrawable.h"
#include "scene/state/GsTraitsStack.h"

/// A drawable whose transform depends on the camera, with the state in which the walk met it: when only the camera
/// moves, the view draws it again from here. Owned by the view, main thread.
struct GsCameraDependentRecord {
    GsPtr<GsDrawable> drawable;
    TraitsStateRecord traits;
    GsDrawable* node = nullptr; ///< being drawn at the time
    GsInstanceStackEntry instance;
    KV_Matrix transform;             ///< without the view's mirroring
    size_t depth = 0;                ///< of the transform stack
    std::vector<GsClipSet> clipSets; ///< the one in force, if any
};
