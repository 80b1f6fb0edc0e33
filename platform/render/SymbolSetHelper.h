// SymbolSetHelper is declared with the other view helpers.
#pragma once

#include "render/ViewHelper.h"
