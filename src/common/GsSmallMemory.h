#pragma once

#include "render/objects/SmallMemory.h"

/// What the render library's objects have, too.
using GsSmallMemory = VYR::Objects::SmallMemory;
using GsSmallObject = VYR::Objects::SmallObject;
