// DataPackage is declared with the view that it saves.
#pragma once

#include "render/ViewManager.h"
