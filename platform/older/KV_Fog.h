/*
 * Holds fog settings as a counted record; copy() gives KV_Handle::writable() a separate one to
 * change.
 */
#pragma once

#include "older/KV_Handle.h"
#include "older/KV_Values.h"

/// Fog settings. Plain storage.
class KV_Fog_Data : public KV_Shared_Data {
public:
    KV_Shared_Data* copy() const override { return new KV_Fog_Data(*this); }

    KV_Color color;
    bool flag = false;
    float values[4] = {0, 0, 0, 0};
};
