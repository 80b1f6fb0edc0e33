// TextChangePacket is declared with the other classes of text in a scene.
#pragma once

#include "render/SingleTextNode.h"
