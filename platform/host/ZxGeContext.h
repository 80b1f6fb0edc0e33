#pragma once

#include "host/ZxGeTol.h"

/// Holder of the global tolerance; set it before drawing starts.
struct ZxGeContext {
    static inline constinit ZxGeTol gTol{};
};
