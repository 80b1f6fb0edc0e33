// StyleGraphs is declared with the other names of styles.
#pragma once

#include "render/StyleParameters.h"
