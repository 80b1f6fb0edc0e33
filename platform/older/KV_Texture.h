/*
 * Describes textures of different kinds with one record type and a handle to it. The derived
 * handle classes only choose the kind when they create the record and add no fields, so they can
 * be passed and stored as `KV_Texture` without losing anything. Code that receives a texture tells
 * them apart by `kind()`.
 */
#pragma once

#include "older/KV_Matrix.h"
#include "older/KV_Shared_Image.h"
#include "older/KV_Variant.h"

/// One record for all textures. Kind: 0 empty, 2 image, 3 generic, of which the host makes an image for each object, 4
/// wood, 5 marble. Plain storage.
class KV_Texture_Data : public KV_Shared_Data {
public:
    explicit KV_Texture_Data(int textureKind) : kind(textureKind) {}
    // Copies the fields one by one, while the base class gives the new record its own stamp and a
    // count of 0.
    KV_Shared_Data* copy() const override { return new KV_Texture_Data(*this); }

    // Not constant, so a record can change its kind after it was built.
    int kind;
    int32_t u_tiling = 0, v_tiling = 0, third_tiling = 0;
    bool flag1 = false, flag2 = false;
    KV_Shared_Image image;
    int filtering = 0;
    int image_use = 0;
    int modes[4] = {0, 0, 0, 0};
    KV_Color colors[2];
    float scalars[3] = {0, 0, 0};
    KV_Matrix matrix;
    KV_Variant definition;
};

class KV_Texture : public KV_Handle<KV_Texture_Data> {
public:
    // Makes no record, so `kind()` gives 0 until one is assigned.
    KV_Texture() = default;
    explicit KV_Texture(KV_Texture_Data* data) : KV_Handle(data) {}
    /// 0 for an empty handle.
    int kind() const { return get() ? get()->kind : 0; }
};

class KV_Complex_Image_Texture : public KV_Texture {
public:
    KV_Complex_Image_Texture() : KV_Texture(new KV_Texture_Data(2)) {}
};
class KV_Procedural_Wood_Texture : public KV_Texture {
public:
    KV_Procedural_Wood_Texture() : KV_Texture(new KV_Texture_Data(4)) {}
};
class KV_Procedural_Marble_Texture : public KV_Texture {
public:
    KV_Procedural_Marble_Texture() : KV_Texture(new KV_Texture_Data(5)) {}
};
class KV_Procedural_Generic_Texture : public KV_Texture {
public:
    KV_Procedural_Generic_Texture() : KV_Texture(new KV_Texture_Data(3)) {}
};
