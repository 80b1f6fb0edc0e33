#pragma once

#include <cstdint>

class ZxGiDrawable;

/// What the flags of a scene node say about the class of its drawable: which host invalidations concern it and how it
/// nests. Plain value, made on the main thread.
struct GsEntityClass {
    static GsEntityClass of(const ZxGiDrawable& drawable);

    uint32_t flags = 0;  // GsNodeFlag
    uint32_t flags2 = 0; // GsNodeFlag2
};
