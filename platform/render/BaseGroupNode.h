// BaseGroupNode is declared with its relatives.
#pragma once

#include "render/GroupNode.h"
