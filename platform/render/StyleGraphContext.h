// StyleGraphContext is declared with the fragments it is handed to.
#pragma once

#include "render/StyleFragment.h"
