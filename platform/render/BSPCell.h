// BSPCell is declared with its relatives.
#pragma once

#include "render/SpatialCells.h"
