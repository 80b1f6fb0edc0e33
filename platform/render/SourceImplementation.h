// SourceImplementation is declared with the fragments that hold it.
#pragma once

#include "render/ShadeFragment.h"
