#pragma once

#include "common/GsRecentAnswers.h"

#include <cstdint>

class ZxGiDrawable;
class ZxRxClass;

/// What the flags of a scene node say about the class of its drawable: which host invalidations concern it and how it
/// nests. Plain value, made on the main thread.
struct GsEntityClass {
    /// What is known of the classes of its neighbours: a block mostly holds entities of few classes.
    using Recent = GsRecentAnswers<const ZxRxClass*, GsEntityClass>;

    static GsEntityClass of(const ZxGiDrawable& drawable);
    static GsEntityClass of(const ZxGiDrawable& drawable, Recent& recent);

    uint32_t flags = 0;  // GsNodeFlag
    uint32_t flags2 = 0; // GsNodeFlag2
    bool isEntity = false;
    bool isViewport = false;
};
