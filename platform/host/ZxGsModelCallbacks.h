/// How a model opens and closes its drawables by id. Opens nest; main thread.
#pragma once
#include "host/Forward.h"

/// Mode 1 also opens erased objects; null when it cannot.
using ZxGsOpenDrawable = ZxGiDrawable* (*)(ZxDbObjectId, uint8_t mode);
using ZxGsCloseDrawable = void (*)(ZxGiDrawable*);
