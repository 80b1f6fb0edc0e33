// LineStyleCache is declared with the styles it owns.
#pragma once

#include "render/LineStyle.h"
