// StylizedLineItem is declared with the other classes of lines in a style chain.
#pragma once

#include "render/LineBuffer.h"
