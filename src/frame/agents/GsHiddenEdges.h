#pragma once

#include "render/Forward.h"

/// Behind faces lines of faces show, and plain lines, where their style says so.
bool mayHaveHiddenEdges(VYR::Graphics::ARenderNode& node);
