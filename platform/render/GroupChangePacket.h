// GroupChangePacket is declared with its relatives.
#pragma once

#include "render/ChangePacket.h"
