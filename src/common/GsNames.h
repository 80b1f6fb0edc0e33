#pragma once

#include "render/Forward.h"

/// The names by which the system and the render library know fragments, parameters, agents and node classes. Interned
/// once while the library loads, compared by pointer, read by every thread. The list stands in GsNames.inc.
/// Not for initialisers of other static objects, which may run earlier.
namespace GsName {
using VYR::Objects::UString;

#define GS_NAME(name) extern const UString* const name;
#define GS_NAME_AS(name, text) extern const UString* const name;
#include "common/GsNames.inc"
#undef GS_NAME
#undef GS_NAME_AS
} // namespace GsName
