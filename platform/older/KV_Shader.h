#pragma once

#include "older/KV_Extended_Material.h"
#include "older/KV_Texture.h"

/// One record for shaders and materials. Kind: 1 colour, 2 plain material, 3 lit colour, 4 full material. Plain
/// storage.
class KV_Shader_Data : public KV_Shared_Data {
public:
    explicit KV_Shader_Data(int shaderKind) : kind(shaderKind) {}
    KV_Shared_Data* copy() const override { return new KV_Shader_Data(*this); }

    int kind;
    KV_Color ambient, diffuse, specular, emissive, reflection;
    float shininess = 0, opacity = 1;
    struct Channel {
        KV_Texture texture;
        float blend = 0;
        int32_t coordinate_index = 0;
    };
    Channel channels[6]; ///< diffuse, specular, reflection, opacity, bump, normal
    KV_Extended_Material extended;
    float normal_map_strength = 1, refraction_index = 0, reflectivity = 0, translucence = 0, self_illumination = 0,
          color_bleed = 0, indirect_bump = 0, reflectance = 0, transmittance = 0, luminance = 0;
    bool luminance_mode = false;
    int32_t illumination_model = 0, mode = 0, global_illumination = 0, final_gather = 0, normal_map = 0;
    float further[9] = {1, 1, 1, 0, 100, 100, 100, 100, 0}; ///< the first two are the shader's factors A and B
    bool further_flag = false, draw_copy = false;
};

/// Top of the view's shader stack; materials are shaders.
class KV_Shader : public KV_Handle<KV_Shader_Data> {
public:
    KV_Shader() = default;
    explicit KV_Shader(KV_Shader_Data* data) : KV_Handle(data) {}
    /// 0 for an empty handle.
    int kind() const { return get() ? get()->kind : 0; }
    /// One shared white colour shader.
    static KV_Shader standard();
};

class KV_Basic_Material : public KV_Shader {
public:
    KV_Basic_Material() : KV_Shader(new KV_Shader_Data(2)) {}
};
class KV_Basic_Textured_Material : public KV_Shader {
public:
    KV_Basic_Textured_Material() : KV_Shader(new KV_Shader_Data(2)) {}
};
/// Empty until `allocate` puts a new record in.
class KV_Complex_Textured_Material : public KV_Shader {
public:
    KV_Complex_Textured_Material() = default;
    void allocate() { reset(new KV_Shader_Data(4)); }
};
