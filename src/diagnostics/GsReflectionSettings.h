#pragma once

#include "host/QorInternalServices.h"

#include <array>
#include <string>

/// How mirroring grounds look, as the user sets it. The last one stands for all together.
extern const std::array<GsDebugCommandInfo, 8> reflectionDebugParameters;

/// Sets a parameter, or answers its value when none is given ("Show" asks too). Names count with their capitals; an
/// unknown one answers nothing. Main thread.
std::wstring changeReflections(const std::wstring& name, const std::wstring& value);
