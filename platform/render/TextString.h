// TextString is declared with its style.
#pragma once

#include "render/TextStyle.h"
