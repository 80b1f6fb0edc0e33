/*
 * Defines one interned string constant for each name listed in GsNames.inc, through two macros.
 */
#include "kernel/GsNames.h"

#include "render/UString.h"

namespace GsName {
#define GS_NAME_AS(name, text) const UString* const name = VYR::Objects::Intern(text);
#define GS_NAME(name) GS_NAME_AS(name, L## #name)
#include "kernel/GsNames.inc"
#undef GS_NAME
#undef GS_NAME_AS
} // namespace GsName
