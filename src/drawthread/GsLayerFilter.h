#pragma once

#include "render/Forward.h"

/// Whether the node's layer is filtered out of all views. Any thread.
inline bool isOnFilteredLayer(const VYR::Graphics::ARenderNode*) { return false; }
