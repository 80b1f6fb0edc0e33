// GeometryNodeDouble is declared with its relatives.
#pragma once

#include "render/GeometryNode.h"
