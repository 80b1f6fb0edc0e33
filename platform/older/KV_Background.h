/*
 * Puts the four kinds of background on one common record behind a handle: each derived class
 * creates a record with the default values at once, whereas a plain KV_Background starts with
 * none, and no field tells which kind a record belongs to.
 */
#pragma once

#include "older/KV_Handle.h"

/// One record for the four backgrounds. Plain storage; angles in radians.
class KV_Background_Data : public KV_Shared_Data {
public:
    // The copy constructor takes all fields along, so a new one needs no change here.
    KV_Shared_Data* copy() const override { return new KV_Background_Data(*this); }

    uint32_t color = 0;
    uint32_t top = 0, middle = 0, bottom = 0;
    float horizon = 0, height = 0, rotation = 0;
    bool fit = true, keep_aspect = true, tile = true;
    float x_offset = 0, y_offset = 0, x_scale = 0, y_scale = 0;
    float device_rotation = 0;
    /// Sky zenith, sky horizon, underground horizon, underground azimuth, near, far.
    uint32_t ground_colors[6] = {0, 0, 0, 0, 0, 0};
};

class KV_Background : public KV_Handle<KV_Background_Data> {
public:
    KV_Background() = default;

protected:
    // Protected, so that only derived classes can hand in a record.
    explicit KV_Background(KV_Background_Data* data) : KV_Handle(data) {}
};

class KV_Solid_Background : public KV_Background {
public:
    KV_Solid_Background() : KV_Background(new KV_Background_Data) {}
};
class KV_Gradient_Background : public KV_Background {
public:
    KV_Gradient_Background() : KV_Background(new KV_Background_Data) {}
};
class KV_Image_Background : public KV_Background {
public:
    KV_Image_Background() : KV_Background(new KV_Background_Data) {}
};
class KV_Groundplane_Background : public KV_Background {
public:
    KV_Groundplane_Background() : KV_Background(new KV_Background_Data) {}
};
