// StandardObjectManager is declared with its relatives.
#pragma once

#include "render/PersistentObjectManager.h"
