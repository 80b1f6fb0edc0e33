/*
 * Defines each name listed in GsNames.inc as a pointer to its interned text.
 */
#include "common/GsNames.h"

#include "render/objects/UString.h"

namespace GsName {
#define GS_NAME_AS(name, text) const UString* const name = VYR::Objects::Intern(text);
#define GS_NAME(name) GS_NAME_AS(name, L## #name)
#include "common/GsNames.inc"
#undef GS_NAME
#undef GS_NAME_AS
} // namespace GsName
