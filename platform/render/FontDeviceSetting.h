// FontDeviceSetting is declared with the other text settings.
#pragma once

#include "render/TextGlobalSetting.h"
