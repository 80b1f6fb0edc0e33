// IStage is declared with its relatives.
#pragma once

#include "render/BaseStage.h"
