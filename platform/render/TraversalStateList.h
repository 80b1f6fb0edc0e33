// TraversalStateList is declared with its relatives.
#pragma once

#include "render/TraversalState.h"
